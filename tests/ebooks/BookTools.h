// For tests of books: what a document looks like once they are in it.
#pragma once

#include "TestTools.h"
#include "base/Unicode.h"
#include "content/documents/DocProvider.h"
#include "html/RichTextDocument.h"
#include "platform/App.h"
#include "platform/documents/DocLoader.h"

#include <gtest/gtest.h>

namespace Tools {

/// Hosts say so how many pages they want.
class CPageLimit final : public QV::IDocLoader {
public:
    explicit CPageLimit(std::uint32_t most) : most_(most) {}
    QV::StreamPtr OpenFile(std::u16string_view, std::u16string_view) override { return nullptr; }
    QV::ILoadProvider* FindFile(std::u16string_view) override { return nullptr; }
    std::u16string GetDocumentPath() const override { return {}; }
    std::u16string GetDocumentId() const override { return {}; }
    bool IsLocalLink(std::u16string_view) override { return true; }
    // With a limit of 3, counts of 0 to 2 go on and 3 stops.
    bool Continue(std::uint32_t count) override { return count < most_; }

private:
    const std::uint32_t most_;
};

// Gives each test a new document and turns what it then holds into short texts to compare. Page
// numbers in them count from 0.
class BookTest : public testing::Test {
protected:
    /// "one|two": the words of each page.
    std::string GetPages() const
    {
        std::string text;
        for (std::uint32_t page = 0; page < document->GetPageCount(); ++page) {
            std::string words = QV::ToUtf8(document->GetText(page, page));
            // Carriage returns go first: left in, the one before the last newline would stop the
            // loop that trims the end.
            std::erase(words, '\r');
            while (words.ends_with('\n')) words.pop_back();
            // The bar comes before each page but the first, so an empty page still shows:
            // "one||three".
            text += (page ? "|" : "") + words;
        }
        return text;
    }
    /// "0>2": the first page has a link to the third.
    std::string GetLinks() const
    {
        std::string text;
        for (std::uint32_t page = 0; page < document->GetPageCount(); ++page)
            for (const auto& link : GetPages(*document).GetPageLinks(page)) {
                // A link of another type casts to null and is written as "out".
                const auto* local = dynamic_cast<QV::Viewer::CHotSpotLocalLink*>(link.Get());
                text += std::to_string(page) + ">" + (local ? std::to_string(local->GetPlace().page) : "out") + " ";
            }
        return text;
    }
    /// "Title0(Below1)": with their pages.
    std::string GetOutline() const { return Describe(GetPages(*document).GetOutline()); }
    std::string GetProperty(std::u16string_view name) const
    {
        const auto& properties = GetPages(*document).GetProperties();
        const auto found = properties.find(name);
        // A missing property and an empty one look the same to the caller.
        return found == properties.end() ? "" : QV::ToUtf8(found->second);
    }

    // GoogleTest builds the fixture anew for each test, so this runs every time and no test sees
    // the pages of another.
    QV::ISmartPtr<QV::XHTML::IRichTextDocumentEx> document = QV::CApp::Instance().GetFactory().CreateRichTextDocument();

private:
    static QV::CRCDocProvider& GetPages(QV::XHTML::IRichTextDocumentEx& document)
    {
        // A cast to a reference throws std::bad_cast if the document lacks this interface, so
        // there is no null to check.
        return dynamic_cast<QV::IRCDocExtension&>(document).GetProvider();
    }
    static std::string Describe(const QV::CRCOutline& parent)
    {
        std::string text;
        for (const auto& item : parent.GetChildren()) {
            // Each level starts with its own empty text, so the space stands only between
            // siblings: "A0(B1 C2) D3".
            text += (text.empty() ? "" : " ") + QV::ToUtf8(item->GetTitle());
            if (item->IsLocal()) text += std::to_string(item->GetPageIndex());
            if (!item->GetChildren().empty()) text += "(" + Describe(*item) + ")";
        }
        return text;
    }
};

/// A picture of one pixel.
inline std::string MakePicture()
{
    using namespace std::string_literals;
    // The s suffix keeps the zero bytes; a plain literal made into a string would end at the first
    // of them.
    return "BM\x3A\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\x01\0\0\0\x01\0\0\0\x01\0\x18\0"s + std::string(24, '\0') +
           "\0\0\xFF\0"s;
}

} // namespace Tools
