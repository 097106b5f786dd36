#pragma once

#include <iosfwd>
#include <source_location>
#include <string>
#include <typeinfo>
#include <vector>

namespace ColourGlue
{

/// One failure: what, where in the source, and on which object.
struct ErrorRecord {
    enum Level { Error, Warning, Note };

    std::string message;
    int level = Error;
    std::string file;
    int line = 0;
    std::string fn;               ///< the object's class and the operation that failed
    const void* memory = nullptr; ///< the object: printed, never used
    std::string className;
};

/// Collects why an operation failed. Everything in the colour graph that can fail takes a context last and
/// answers whether it succeeded; when it did not, its record stands behind those of whatever failed inside
/// it. Nothing throws.
class ErrorContext
{
public:
    enum Verbosity { full, brief, silent };

    explicit ErrorContext(Verbosity verbosity = silent) : verbosity(verbosity) {}

    void addError(const ErrorRecord& record) { errors.push_back(record); }

    /// Adds a record and answers false: `return errors.refuse(*this, "unknown plug");`
    template <class Object> bool refuse(const Object& object, std::string message,
                                        const std::source_location& where = std::source_location::current())
    {
        return refuse(typeid(object), &object, std::move(message), where);
    }

    const std::vector<ErrorRecord>& getErrors() const { return errors; }
    void print(std::ostream& stream) const; ///< nothing at all when silent

private:
    bool refuse(const std::type_info& type, const void* object, std::string message,
                const std::source_location& where);

    Verbosity verbosity;
    std::vector<ErrorRecord> errors;
};

} // namespace ColourGlue
