#include "colourGlue/CGFacade/src/ColourGlueFacade.h"

#include "colourGlue/CGFacade/src/INodeCreator.h"
#include "colourGlue/PlugsAndNodesLib/src/ValueNode.h"

#include <iostream>
#include <sstream>

using namespace ColourGlue;

namespace
{

template <class Map> ColourGlueFacade::Names GetKeys(const Map& map)
{
    ColourGlueFacade::Names keys;
    for (const auto& entry : map)
        keys.push_back(entry.first);
    return keys;
}

ColourGlueFacade::Names GetInPlugNames(const NodeBase& node)
{
    ColourGlueFacade::Names names;
    for (size_t i = 0; i < node.getNumInPlugs(); ++i)
        names.push_back(node.getInPlugInfo(i).name);
    return names;
}

ColourGlueFacade::Names GetOutPlugNames(const NodeBase& node)
{
    ColourGlueFacade::Names names;
    for (size_t i = 0; i < node.getNumOutPlugs(); ++i)
        names.push_back(node.getOutPlugInfo(i).name);
    return names;
}

/// What the caller may have meant, behind the message that a name is unknown.
std::string ListPossible(const ColourGlueFacade::Names& names, const std::string& kind,
                         const std::string& owner = "")
{
    if (names.size() > 20)
        return "\nToo many " + kind + " IDs to list";
    std::string text = kind == "node" ? "\nThe possible nodeIDs are:\n"
                                      : "\nThe possible " + kind + " IDs for " + owner + " are:\n";
    for (const std::string& name : names)
        text += name + "\n";
    return text;
}

void Append(ColourGlueFacade::Names& names, const ColourGlueFacade::Names& more)
{
    names.insert(names.end(), more.begin(), more.end());
}

} // namespace

ColourGlueFacade::ColourGlueFacade() = default;
ColourGlueFacade::~ColourGlueFacade() = default;

bool ColourGlueFacade::Refuse(std::string message, ErrorContext context, const std::source_location& where)
{
    context.refuse(*this, std::move(message), where);
    errors = std::move(context);
    return false;
}

bool ColourGlueFacade::RefuseLookup(std::string message, const std::source_location& where)
{
    lookupErrors = ErrorContext();
    return lookupErrors.refuse(*this, std::move(message), where);
}

// -- Nodes

bool ColourGlueFacade::addNodeType(const std::string& nodeType, std::shared_ptr<INodeCreator> creator)
{
    if (creators.contains(nodeType))
        return Refuse("nodeType: ..." + nodeType + "... already exists.");
    creators.emplace(nodeType, std::move(creator));
    return true;
}

ColourGlueFacade::Names ColourGlueFacade::getNodeTypes() const
{
    return GetKeys(creators);
}

bool ColourGlueFacade::IsFreeNodeID(const std::string& nodeID)
{
    if (nodeID.empty())
        return Refuse("Cannot create a node without a variable (nodeID) name.");
    if (nodes.contains(nodeID))
        return Refuse("The provided nodeID-- " + nodeID + " --already exists.");
    return true;
}

bool ColourGlueFacade::createNode(const std::string& nodeType, const std::string& nodeID)
{
    if (nodeType.empty())
        return Refuse("Cannot create a node without a variable (nodeType) type.");
    if (!IsFreeNodeID(nodeID))
        return false;
    const auto creator = creators.find(nodeType);
    if (creator == creators.end())
        return Refuse("The nodeType-- " + nodeType + " --does not exist.");
    std::shared_ptr<NodeBase> node = creator->second ? creator->second->create() : nullptr;
    if (!node)
        return Refuse("unable to create node of type: " + nodeType);
    nodes.emplace(nodeID, std::move(node));
    return true;
}

bool ColourGlueFacade::addNode(const std::string& nodeID, std::shared_ptr<NodeBase> node)
{
    if (!IsFreeNodeID(nodeID))
        return false;
    nodes.emplace(nodeID, std::move(node));
    return true;
}

std::shared_ptr<NodeBase> ColourGlueFacade::getNode(const std::string& nodeID) const
{
    const auto found = nodes.find(nodeID);
    return found == nodes.end() ? nullptr : found->second;
}

ColourGlueFacade::Names ColourGlueFacade::getNodeIDs() const
{
    return GetKeys(nodes);
}

