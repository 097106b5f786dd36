#pragma once

#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"
#include "colourGlue/PlugsAndNodesLib/src/Triples.h"

#include <map>
#include <memory>
#include <source_location>
#include <string>
#include <vector>

class INodeCreator;
namespace ColourGlue
{
class InPlugBase;
class NodeBase;
class OutPlugBase;
} // namespace ColourGlue

/// A colour graph that is built and changed by names. Nodes have an ID that the caller chooses, plugs the
/// name that their node gives them. IDs are compared byte by byte and listed in that order. One thread at a
/// time.
///
/// A request that is refused answers false, changes nothing and leaves its reason in getErrors; one that
/// succeeds leaves the last reason alone.
class ColourGlueFacade
{
public:
    using Names = std::vector<std::string>;

    ColourGlueFacade();
    ~ColourGlueFacade();
    ColourGlueFacade(const ColourGlueFacade&) = delete;
    ColourGlueFacade& operator=(const ColourGlueFacade&) = delete;

    // -- Nodes

    bool addNodeType(const std::string& nodeType, std::shared_ptr<INodeCreator> creator);
    Names getNodeTypes() const;
    bool createNode(const std::string& nodeType, const std::string& nodeID);
    bool addNode(const std::string& nodeID, std::shared_ptr<ColourGlue::NodeBase> node);
    std::shared_ptr<ColourGlue::NodeBase> getNode(const std::string& nodeID) const; ///< empty: unknown
    Names getNodeIDs() const;

    // -- Value nodes, with the out-plug "valuePlug"

    bool createSizetValueNode(const std::string& nodeID, size_t value);
    bool createIntValueNode(const std::string& nodeID, int value);
    bool createDoubleValueNode(const std::string& nodeID, double value);
    bool createStringValueNode(const std::string& nodeID, const std::string& value);
    bool createTripleXYZValueNode(const std::string& nodeID, const TripleXYZ& value);
    bool createXYZValueNode(const std::string& nodeID, double x, double y, double z);
    bool createTripleRGBValueNode(const std::string& nodeID, const TripleRGB& value);
    bool createRGBValueNode(const std::string& nodeID, double red, double green, double blue);
    bool updateSizetValueNode(const std::string& nodeID, size_t value);
    bool updateStringValueNode(const std::string& nodeID, const std::string& value);
    bool updateTripleXYZValueNode(const std::string& nodeID, const TripleXYZ& value);

    // -- Plugs. The lists are appended to.

    bool getInPlugIDs(const std::string& nodeID, Names& names);
    bool getOutPlugIDs(const std::string& nodeID, Names& names);
    bool getPlugIDs(const std::string& nodeID, Names& names); ///< in-plugs first
    Names getInPlugIDs(const std::string& nodeID);
    Names getOutPlugIDs(const std::string& nodeID);
    Names getPlugIDs(const std::string& nodeID);

    /// One plug must be an in-plug without a source and the other an out-plug of its type, in either order.
    bool connect(const std::string& firstNodeID, const std::string& firstPlugID,
                 const std::string& secondNodeID, const std::string& secondPlugID);
    /// Whether their types fit; the in-plug may have a source.
    bool canConnect(const std::string& firstNodeID, const std::string& firstPlugID,
                    const std::string& secondNodeID, const std::string& secondPlugID);
    bool disconnect(const std::string& nodeID, const std::string& inPlugID); ///< true also without a source

    // -- Errors

    const ColourGlue::ErrorContext& getErrors() const { return errors; }
    /// Which of the names was wrong when plugs were last looked for in vain.
    const ColourGlue::ErrorContext& getLookupErrors() const { return lookupErrors; }
    std::string getErrorText() const; ///< the errors as they are printed, and a line end
    void clearErrors() { errors = ColourGlue::ErrorContext(); }

private:
    struct Ends {
        ColourGlue::InPlugBase* in = nullptr;
        ColourGlue::OutPlugBase* out = nullptr;
    };
    struct PlugName {
        const std::string& node;
        const std::string& plug;
    };
    template <class T> bool CreateValueNode(const std::string& nodeID, const T& value);
    template <class T> bool UpdateValueNode(const std::string& nodeID, const T& value, const char* type,
                                            const std::string& failure);
    bool IsFreeNodeID(const std::string& nodeID);
    bool HasNames(const char* operation, PlugName first, PlugName second);
    bool FindEnds(PlugName in, PlugName out, Ends& ends); ///< a failure goes to the lookup errors
    bool ConnectEnds(PlugName in, PlugName out, ColourGlue::ErrorContext& context);
    bool CanConnectEnds(PlugName in, PlugName out);

    bool Refuse(std::string message, ColourGlue::ErrorContext context = ColourGlue::ErrorContext(),
                const std::source_location& where = std::source_location::current());
    bool RefuseLookup(std::string message,
                      const std::source_location& where = std::source_location::current());

    std::map<std::string, std::shared_ptr<ColourGlue::NodeBase>> nodes;
    std::map<std::string, std::shared_ptr<INodeCreator>> creators;
    ColourGlue::ErrorContext errors;
    ColourGlue::ErrorContext lookupErrors;
};
