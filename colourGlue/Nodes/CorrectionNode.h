#pragma once

#include "colourGlue/PlugsAndNodesLib/src/FunctionPlugs.h"
#include "colourGlue/PlugsAndNodesLib/src/ValuePlugs.h"

/// What the nodes of one family check, and their words for it. Where there is no text, the node refuses
/// without a record, or does not make that check.
struct CorrectionFamily {
    const char* foreignPlug;
    const char* wrongData;
    const char* unreadable; ///< with the node's label in the place of the "%"
    const char* foreignOutPlug;
    const char* foreignInPlug;
    const char* notMarked;
    const char* cleanOutPlug; ///< asked to clean what is clean
    const char* cleanInPlug;  ///< told of a change by a clean plug
    const char* valuePlug;    ///< asked for a value
    bool readsValueFirst;     ///< before it looks at the type of the data
};

/// One correction: the names of its node and plug, the labels in its messages, and what it does.
template <class Value> struct Correction {
    const CorrectionFamily& family;
    const char* typeName;
    const char* plugName;
    const char* dirtyLabel;
    const char* valueLabel;
    const char* cleanLabel;
    void (*apply)(const Value& value, const ColourGlue::FunctionData& colours);
};

/// A node that transforms colours by one parameter, which it reads anew for every array of them.
template <class Value> class CorrectionNode : public ColourGlue::NodeBase
{
public:
    bool computeFunction(ColourGlue::OutPlugBase& plug, ColourGlue::FunctionDataBase& data,
                         ColourGlue::ErrorContext& errors) override;
    bool getValuePlugData(ColourGlue::OutPlugBase& plug, ColourGlue::ValueDataBase& data,
                          ColourGlue::ErrorContext& errors) override;
    bool unDirtyOutPlug(ColourGlue::OutPlugBase& plug, ColourGlue::ErrorContext& errors) override;
    bool dirtyOutPlug(ColourGlue::InPlugBase& plug, ColourGlue::ErrorContext& errors) override;
    std::string getTypeName() const override { return correction.typeName; }

protected:
    /// The correction must outlive the node.
    explicit CorrectionNode(const Correction<Value>& correction)
        : correction(correction), inPlug(addInPlug<ColourGlue::InPlug<Value>>(correction.plugName)),
          outRGBFnPlug(addOutPlug<ColourGlue::OutFnPlug>("outRGBFnPlug"))
    {
    }

private:
    const Correction<Value>& correction;
    ColourGlue::InPlug<Value>& inPlug;
    ColourGlue::OutFnPlug& outRGBFnPlug;
};

extern template class CorrectionNode<int>;
extern template class CorrectionNode<double>;
extern template class CorrectionNode<TripleRGB>;