// -- Value nodes

template <class T> bool ColourGlueFacade::CreateValueNode(const std::string& nodeID, const T& value)
{
    return addNode(nodeID, std::make_shared<ValueNode<T>>(value));
}

template <class T> bool ColourGlueFacade::UpdateValueNode(const std::string& nodeID, const T& value,
                                                          const char* type, const std::string& failure)
{
    if (nodeID.empty())
        return Refuse("Cannot create a node without a variable (nodeID) name.");
    if (!nodes.contains(nodeID))
        return Refuse("The provided nodeID-- " + nodeID + " --does not exists.");
    auto* node = dynamic_cast<ValueNode<T>*>(getNode(nodeID).get());
    if (!node)
        return Refuse(std::string("nodeID is not a ValueNode of type ") + type);
    ErrorContext context;
    return node->setValue(value, context) || Refuse(failure, std::move(context));
}

bool ColourGlueFacade::createSizetValueNode(const std::string& nodeID, size_t value)
{
    return CreateValueNode(nodeID, value);
}

bool ColourGlueFacade::createIntValueNode(const std::string& nodeID, int value)
{
    return CreateValueNode(nodeID, value);
}

bool ColourGlueFacade::createDoubleValueNode(const std::string& nodeID, double value)
{
    return CreateValueNode(nodeID, value);
}

bool ColourGlueFacade::createStringValueNode(const std::string& nodeID, const std::string& value)
{
    return CreateValueNode(nodeID, value);
}

bool ColourGlueFacade::createTripleXYZValueNode(const std::string& nodeID, const TripleXYZ& value)
{
    return CreateValueNode(nodeID, value);
}

bool ColourGlueFacade::createXYZValueNode(const std::string& nodeID, double x, double y, double z)
{
    return CreateValueNode(nodeID, TripleXYZ{x, y, z});
}

bool ColourGlueFacade::createTripleRGBValueNode(const std::string& nodeID, const TripleRGB& value)
{
    return CreateValueNode(nodeID, value);
}

bool ColourGlueFacade::createRGBValueNode(const std::string& nodeID, double red, double green, double blue)
{
    return CreateValueNode(nodeID, TripleRGB{red, green, blue});
}

bool ColourGlueFacade::updateSizetValueNode(const std::string& nodeID, size_t value)
{
    return UpdateValueNode(nodeID, value, "size_t", "Unable to set size_t value");
}

bool ColourGlueFacade::updateStringValueNode(const std::string& nodeID, const std::string& value)
{
    return UpdateValueNode(nodeID, value, "string", "Unable to set string value: " + value);
}

bool ColourGlueFacade::updateTripleXYZValueNode(const std::string& nodeID, const TripleXYZ& value)
{
    return UpdateValueNode(nodeID, value, "TripleXYZ", "Unable to set TripleXYZ value");
}

// -- Plugs

bool ColourGlueFacade::getInPlugIDs(const std::string& nodeID, Names& names)
{
    const std::shared_ptr<NodeBase> node = getNode(nodeID);
    if (!node)
        return RefuseLookup("The provided nodeID-- " + nodeID + " --does not exist.");
    Append(names, GetInPlugNames(*node));
    return true;
}

bool ColourGlueFacade::getOutPlugIDs(const std::string& nodeID, Names& names)
{
    const std::shared_ptr<NodeBase> node = getNode(nodeID);
    if (!node)
        return RefuseLookup("The provided nodeID-- " + nodeID + " --does not exist.");
    Append(names, GetOutPlugNames(*node));
    return true;
}

bool ColourGlueFacade::getPlugIDs(const std::string& nodeID, Names& names)
{
    return getInPlugIDs(nodeID, names) && getOutPlugIDs(nodeID, names);
}

ColourGlueFacade::Names ColourGlueFacade::getInPlugIDs(const std::string& nodeID)
{
    Names names;
    if (!getInPlugIDs(nodeID, names))
        std::cout << getErrorText() << std::endl;
    return names;
}

ColourGlueFacade::Names ColourGlueFacade::getOutPlugIDs(const std::string& nodeID)
{
    Names names;
    if (!getOutPlugIDs(nodeID, names))
        std::cout << getErrorText() << std::endl;
    return names;
}

