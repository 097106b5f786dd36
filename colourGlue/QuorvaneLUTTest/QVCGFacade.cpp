#include "colourGlue/QuorvaneLUTTest/QVCGFacade.h"

#include "colourGlue/CGFacade/src/INodeCreator.h"
#include "colourGlue/Nodes/CorrectionNodes.h"
#include "colourGlue/Nodes/IdentityNode.h"
#include "colourGlue/Nodes/IridasLutReaderNode.h"
#include "colourGlue/Nodes/Lin2LogNode.h"
#include "colourGlue/PlugsAndNodesLib/src/NoOpNode.h"
#include "colourGlue/PlugsAndNodesLib/src/SequenceNode.h"
#include "colourGlue/PlugsAndNodesLib/src/ValueNode.h"
#include "colourGlue/QuorvaneLUTTest/RGBNodes.h"

#include <iostream>

using namespace ColourGlue;

namespace
{

template <class T> bool SetValue(const std::shared_ptr<NodeBase>& node, const T& value)
{
    ErrorContext errors;
    auto* valueNode = dynamic_cast<ValueNode<T>*>(node.get());
    return valueNode && valueNode->setValue(value, errors);
}

/// Fills the buffer with what the function makes of the colours; their alpha is still to be set.
bool Evaluate(OutFnPlug& function, const std::vector<TripleRGB>& input, LutBuffer& buffer,
              const std::source_location& where = std::source_location::current())
{
    ErrorContext errors;
    std::vector<TripleRGB> output(input.size());
    if (!function.evaluate(input.data(), output.data(), input.size(), errors)) {
        std::cerr << "FATAL ERROR at " << where.file_name() << " : " << where.line() << std::endl;
        errors.print(std::cerr);
        std::cerr << std::endl;
        return false;
    }
    buffer.data.resize(input.size() * 4);
    float* entry = buffer.data.data();
    for (const TripleRGB& colour : output) {
        entry[0] = static_cast<float>(colour.red);
        entry[1] = static_cast<float>(colour.green);
        entry[2] = static_cast<float>(colour.blue);
        entry += 4;
    }
    return true;
}

} // namespace

QVCGFacade::QVCGFacade()
    : threeDTransform(std::make_shared<NoOpNode>()), oneDTransform(std::make_shared<NoOpNode>())
{
    addNode("threeDTransform", threeDTransform);
    addNode("oneDTransform", oneDTransform);
    addNodeType("RGBGamma", std::make_shared<SimpleNodeCreator<RGBGammaNode>>());
    addNodeType("IridasLutReaderNode", std::make_shared<SimpleNodeCreator<IridasLutReaderNode>>());
    addNodeType("RGBGammaNode", std::make_shared<SimpleNodeCreator<RGBGammaNode>>());
    addNodeType("RGBAddNode", std::make_shared<SimpleNodeCreator<RGBAddNode>>());
    addNodeType("RGBMultNode", std::make_shared<SimpleNodeCreator<RGBMultNode>>());
    addNodeType("Lin2LogNode", std::make_shared<SimpleNodeCreator<Lin2LogNode>>());
    addNodeType("IdentityNode", std::make_shared<SimpleNodeCreator<IdentityNode>>());
    addNodeType("RGBSequenceNode", std::make_shared<SimpleNodeCreator<SequenceNode>>());
    addNodeType("ChangeSaturationNode", std::make_shared<SimpleNodeCreator<ChangeSaturationNode>>());
    addNodeType("ChangeTintNode", std::make_shared<SimpleNodeCreator<ChangeTintNode>>());
    addNodeType("InvertColourNode", std::make_shared<SimpleNodeCreator<InvertColourNode>>());
    addNodeType("GreyScaleNode", std::make_shared<SimpleNodeCreator<GreyScaleNode>>());
    addNodeType("ChangeBrightnessNode", std::make_shared<SimpleNodeCreator<ChangeBrightnessNode>>());
    addNodeType("ChangeGammaNode", std::make_shared<SimpleNodeCreator<ChangeGammaNode>>());
    addNodeType("ChangeContrastNode", std::make_shared<SimpleNodeCreator<ChangeContrastNode>>());
}

QVCGFacade::~QVCGFacade() = default;

bool QVCGFacade::setDoubleValue(const std::string& nodeID, double value)
{
    return SetValue(getNode(nodeID), value);
}

bool QVCGFacade::setIntValue(const std::string& nodeID, int value)
{
    return SetValue(getNode(nodeID), value);
}

bool QVCGFacade::setTripleRGBValue(const std::string& nodeID, double red, double green, double blue)
{
    return SetValue(getNode(nodeID), TripleRGB{red, green, blue});
}

bool QVCGFacade::setStringValue(const std::string& nodeID, const std::string& value)
{
    return SetValue(getNode(nodeID), value);
}

bool QVCGFacade::addSequencePlug(const std::string& nodeID, const std::string& plugName)
{
    ErrorContext errors;
    auto* sequence = dynamic_cast<SequenceNode*>(getNode(nodeID).get());
    return sequence && sequence->createPlug(plugName, errors);
}

bool QVCGFacade::compute1DLut(LutBuffer& buffer)
{
    ErrorContext errors;
    OutFnPlug& function = oneDTransform->getOutFnPlug();
    if (buffer.size < 2 || !function.unDirty(errors))
        return false;
    std::vector<TripleRGB> ramp(buffer.size);
    for (size_t i = 0; i < ramp.size(); ++i) {
        const double grey = static_cast<double>(i) / static_cast<double>(ramp.size() - 1);
        ramp[i] = {grey, grey, grey};
    }
    if (!Evaluate(function, ramp, buffer))
        return false;
    for (size_t i = 0; i < ramp.size(); ++i)
        buffer.data[i * 4 + 3] = static_cast<float>(ramp[i].red);
    return true;
}

bool QVCGFacade::compute3DLut(LutBuffer& buffer)
{
    constexpr uint32_t side = 16;
    ErrorContext errors;
    OutFnPlug& function = threeDTransform->getOutFnPlug();
    if (!function.unDirty(errors))
        return false;
    std::vector<TripleRGB> cube;
    cube.reserve(side * side * side);
    for (uint32_t blue = 0; blue < side; ++blue) {
        for (uint32_t green = 0; green < side; ++green) {
            for (uint32_t red = 0; red < side; ++red)
                cube.push_back({red / (side - 1.0), green / (side - 1.0), blue / (side - 1.0)});
        }
    }
    if (!Evaluate(function, cube, buffer))
        return false;
    buffer.size = side;
    for (size_t i = 0; i < cube.size(); ++i)
        buffer.data[i * 4 + 3] = 1;
    return true;
}

bool QVCGFacade::has1DLutChanged() const
{
    return oneDTransform->getOutFnPlug().isDirty();
}

bool QVCGFacade::has3DLutChanged() const
{
    return threeDTransform->getOutFnPlug().isDirty();
}
