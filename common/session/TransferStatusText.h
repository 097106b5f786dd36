#pragma once

#include "common/transfer/IDataStream.h"

#include <string>

/// How far the watermarking service is; empty for a status that is not one of its steps.
std::string DescribeWatermarking(DataStreamStatus status);
