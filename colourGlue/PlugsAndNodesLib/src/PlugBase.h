#pragma once

#include <string>
#include <vector>

namespace ColourGlue
{

class ErrorContext;
class InPlugBase;
class NodeBase;

/// Where a node gives or takes something. A node's plugs live and die with it.
///
/// Evaluation is lazy. A change marks everything downstream as dirty, as far as it is still clean, and
/// computes nothing. Whoever wants a result pulls: it cleans its plug, which cleans what stands upstream of
/// it, and only then reads. Reading never cleans by itself.
class PlugBase
{
public:
    virtual ~PlugBase() = default;
    PlugBase(const PlugBase&) = delete;
    PlugBase& operator=(const PlugBase&) = delete;

    virtual std::string getTypeString() const = 0;
    bool isDirty() const { return dirty; }

protected:
    explicit PlugBase(NodeBase* parent) : parent(parent) {}

    NodeBase* const parent;
    bool dirty = true;
};

/// Gives a value or a function to any number of in-plugs.
class OutPlugBase : public PlugBase
{
public:
    ~OutPlugBase() override; ///< its in-plugs lose their source

    bool markAsDirty(ErrorContext& errors); ///< with everything downstream; ends at the first that refuses
    bool ensureDirty(ErrorContext& errors)  ///< the same, unless it is dirty already
    {
        return dirty || markAsDirty(errors);
    }
    bool unDirty(ErrorContext& errors); ///< asks its node, unless it is clean
    void clearDirty() { dirty = false; }

    bool removeADownstreamPlug(InPlugBase& plug, ErrorContext& errors);

protected:
    using PlugBase::PlugBase;

private:
    friend class InPlugBase;
    std::vector<InPlugBase*> dependants;
};

/// Takes what one out-plug, its source, gives. Without a source it is always dirty.
class InPlugBase : public PlugBase
{
public:
    ~InPlugBase() override; ///< leaves its source without telling its node, which is going as well

    virtual bool canConnectTo(const OutPlugBase* out) const = 0; ///< by type alone; false for null

    bool connect(OutPlugBase* out, ErrorContext& errors); ///< refused while there is a source
    void disconnectFromOutPlug();                         ///< nothing without a source
    OutPlugBase* getConnectedOutPlug() const { return source; }

    bool markAsDirty(ErrorContext& errors); ///< and tells its node
    bool unDirty(ErrorContext& errors);     ///< cleans the source first
    bool unDirtyIfDirty(ErrorContext& errors) { return !dirty || unDirty(errors); }

protected:
    /// What messages call this kind of plug and its source.
    struct Words {
        const char* in;
        const char* out;
        const char* sourceClass;
        const char* disconnected;
    };
    InPlugBase(NodeBase& parent, const Words& words) : PlugBase(&parent), words(words) {}

private:
    friend class OutPlugBase;
    void disconnect(); ///< the source is going or has let go

    const Words& words;
    OutPlugBase* source = nullptr;
};

} // namespace ColourGlue
