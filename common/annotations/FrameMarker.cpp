#include "common/annotations/FrameMarker.h"

FrameMarker::FrameMarker(std::string name, std::string text, std::string category, std::string thumbnailPath,
                         bool flag)
    : name(std::move(name)), text(std::move(text)), category(std::move(category)),
      thumbnailPath(std::move(thumbnailPath)), flag(flag)
{
    this->text.erase(this->text.find_last_not_of(" \t\n\r\f\v") + 1);
}
