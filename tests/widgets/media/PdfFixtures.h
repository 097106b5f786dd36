#pragma once

#include <string>
#include <vector>

struct PdfPage {
    int width = 612; ///< in points
    int height = 792;
    int rotation = 0;
};

/// White pages with a red square of 100 points in the lower left corner, before they are turned.
inline std::string MakePdf(const std::vector<PdfPage>& pages)
{
    const std::string drawing = "1 0 0 rg 0 0 100 100 re f";
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "",
                                        "<</Length " + std::to_string(drawing.size()) + ">>\nstream\n" +
                                            drawing + "\nendstream"};
    std::string kids;
    for (const PdfPage& page : pages) {
        objects.push_back("<</Type/Page/Parent 2 0 R/Contents 3 0 R/MediaBox[0 0 " +
                          std::to_string(page.width) + " " + std::to_string(page.height) + "]/Rotate " +
                          std::to_string(page.rotation) + ">>");
        kids += std::to_string(objects.size()) + " 0 R ";
    }
    objects[1] = "<</Type/Pages/Kids[" + kids + "]/Count " + std::to_string(pages.size()) + ">>";
    const std::string count = std::to_string(objects.size() + 1);
    std::string text = "%PDF-1.4\n";
    std::string table = "xref\n0 " + count + "\n0000000000 65535 f \n";
    for (size_t index = 0; index < objects.size(); ++index) {
        const std::string place = std::to_string(text.size());
        table += std::string(10 - place.size(), '0') + place + " 00000 n \n";
        text += std::to_string(index + 1) + " 0 obj\n" + objects[index] + "\nendobj\n";
    }
    return text + table + "trailer\n<</Size " + count + "/Root 1 0 R>>\nstartxref\n" +
           std::to_string(text.size()) + "\n%%EOF\n";
}
