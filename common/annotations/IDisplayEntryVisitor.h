#pragma once

class ArrowDisplayEntry;
class CircleDisplayEntry;
class EraseDisplayEntry;
class LineDisplayEntry;
class TextDisplayEntry;

/// Something that is done with drawings and differs by their kind: painting them, sending them, writing them
/// into a file. IDisplayEntry::Accept calls the one that fits.
class IDisplayEntryVisitor
{
public:
    virtual ~IDisplayEntryVisitor() = default;

    virtual void Visit(const ArrowDisplayEntry&) = 0;
    virtual void Visit(const CircleDisplayEntry&) = 0;
    virtual void Visit(const LineDisplayEntry&) = 0;
    virtual void Visit(const EraseDisplayEntry&) = 0;
    virtual void Visit(const TextDisplayEntry&) = 0;
};
