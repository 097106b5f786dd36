/*
 * Turns the name of a LUT file into a colour function and the size of its cube. A new name dirties
 * both outputs through dirtyOutPlug; unDirtyOutPlug then cleans the name, drops the old evaluator
 * and lets loadFile choose a reader. computeFunction and getValuePlugData use what that step has
 * stored and refuse while their plugs are dirty. Both outputs come from one load, so they are
 * dirtied and cleaned together.
 */
#include "colourGlue/Nodes/IridasLutReaderNode.h"

#include "colourGlue/Nodes/LutReaderCSP.h"
#include "colourGlue/Nodes/TextLutReaders.h"

#include <algorithm>

using namespace ColourGlue;

namespace
{

std::string GetLowerExtension(const std::string& path)
{
    // Without a dot rfind gives npos, and npos + 1 wraps to 0, so the whole path counts as the
    // extension. "a/B.CUBE" gives "cube" in the end.
    std::string extension = path.substr(path.rfind('.') + 1);
    // Changes the letters A to Z alone, so the result does not depend on the locale as that of
    // tolower would.
    std::transform(extension.begin(), extension.end(), extension.begin(),
                   [](char letter) { return letter >= 'A' && letter <= 'Z' ? letter - 'A' + 'a' : letter; });
    return extension;
}

// Null for an unknown extension. loadFile then fails without a message of its own, and
// unDirtyOutPlug adds one.
std::unique_ptr<LutReaderBase> MakeReader(const std::string& extension)
{
    if (extension == "cube" || extension == "itx")
        return std::make_unique<LutReaderIridas>();
    if (extension == "3dl")
        return std::make_unique<LutReaderAutoDesk3DL>();
    if (extension == "lut")
        return std::make_unique<LutReaderLustre>();
    if (extension == "csp")
        return std::make_unique<LutReaderCSP>();
    if (extension == "mga")
        return std::make_unique<LutReaderMGA>();
    return nullptr;
}

} // namespace

IridasLutReaderNode::IridasLutReaderNode()
    : filenamePlug(addInPlug<InPlug<std::string>>("filenamePlug")),
      resolutionPlug(addOutPlug<OutPlug<size_t>>("resolution")),
      outRGBFnPlug(addOutPlug<OutFnPlug>("outRGBFnPlug"))
{
}

IridasLutReaderNode::~IridasLutReaderNode() = default;

bool IridasLutReaderNode::dirtyOutPlug(InPlugBase& plug, ErrorContext& errors)
{
    if (&plug != &filenamePlug)
        return errors.refuse(*this, "unknown InPlugBase");
    if (!filenamePlug.isDirty())
        return errors.refuse(*this, "unable to call dirtyOutPlug for a clean inplug");
    if (!outRGBFnPlug.ensureDirty(errors))
        return errors.refuse(*this, "unable to mark outRGBFnPlug as dirty");
    return resolutionPlug.ensureDirty(errors) || errors.refuse(*this, "unable to mark resolution as dirty");
}

bool IridasLutReaderNode::unDirtyOutPlug(OutPlugBase& plug, ErrorContext& errors)
{
    if (&plug != &outRGBFnPlug && &plug != &resolutionPlug)
        return errors.refuse(*this, "unknown OutPlugBase");
    if (!plug.isDirty())
        return errors.refuse(*this, "calling unDirtyOutPlug on a clean plug");
    if (filenamePlug.isDirty()) {
        if (!filenamePlug.unDirty(errors))
            return errors.refuse(*this, "unable to clean filenamePlug");
        // The old table belongs to another name. Without it the test below has to load the new
        // file, and after a failed load the next call tries again, although the name is clean by
        // then.
        evaluator.reset();
    }
    if (!evaluator && !loadFile(errors))
        return errors.refuse(*this, "unable to get CubeData from File");
    outRGBFnPlug.clearDirty();
    resolutionPlug.clearDirty();
    return true;
}

bool IridasLutReaderNode::computeFunction(OutPlugBase& plug, FunctionDataBase& data, ErrorContext& errors)
{
    if (&plug != &outRGBFnPlug)
        return errors.refuse(*this, "unknown plug");
    if (outRGBFnPlug.isDirty())
        return errors.refuse(*this, "Can't get a value from the dirty plug outRGBFnPlug");
    if (filenamePlug.isDirty())
        return errors.refuse(*this, "Can't get a value from the dirty plug filenamePlug");
    if (resolutionPlug.isDirty())
        return errors.refuse(*this, "Can't get a value from the dirty plug resolution");
    const auto* colours = dynamic_cast<FunctionData*>(&data);
    if (!colours)
        return errors.refuse(*this, "data was of incompatable type");
    // Relies on the evaluator that unDirtyOutPlug makes sure of before it clears the plug. Input
    // and output may be the same array, as each colour is read before its result is written.
    std::transform(colours->input, colours->input + colours->count, colours->output,
                   [this](const TripleRGB& colour) { return evaluator->Evaluate(colour); });
    return true;
}

bool IridasLutReaderNode::getValuePlugData(OutPlugBase& plug, ValueDataBase& data, ErrorContext& errors)
{
    if (&plug != &resolutionPlug)
        return errors.refuse(*this, "unknown plug");
    if (resolutionPlug.isDirty())
        return errors.refuse(*this, "Can't get a value from the dirty plug resolution");
    const auto* place = dynamic_cast<ValueData<size_t>*>(&data);
    if (!place)
        return errors.refuse(*this, "data was of incompatable type");
    place->value = resolution;
    return true;
}

bool IridasLutReaderNode::loadFile(ErrorContext& errors)
{
    std::string path;
    if (!filenamePlug.getValue(path, errors))
        return errors.refuse(*this, "Unable to obtain filename");
    const std::string extension = GetLowerExtension(path);
    const std::unique_ptr<LutReaderBase> reader = MakeReader(extension);
    if (!reader)
        return false;
    if (loadWithReader(*reader, path, errors))
        return true;
    // A .3dl file may hold whole numbers or fractions, and whole numbers are tried first. The
    // second try needs a reader of its own, because the first one has already added its count of
    // points to its size.
    LutReaderScratch3DL fractions;
    return extension == "3dl" && loadWithReader(fractions, path, errors);
}

bool IridasLutReaderNode::loadWithReader(LutReaderBase& reader, const std::string& path, ErrorContext& errors)
{
    // The short circuit keeps the three steps in their order. Nothing is stored before all have
    // succeeded, so a failed try leaves resolution and evaluator as they were.
    if (!reader.OpenLut(path, errors) || !reader.ReadHeader(errors) || !reader.ReadBody(errors))
        return false;
    resolution = reader.GetSize();
    evaluator = reader.GetEvaluator();
    return true;
}
