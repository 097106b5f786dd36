/*
 * Turns a refused operation into a record and prints what has been collected. The refuse template
 * in the header passes on the object's type and address; the overload here makes readable names of
 * them and appends the record. Since callers refuse after the operation that they called, print
 * shows the cause before its consequences.
 */
#include "colourGlue/PlugsAndNodesLib/src/ErrorContext.h"

#include <cstdlib>
#include <cxxabi.h>
#include <memory>
#include <ostream>
#include <string_view>

namespace ColourGlue
{

namespace
{

std::string GetClassName(const std::type_info& type)
{
    // __cxa_demangle allocates its result with malloc, so free has to release it. It gives null
    // when it fails, and the raw name is used instead.
    const std::unique_ptr<char, decltype(&std::free)> readable(
        abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), &std::free);
    return readable ? readable.get() : type.name();
}

/// "connect" of "bool ColourGlue::InPlugBase::connect(ColourGlue::OutPlugBase*)".
std::string GetOperation(std::string_view function)
{
    function = function.substr(0, function.find('('));
    // The cut above leaves "bool ColourGlue::InPlugBase::connect", whose last colon or space
    // stands just before "connect". Without either, npos + 1 wraps to 0 and the whole text is
    // kept.
    return std::string(function.substr(function.find_last_of(": ") + 1));
}

const char* GetTag(int level)
{
    switch (level) {
    case ErrorRecord::Error:
        return "[Error] ";
    case ErrorRecord::Warning:
        return "[Warning] ";
    case ErrorRecord::Note:
        return "[Note] ";
    default:
        return "[Unknown] ";
    }
}

} // namespace

bool ErrorContext::refuse(const std::type_info& type, const void* object, std::string message,
                          const std::source_location& where)
{
    const std::string name = GetClassName(type);
    // The class is the object's own, the operation that of the calling code:
    // NodeBase::getValuePlugData refusing for a NoOpNode is recorded as
    // "NoOpNode::getValuePlugData".
    addError({std::move(message), ErrorRecord::Error, where.file_name(), static_cast<int>(where.line()),
              name + "::" + GetOperation(where.function_name()), object, name});
    return false;
}

void ErrorContext::print(std::ostream& stream) const
{
    if (verbosity == silent)
        return;
    if (errors.empty())
        stream << "No errors." << std::endl;
    for (size_t i = 0; i < errors.size(); ++i) {
        const ErrorRecord& error = errors[i];
        stream << i << " : " << GetTag(error.level) << error.message << std::endl;
        if (verbosity != full)
            continue;
        stream << error.file << ":" << error.line << ":Assertion" << std::endl
               << "    fn  " << error.fn << std::endl
               << "    memory = " << error.memory << std::endl
               << "    className = " << error.className << std::endl;
    }
}

} // namespace ColourGlue
