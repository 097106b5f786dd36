// Plugs through which a colour transform travels. Nothing is computed when they are linked or cleaned:
// whoever evaluates one has the whole chain upstream of it applied to an array of colours.
#pragma once

#include "colourGlue/PlugsAndNodesLib/src/NodeBase.h"
#include "colourGlue/PlugsAndNodesLib/src/PlugBase.h"
#include "colourGlue/PlugsAndNodesLib/src/Triples.h"

namespace ColourGlue
{

/// The caller's arrays. They may be the same one.
struct FunctionData : FunctionDataBase {
    FunctionData(const TripleRGB* input, TripleRGB* output, size_t count)
        : input(input), output(output), count(count)
    {
    }
    const TripleRGB* input;
    TripleRGB* output;
    size_t count;
};

class OutFnPlug : public OutPlugBase
{
public:
    explicit OutFnPlug(NodeBase* parent) : OutPlugBase(parent) {}

    std::string getTypeString() const override;
    /// Clean the plug first.
    bool evaluate(const TripleRGB* input, TripleRGB* output, size_t count, ErrorContext& errors);
};

class InFnPlug : public InPlugBase
{
public:
    explicit InFnPlug(NodeBase& parent) : InPlugBase(parent, functionWords) {}

    std::string getTypeString() const override;
    bool canConnectTo(const OutPlugBase* out) const override;
    bool evaluate(const TripleRGB* input, TripleRGB* output, size_t count, ErrorContext& errors) const;

private:
    static constexpr Words functionWords{"infnplug", "outfnplug", "OutFnPlug", "OUTFNPLUG"};
};

} // namespace ColourGlue
