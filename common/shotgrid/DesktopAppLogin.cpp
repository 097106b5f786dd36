#include "common/shotgrid/DesktopAppLogin.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/foundations/URL.h"

#include <yaml.h>

#include <vector>

namespace
{

/// A file that is no YAML has no nodes, and every function takes a missing node.
class YamlDocument
{
public:
    using Node = const yaml_node_t*;

    explicit YamlDocument(const std::string& text)
    {
        yaml_parser_t parser;
        if (!yaml_parser_initialize(&parser))
            return;
        yaml_parser_set_input_string(&parser, reinterpret_cast<const unsigned char*>(text.data()),
                                     text.size());
        isLoaded = yaml_parser_load(&parser, &document);
        yaml_parser_delete(&parser);
    }
    ~YamlDocument()
    {
        if (isLoaded)
            yaml_document_delete(&document);
    }
    YamlDocument(const YamlDocument&) = delete;
    YamlDocument& operator=(const YamlDocument&) = delete;

    Node Root() { return isLoaded ? yaml_document_get_root_node(&document) : nullptr; }

    static std::string Text(Node node)
    {
        if (!node || node->type != YAML_SCALAR_NODE)
            return "";
        return {reinterpret_cast<const char*>(node->data.scalar.value), node->data.scalar.length};
    }

    Node Member(Node node, const std::string& name)
    {
        if (node && node->type == YAML_MAPPING_NODE)
            for (auto* pair = node->data.mapping.pairs.start; pair != node->data.mapping.pairs.top; ++pair)
                if (Text(yaml_document_get_node(&document, pair->key)) == name)
                    return yaml_document_get_node(&document, pair->value);
        return nullptr;
    }

    std::vector<Node> Elements(Node node)
    {
        std::vector<Node> elements;
        if (node && node->type == YAML_SEQUENCE_NODE)
            for (auto* item = node->data.sequence.items.start; item != node->data.sequence.items.top; ++item)
                elements.push_back(yaml_document_get_node(&document, *item));
        return elements;
    }

private:
    yaml_document_t document{};
    bool isLoaded = false;
};

} // namespace

std::string GetDesktopAppLoginPath(const std::string& host)
{
    const auto pathFor = [](const std::string& folder) {
        return JoinPath(GetHomeDirectory(), ".shotgun/" + LocalFileName(folder) + "/authentication.yml");
    };
    const std::string name = URL(host).host;
    return FileExists(pathFor(name)) ? pathFor(name) : pathFor(name.substr(0, name.find('.')));
}

DesktopLogin ReadDesktopAppLogin(const std::string& path)
{
    YamlDocument file(IsReadable(path) ? ReadWholeFile(path).value_or("") : "");
    const std::string current = ToValidUtf8(file.Text(file.Member(file.Root(), "current_user")));
    for (const YamlDocument::Node user : file.Elements(file.Member(file.Root(), "users"))) {
        const std::string token = file.Text(file.Member(user, "session_token"));
        // The application keeps the current user as it was typed, and the others in lower case.
        if (!current.empty() && !token.empty() &&
            FoldCase(file.Text(file.Member(user, "login"))) == FoldCase(current))
            return {token, current};
    }
    return {};
}
