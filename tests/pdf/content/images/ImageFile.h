/*
 * Wraps the entries and data of one image in a minimal PDF, loads it, and decodes the image at a
 * chosen size.
 */
#pragma once

#include "pdf/content/images/ImageRaster.h"
#include "pdf/core/Dom.h"

#include "TestTools.h"

/// A document that holds little but one image.
class CImageFile {
public:
    // Further objects must be complete, from "4 0 obj" to "endobj", and use numbers above 3. The
    // entries must leave out Length, which is taken from the data.
    CImageFile(const std::string& entries, std::string_view data, const std::string& more_objects = {})
    {
        // There is no cross-reference table, so loading depends on the objects being found by
        // scanning. The catalog's Image key leads to the image without a page.
        std::string file = "%PDF-1.7\n1 0 obj<</Type/Catalog/Pages 2 0 R/Image 3 0 R>>endobj\n"
                           "2 0 obj<</Type/Pages/Kids[]/Count 0>>endobj\n" +
                           more_objects + "3 0 obj<<" + entries + "/Length " + std::to_string(data.size()) +
                           ">>stream\n";
        file.append(data).append("\nendstream endobj\ntrailer<</Root 1 0 R>>\n" + std::string(300, ' '));
        dom_.Load(Tools::MakeStream(file));
    }
    QV::PDF::IStreamObject& GetImage() { return *dom_.GetCatalog()->GetStream("Image"); }
    QV::PDF::CDom& GetService() { return dom_; }
    QV::PDF::ImageRaster Decode(double width = 100, double height = 100)
    {
        // The clip of 1 << 20 a side is far larger than the sizes asked for, so the whole image is
        // decoded.
        return DecodeImage(GetImage(), dom_, QV::qv_matrix::Scaling(width, height), {0, 0, 1 << 20, 1 << 20});
    }

private:
    QV::PDF::CDom dom_;
};