ColourGlueFacade::Names ColourGlueFacade::getPlugIDs(const std::string& nodeID)
{
    Names names;
    if (!getPlugIDs(nodeID, names))
        std::cout << getErrorText() << std::endl;
    return names;
}

bool ColourGlueFacade::FindEnds(PlugName in, PlugName out, Ends& ends)
{
    const std::shared_ptr<NodeBase> inNode = getNode(in.node), outNode = getNode(out.node);
    for (const auto& [name, node] : {std::pair(in.node, inNode), std::pair(out.node, outNode)}) {
        if (!node)
            return RefuseLookup("The provided nodeID-- " + name + " --does not exist." +
                                ListPossible(getNodeIDs(), "node"));
    }
    const Ends found{inNode->findInPlug(in.plug), outNode->findOutPlug(out.plug)};
    if (!found.in)
        return RefuseLookup("No inplug by the name-- " + in.plug + " --exists for the node " + in.node +
                            ListPossible(GetInPlugNames(*inNode), "inplug", in.node));
    if (!found.out)
        return RefuseLookup("No outplug by the name-- " + out.plug + " --exists for the node " + out.node +
                            ListPossible(GetOutPlugNames(*outNode), "outplug", out.node));
    ends = found;
    return true;
}

bool ColourGlueFacade::ConnectEnds(PlugName in, PlugName out, ErrorContext& context)
{
    Ends ends;
    if (!FindEnds(in, out, ends))
        return false;
    return ends.in->connect(ends.out, context) ||
           context.refuse(*this, "Unable to connect-- " + in.plug + " --to-- " + out.plug + " --.");
}

bool ColourGlueFacade::CanConnectEnds(PlugName in, PlugName out)
{
    Ends ends;
    return FindEnds(in, out, ends) && ends.in->canConnectTo(ends.out);
}

bool ColourGlueFacade::HasNames(const char* operation, PlugName first, PlugName second)
{
    const std::string refused = operation + std::string(" called with empty ");
    if (first.node.empty())
        return Refuse(refused + "first nodeID");
    if (second.node.empty())
        return Refuse(refused + "second nodeID");
    if (first.plug.empty())
        return Refuse(refused + "first plugID");
    if (second.plug.empty())
        return Refuse(refused + "second plugID");
    return true;
}

bool ColourGlueFacade::connect(const std::string& firstNodeID, const std::string& firstPlugID,
                               const std::string& secondNodeID, const std::string& secondPlugID)
{
    const PlugName first{firstNodeID, firstPlugID}, second{secondNodeID, secondPlugID};
    if (!HasNames("Connect", first, second))
        return false;
    ErrorContext forwards, backwards;
    if (ConnectEnds(first, second, forwards) || ConnectEnds(second, first, backwards))
        return true;
    const std::string a = firstNodeID + "." + firstPlugID, b = secondNodeID + "." + secondPlugID;
    return Refuse("Trying to connect " + a + " to " + b + ", and " + b + " to " + a + " both failed",
                  std::move(backwards));
}

bool ColourGlueFacade::canConnect(const std::string& firstNodeID, const std::string& firstPlugID,
                                  const std::string& secondNodeID, const std::string& secondPlugID)
{
    const PlugName first{firstNodeID, firstPlugID}, second{secondNodeID, secondPlugID};
    if (!HasNames("canConnect", first, second))
        return false;
    return CanConnectEnds(first, second) || CanConnectEnds(second, first) ||
           Refuse("It is not possible to connect A to B or B to A... only failure for B to A shown");
}

bool ColourGlueFacade::disconnect(const std::string& nodeID, const std::string& inPlugID)
{
    if (nodeID.empty())
        return Refuse("Disconnect called with empty first nodeID");
    if (inPlugID.empty())
        return Refuse("Disconnect called with empty first plugID");
    const std::shared_ptr<NodeBase> node = getNode(nodeID);
    if (!node)
        return Refuse("The provided nodeID-- " + nodeID + " --does not exist.");
    InPlugBase* plug = node->findInPlug(inPlugID);
    if (!plug)
        return Refuse("No inplug by the name-- " + inPlugID + " --exists for the node " + nodeID);
    plug->disconnectFromOutPlug();
    return true;
}

std::string ColourGlueFacade::getErrorText() const
{
    std::ostringstream text;
    errors.print(text);
    text << "\n";
    return text.str();
}
