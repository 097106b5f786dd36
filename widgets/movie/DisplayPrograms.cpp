/*
 * Compiles a GL program for each set of shader steps when it is first wanted, and keeps it until
 * Release together with the textures of one display transform. Use finds the program or has Build
 * make it, then uploads the tables that are not on the card yet and binds each to its unit. Build
 * points the samplers at these units by counting through the transform's tables from
 * firstTableUnit, so both must go through them in the same order. All this changes the state of
 * the current GL context.
 */
#include "widgets/movie/DisplayPrograms.h"

#include "common/colour/DisplayLut.h"
#include "common/foundations/Log.h"
#include "common/graphics/GlFunctions.h"

#include <cstdlib>
#include <malloc.h>
#include <string>
#include <utility>

namespace
{

bool CanCompile()
{
    const auto* version = reinterpret_cast<const char*>(glGetString(GL_VERSION));
    if (!version) {
        LogLine("Could not detect opengl version.");
        return false;
    }
    LogLine(std::string("Got OpenGL version ") + version);
    // Reads the leading number: "4.6" gives 4. Text that begins with letters, as that of OpenGL ES
    // does, gives 0 and is refused.
    return std::atoi(version) >= 3;
}

/// Makes the shader a part of the program.
bool CompileShader(GLuint program, const std::string& source, GLenum type)
{
    const GLuint shader = glCreateShader(type);
    const char* const text = source.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint compiled = GL_FALSE;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (compiled) {
        glAttachShader(program, shader);
    } else {
        char log[2048] = "";
        glGetShaderInfoLog(shader, sizeof log, nullptr, log);
        LogLine(log);
    }
    glDeleteShader(shader); // it lives as long as the program has it
    return compiled;
}

bool Link(GLuint program)
{
    glLinkProgram(program);
    GLint linked = GL_FALSE;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    if (!linked) {
        char log[2048] = "";
        glGetProgramInfoLog(program, sizeof log, nullptr, log);
        LogLine(log);
    }
    return linked;
}

/// What GL compiles with takes several megabytes. It comes back when another program is compiled.
void ReleaseCompiler()
{
    glReleaseShaderCompiler();
    // The heap tends to keep what was freed; this hands it back to the system.
    malloc_trim(0);
}

GLenum GetTarget(const DisplayLut::Table& table)
{
    return table.dimensions == 1 ? GL_TEXTURE_1D : table.dimensions == 2 ? GL_TEXTURE_2D : GL_TEXTURE_3D;
}

GLuint Upload(const DisplayLut::Table& table)
{
    const GLenum target = GetTarget(table);
    GLuint name = 0;
    glGenTextures(1, &name);
    glBindTexture(target, name);
    // GL's initial filter for shrinking expects mipmaps. These textures have none and would be
    // incomplete without a filter of their own.
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(target, filter, table.filtered ? GL_LINEAR : GL_NEAREST);
    for (const GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R})
        glTexParameteri(target, axis, GL_CLAMP_TO_EDGE);
    // These settings belong to the context, so an earlier upload may have left others. Rows of
    // floats are multiples of 4 bytes and lie without gaps.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    const GLint stored = table.channels == 1 ? GL_R32F : GL_RGB32F;
    const GLenum format = table.channels == 1 ? GL_RED : GL_RGB;
    const float* const values = table.values.data();
    if (target == GL_TEXTURE_1D)
        glTexImage1D(target, 0, stored, table.width, 0, format, GL_FLOAT, values);
    else if (target == GL_TEXTURE_2D)
        glTexImage2D(target, 0, stored, table.width, table.height, 0, format, GL_FLOAT, values);
    else
        glTexImage3D(target, 0, stored, table.width, table.height, table.depth, 0, format, GL_FLOAT, values);
    return name;
}

} // namespace

DisplayPrograms::DisplayPrograms(std::shared_ptr<const DisplayLut> transform)
    : transform(std::move(transform))
{
}

unsigned DisplayPrograms::Build(ShaderSteps steps) const
{
    if (!CanCompile())
        return 0;
    const GLuint program = glCreateProgram();
    if (!CompileShader(program, GetVertexShader(), GL_VERTEX_SHADER) ||
        !CompileShader(program, BuildFragmentShader(steps, transform.get()), GL_FRAGMENT_SHADER) ||
        !Link(program)) {
        glDeleteProgram(program);
        return 0;
    }
    ReleaseCompiler();
    // glUniform1i works on the program in use, so this comes first. The program remembers its
    // units, which is why Use doesn't set them again.
    glUseProgram(program);
    const std::pair<const char*, int> units[] = {
        {"texels", 0}, {"texels_y", 0}, {"texels_u", 1}, {"texels_v", 2}, {"lut1d", gradingUnit}};
    for (const auto& [sampler, unit] : units)
        glUniform1i(glGetUniformLocation(program, sampler), unit); // GL ignores those that it lacks
    if (transform) {
        int unit = firstTableUnit;
        for (const DisplayLut::Table& table : transform->tables)
            glUniform1i(glGetUniformLocation(program, table.sampler.c_str()), unit++);
    }
    return program;
}

unsigned DisplayPrograms::Use(ShaderSteps steps)
{
    // A set not seen before gets an entry of 0. After a failed build it stays 0, so the next call
    // tries again.
    unsigned& program = programs[steps];
    if (program == 0)
        program = Build(steps);
    if (program == 0)
        return 0;
    glUseProgram(program);
    for (size_t index = 0; transform && index < transform->tables.size(); ++index) {
        const DisplayLut::Table& table = transform->tables[index];
        glActiveTexture(GL_TEXTURE0 + firstTableUnit + static_cast<GLenum>(index));
        // Textures are added in the order of the tables, so this is true only until each has been
        // uploaded once; later programs share them. Upload binds to the active unit, which is
        // already the table's own.
        if (index == tables.size())
            tables.push_back(Upload(table));
        glBindTexture(GetTarget(table), tables[index]);
    }
    // FrameTexture binds to whatever unit is active. Left at a table's unit, it could push that
    // table out.
    glActiveTexture(GL_TEXTURE0);
    return program;
}

void DisplayPrograms::Release()
{
    // Names of 0 from failed builds are ignored by GL. The transform stays, so a later Use can
    // build everything again.
    for (const auto& [steps, program] : programs)
        glDeleteProgram(program);
    programs.clear();
    glDeleteTextures(static_cast<GLsizei>(tables.size()), tables.data());
    tables.clear();
}
