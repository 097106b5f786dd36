#include "widgets/media/MediaBase.h"

const std::vector<int64_t>& MediaBase::GetFrameTimes() const
{
    static const std::vector<int64_t> none;
    return none;
}
