/*
 * Copies the message texts out of a context's records, in the same order, so that tests can
 * compare plain strings.
 */
#pragma once

#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"

#include <string>
#include <vector>

/// What the context tells, innermost first.
inline std::vector<std::string> GetMessages(const ColourGlue::ErrorContext& errors)
{
    std::vector<std::string> messages;
    for (const ColourGlue::ErrorRecord& record : errors.getErrors())
        messages.push_back(record.message);
    return messages;
}
