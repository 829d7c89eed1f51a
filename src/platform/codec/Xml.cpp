/*
 * Parses XML with pugixml and hands out its elements as small handles, each with a shared
 * reference to the document and a raw pointer to its node. Names, texts and attribute values are
 * views into the tree, so they are only valid while an `Xml` of that document exists.
 */
#include "codec/Xml.h"

#include "codec/NumberText.h"

#include <algorithm>
#include <pugixml.hpp>

struct Xml::Document {
    pugi::xml_document tree;
};

namespace {

pugi::xml_node node(void* internal)
{
    return pugi::xml_node(static_cast<pugi::xml_node_struct*>(internal));
}

// Compares by predicate, since a `string_view` need not end with a zero character. If nothing
// matches, the result is a null attribute, whose value is "".
pugi::xml_attribute find(void* element, std::string_view attribute)
{
    return node(element).find_attribute([&](const pugi::xml_attribute& one) { return attribute == one.name(); });
}

} // namespace

std::optional<Xml> Xml::read(std::string_view text, std::string* error)
{
    auto document = std::make_shared<Document>();
    // `load_buffer` parses a copy, so `text` is not needed afterwards.
    const auto result = document->tree.load_buffer(text.data(), text.size());
    const auto root = document->tree.document_element();
    if (result && root) {
        if (error)
            error->clear();
        return Xml(std::move(document), root.internal_object());
    }
    if (error) {
        const auto before = text.substr(0, static_cast<size_t>(std::max<ptrdiff_t>(result.offset, 0)));
        const auto line = std::count(before.begin(), before.end(), '\n') + 1;
        *error = "line " + std::to_string(line) + ": " + (result ? "no element" : result.description());
    }
    return std::nullopt;
}

std::string_view Xml::name() const
{
    return node(_node).name();
}

std::string_view Xml::text() const
{
    // Takes the first piece of text only: "x" for `<a>x<b/>y</a>`.
    return node(_node).text().get();
}

bool Xml::has(std::string_view attribute) const
{
    // Unlike a comparison of the value with "", this also finds attributes that are present but
    // empty.
    return !find(_node, attribute).empty();
}

std::string_view Xml::attribute(std::string_view name) const
{
    return find(_node, name).value();
}

double Xml::number(std::string_view attribute, double otherwise) const
{
    return NumberText::read(this->attribute(attribute)).value_or(otherwise);
}

std::vector<Xml> Xml::children() const
{
    std::vector<Xml> children;
    for (const pugi::xml_node child : node(_node)) {
        // Skips the text between the elements, which pugixml keeps as nodes, too.
        if (child.type() == pugi::node_element)
            children.push_back(Xml(_document, child.internal_object()));
    }
    return children;
}

std::vector<Xml> Xml::children(std::string_view name) const
{
    std::vector<Xml> children = this->children();
    std::erase_if(children, [&](const Xml& child) { return child.name() != name; });
    return children;
}

std::optional<Xml> Xml::child(std::string_view name) const
{
    for (const pugi::xml_node child : node(_node)) {
        if (name == child.name())
            return Xml(_document, child.internal_object());
    }
    return std::nullopt;
}
