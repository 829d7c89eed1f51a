#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// An element of an XML document. The document stays in memory as long as one of its elements is used.
///
///     for (const Xml& region : atlas->children("region"))
///         add(region.attribute("name"), region.number("x"), region.number("y"));
class Xml {
public:
    /// Returns the root element. Returns nothing and sets `error` if the text is no valid XML.
    static std::optional<Xml> read(std::string_view text, std::string* error = nullptr);

    std::string_view name() const;
    /// The text directly inside the element, without that of its children.
    std::string_view text() const;

    bool has(std::string_view attribute) const;
    /// Returns "" if there is no such attribute.
    std::string_view attribute(std::string_view name) const;
    /// Returns the attribute as a number, or `otherwise` if it is missing or not a number.
    double number(std::string_view attribute, double otherwise = 0) const;

    std::vector<Xml> children() const;
    std::vector<Xml> children(std::string_view name) const;
    /// Returns the first child with that name.
    std::optional<Xml> child(std::string_view name) const;

private:
    struct Document;
    std::shared_ptr<const Document> _document;
    void* _node;

    Xml(std::shared_ptr<const Document> document, void* node) : _document(std::move(document)), _node(node) {}
};
