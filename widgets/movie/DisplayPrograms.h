#pragma once

#include "common/colour/DisplayShaders.h"

#include <map>
#include <memory>
#include <vector>

/// One display transform on the graphics card: its tables, and the programs that contain it. All operations
/// need the GL context.
class DisplayPrograms
{
public:
    /// The texture units of the programs. The planes of a frame have the first three.
    static constexpr int gradingUnit = 3;
    static constexpr int firstTableUnit = 4;

    /// `transform` is null for the programs without one.
    explicit DisplayPrograms(std::shared_ptr<const DisplayLut> transform);
    DisplayPrograms(const DisplayPrograms&) = delete;
    DisplayPrograms& operator=(const DisplayPrograms&) = delete;

    /// Has GL paint with the program for these steps, which is built the first time, and binds the tables.
    /// The program's name; 0 when GL refuses it, which is logged.
    unsigned Use(ShaderSteps steps);

    /// Nobody else knows the transform any more, so it will not be asked for again.
    bool IsOutdated() const { return transform.use_count() == 1; }
    void Release(); ///< what is left otherwise goes with the context

private:
    unsigned Build(ShaderSteps steps) const;

    const std::shared_ptr<const DisplayLut> transform;
    std::vector<unsigned> tables;
    std::map<ShaderSteps, unsigned> programs;
};
