#pragma once

#include "colourGlue/PlugsAndNodesLib/src/PlugBase.h"

#include <memory>
#include <string>
#include <vector>

namespace ColourGlue
{

/// What a node is handed to fill: a place for a value, or arrays for a function. The node tells by the type
/// whether it is the right one.
struct ValueDataBase {
    virtual ~ValueDataBase() = default;
};
struct FunctionDataBase {
    virtual ~FunctionDataBase() = default;
};

/// A plug with the name under which others find it.
template <class Plug> struct PlugInfo {
    std::string name;
    Plug* plug = nullptr;
};

/// A node of the colour graph. It owns its plugs: they are unlinked when the class below is gone already, so
/// nothing of that may be needed for it. The first four operations are called by the plugs; what a node does
/// not have, it refuses.
class NodeBase
{
public:
    virtual ~NodeBase() = default;

    /// Applies the node's function to the arrays in `data`. Refused while the plug is dirty.
    virtual bool computeFunction(OutPlugBase& plug, FunctionDataBase& data, ErrorContext& errors);
    /// Writes the plug's value to the place in `data`. Refused while the plug is dirty.
    virtual bool getValuePlugData(OutPlugBase& plug, ValueDataBase& data, ErrorContext& errors);
    /// Cleans what the plug depends on, then the plug.
    virtual bool unDirtyOutPlug(OutPlugBase& plug, ErrorContext& errors);
    /// An in-plug has become dirty: so do the out-plugs that depend on it.
    virtual bool dirtyOutPlug(InPlugBase& plug, ErrorContext& errors);

    virtual std::string getTypeName() const = 0;

    size_t getNumInPlugs() const { return inPlugs.size(); }
    size_t getNumOutPlugs() const { return outPlugs.size(); }
    PlugInfo<InPlugBase> getInPlugInfo(size_t index) const; ///< no name and no plug beyond the last
    PlugInfo<OutPlugBase> getOutPlugInfo(size_t index) const;
    InPlugBase* findInPlug(const std::string& name) const; ///< null when there is none
    OutPlugBase* findOutPlug(const std::string& name) const;

protected:
    template <class Plug> Plug& addInPlug(std::string name)
    {
        inPlugs.push_back({std::move(name), std::make_unique<Plug>(*this)});
        return static_cast<Plug&>(*inPlugs.back().plug);
    }
    template <class Plug> Plug& addOutPlug(std::string name)
    {
        outPlugs.push_back({std::move(name), std::make_unique<Plug>(this)});
        return static_cast<Plug&>(*outPlugs.back().plug);
    }

private:
    template <class Plug> struct OwnedPlug {
        std::string name;
        std::unique_ptr<Plug> plug;
    };
    std::vector<OwnedPlug<InPlugBase>> inPlugs;
    std::vector<OwnedPlug<OutPlugBase>> outPlugs;
};

} // namespace ColourGlue
