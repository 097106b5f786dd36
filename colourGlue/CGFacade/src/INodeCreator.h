#pragma once

#include <memory>

namespace ColourGlue
{
class NodeBase;
}

/// Makes the nodes of one type, which are then created by the type's name.
class INodeCreator
{
public:
    virtual ~INodeCreator() = default;
    virtual std::shared_ptr<ColourGlue::NodeBase> create() = 0; ///< empty when none could be made
};

template <class Node> class SimpleNodeCreator : public INodeCreator
{
public:
    std::shared_ptr<ColourGlue::NodeBase> create() override { return std::make_shared<Node>(); }
};
