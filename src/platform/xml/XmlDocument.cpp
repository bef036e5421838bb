#include "platform/xml/XmlDocument.h"

#include "base/Unicode.h"
#include "platform/xml/XmlReader.h"

#include <cstring>

namespace QV::XML {

Document::Document(INotifyMod* notify, bool empty_with_end_tag)
    : heap_(std::make_unique<OS::CClusterHeap>()),
      notify_(notify),
      empty_with_end_tag_(empty_with_end_tag)
{}

Document::~Document() = default;

Node* Document::GetRoot(std::u16string_view name)
{
    if (!root_ && !name.empty()) {
        if (!IsName(name)) ThrowError(Error::InvalidFormat);
        root_ = NewNode(NodeType::Element);
        root_->text_ = Store(name);
        MarkModified();
    }
    return root_;
}

Node* Document::GetPrologNode()
{
    if (!prolog_) prolog_ = NewNode(NodeType::Element);
    return prolog_;
}

void Document::SetModified(bool modified)
{
    if (modified_ == modified) return;
    modified_ = modified;
    if (notify_) notify_->OnModified(modified);
}

void Document::MarkModified()
{
    ++changes_;
    // A document is changed by its own load too, which says so at its end.
    if (!reader_) SetModified(true);
}

void Document::CopyFrom(Document& other, bool with_root)
{
    root_ = prolog_ = epilogue_ = nullptr;
    decimals_ = other.decimals_;
    empty_with_end_tag_ = other.empty_with_end_tag_;
    const auto copy = [&](const Node* source, bool deep) {
        if (!source) return static_cast<Node*>(nullptr);
        Node* target = NewNode(NodeType::Element);
        if (deep) target->CopyFrom(*source, true);
        return target;
    };
    root_ = copy(other.root_, with_root);
    prolog_ = copy(other.prolog_, true);
    epilogue_ = copy(other.epilogue_, true);
    MarkModified();
}

// Memory

Node* Document::NewNode(NodeType type)
{
    Node* node = heap_->New<Node>();
    node->document_ = this;
    node->type_ = type;
    return node;
}

Attribute* Document::NewAttribute()
{
    return heap_->New<Attribute>();
}

std::u16string_view Document::Store(std::u16string_view text)
{
    if (text.empty()) return {};
    char16_t* copy = static_cast<char16_t*>(heap_->Alloc(text.size() * sizeof(char16_t)));
    std::memcpy(copy, text.data(), text.size() * sizeof(char16_t));
    return {copy, text.size()};
}

std::u16string_view Document::StoreUtf8(std::string_view text)
{
    const auto is_ascii = [](char unit) { return std::uint8_t(unit) < 0x80; };
    if (!std::all_of(text.begin(), text.end(), is_ascii)) return Store(FromUtf8(text));
    if (text.empty()) return {};
    char16_t* copy = static_cast<char16_t*>(heap_->Alloc(text.size() * sizeof(char16_t)));
    std::copy(text.begin(), text.end(), copy);
    return {copy, text.size()};
}

// Loading

void Document::Load(IStream& stream, bool root_only)
{
    CancelLoad();
    Begin(root_only);
    LoadChunk(stream, true);
}

void Document::LoadChunk(IStream& stream, bool finish)
{
    if (!reader_) Begin(false);
    try {
        reader_->ParseStream(stream);
        if (finish) Finish();
    } catch (...) {
        CancelLoad();
        throw;
    }
}

void Document::LoadFromMemory(const void* data, std::size_t size)
{
    CancelLoad();
    Begin(false);
    try {
        reader_->ParseBuffer({static_cast<const char*>(data), size});
        Finish();
    } catch (...) {
        CancelLoad();
        throw;
    }
}

void Document::Begin(bool root_only)
{
    ++changes_;
    root_ = prolog_ = epilogue_ = nullptr;
    heap_ = std::make_unique<OS::CClusterHeap>();
    root_ = NewNode(NodeType::Element);
    if (!root_only) {
        prolog_ = NewNode(NodeType::Element);
        epilogue_ = NewNode(NodeType::Element);
    }
    reader_ = std::make_unique<Reader>(*this);
}

void Document::Finish()
{
    reader_->Finish();
    CancelLoad();
    if (root_->text_.empty()) ThrowError(Error::InvalidFormat);
    SetModified(false);
}

/// What was read stays. A reader left behind would go on in the old tree.
void Document::CancelLoad()
{
    reader_ = nullptr;
    for (Node** holder : {&prolog_, &epilogue_})
        if (*holder && !(*holder)->first_child_) *holder = nullptr;
}

} // namespace QV::XML
