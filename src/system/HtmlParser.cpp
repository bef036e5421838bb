#include "system/HtmlParser.h"

#include "base/Ascii.h"
#include "system/LibraryGuard.h"

#include <cstring>
#include <gumbo.h>
#include <memory>
#include <string>
#include <vector>

namespace QV::OS {

namespace {

/// Everything that the parser makes goes at once, when its tree has been handed out.
class Arena {
public:
    explicit Arena(std::uint64_t limit) : left_(limit) {}

    void* Alloc(std::size_t size)
    {
        constexpr std::size_t alignment = alignof(std::max_align_t), block = std::size_t(1) << 18;
        size = (std::max<std::size_t>(size, 1) + alignment - 1) / alignment * alignment;
        if (size > room_) {
            const std::size_t taken = std::max(size, block);
            if (taken > left_) return nullptr;
            left_ -= taken;
            blocks_.push_back(std::make_unique_for_overwrite<std::uint8_t[]>(taken));
            next_ = blocks_.back().get();
            room_ = taken;
        }
        last_ = next_;
        next_ += size;
        room_ -= size;
        return last_;
    }
    /// Only what was taken last can be had again; buffers that grow are often that.
    void Free(void* memory)
    {
        if (!memory || memory != last_) return;
        room_ += std::size_t(next_ - last_);
        next_ = last_;
        last_ = nullptr;
    }

private:
    std::uint64_t left_;
    std::vector<std::unique_ptr<std::uint8_t[]>> blocks_;
    std::uint8_t* next_ = nullptr;
    std::uint8_t* last_ = nullptr;
    std::size_t room_ = 0;
};

struct ParserState {
    Arena arena;
    LibraryGuard guard{};
};

GumboOptions MakeOptions(ParserState& state)
{
    GumboOptions options{};
    options.allocator = [](void* data, std::size_t size) {
        ParserState& parser = *static_cast<ParserState*>(data);
        void* memory = nullptr;
        parser.guard.Shield([&] { memory = parser.arena.Alloc(size); });
        if (!memory) parser.guard.Fail();
        return memory;
    };
    options.deallocator = [](void* data, void* memory) { static_cast<ParserState*>(data)->arena.Free(memory); };
    options.userdata = &state;
    options.tab_stop = 8;
    options.max_errors = 0;
    options.fragment_context = GUMBO_TAG_LAST;
    options.fragment_namespace = GUMBO_NAMESPACE_HTML;
    return options;
}

class TreeReader {
public:
    TreeReader(std::string_view source, IHtmlReceiver& receiver) : source_(source), receiver_(receiver) {}

    /// Without calling itself: pages nest elements as deep as they like.
    void Read(const GumboNode& root)
    {
        struct Level {
            const GumboElement* element;
            unsigned next;
        };
        std::vector<Level> open;
        const auto enter = [&](const GumboNode& node) {
            if (node.type == GUMBO_NODE_ELEMENT) {
                Open(node.v.element);
                open.push_back({&node.v.element, 0});
            } else if (node.type == GUMBO_NODE_TEXT || node.type == GUMBO_NODE_WHITESPACE ||
                       node.type == GUMBO_NODE_CDATA) {
                receiver_.AddText(node.v.text.text);
            }
        };
        enter(root);
        while (!open.empty()) {
            Level& level = open.back();
            if (level.next < level.element->children.length) {
                enter(*static_cast<const GumboNode*>(level.element->children.data[level.next++]));
            } else {
                receiver_.CloseElement();
                open.pop_back();
            }
        }
    }

private:
    void Open(const GumboElement& element)
    {
        const bool is_in_source = element.original_tag.data && element.original_tag.length;
        const std::uint32_t offset =
            is_in_source ? std::uint32_t(element.original_tag.data - source_.data()) : std::uint32_t(0);
        receiver_.OpenElement(GetLanguage(element), GetName(element), offset);
        for (unsigned index = 0; index < element.attributes.length; ++index) {
            const auto& attribute = *static_cast<const GumboAttribute*>(element.attributes.data[index]);
            receiver_.AddAttribute(GetPrefix(attribute), attribute.name, attribute.value);
        }
    }

    static MarkupLanguage GetLanguage(const GumboElement& element)
    {
        switch (element.tag_namespace) {
        case GUMBO_NAMESPACE_SVG: return MarkupLanguage::Svg;
        case GUMBO_NAMESPACE_MATHML: return MarkupLanguage::MathML;
        default: return MarkupLanguage::Html;
        }
    }

    std::string_view GetName(const GumboElement& element)
    {
        if (element.tag != GUMBO_TAG_UNKNOWN && element.tag_namespace != GUMBO_NAMESPACE_SVG)
            return gumbo_normalized_tagname(element.tag);
        std::string_view name(element.original_tag.data, element.original_tag.length);
        if (name.starts_with('<')) name.remove_prefix(1);
        name = name.substr(0, name.find_first_of(" \t\r\n\f/>"));
        if (name.empty()) return element.tag != GUMBO_TAG_UNKNOWN ? gumbo_normalized_tagname(element.tag) : "";
        if (element.tag_namespace == GUMBO_NAMESPACE_SVG) {
            const GumboStringPiece piece{name.data(), name.size()};
            if (const char* known = gumbo_normalize_svg_tagname(&piece)) return known;
        }
        return name_ = Ascii::ToLower(std::string(name));
    }

    /// The parser has cut them off.
    static std::string_view GetPrefix(const GumboAttribute& attribute)
    {
        switch (attribute.attr_namespace) {
        case GUMBO_ATTR_NAMESPACE_XLINK: return "xlink";
        case GUMBO_ATTR_NAMESPACE_XML: return "xml";
        case GUMBO_ATTR_NAMESPACE_XMLNS: return std::strcmp(attribute.name, "xmlns") == 0 ? "" : "xmlns";
        default: return "";
        }
    }

    std::string_view source_;
    IHtmlReceiver& receiver_;
    std::string name_;
};

} // namespace

void ParseHtml(std::string_view text, std::uint64_t memory, IHtmlReceiver& receiver)
{
    ParserState state{Arena(memory)};
    const GumboOptions options = MakeOptions(state);
    // Not in a register, whose value would be lost by the jump.
    const GumboOutput* volatile output = nullptr;
    state.guard.Run([&] { output = gumbo_parse_with_options(&options, text.data(), text.size()); });
    const GumboOutput* parsed = output;
    TreeReader(text, receiver).Read(*parsed->root);
}

} // namespace QV::OS
