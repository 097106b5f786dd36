#pragma once

#include "colourGlue/CGFacade/src/ColourGlueFacade.h"
#include "colourGlue/QuorvaneLUTTest/LutBuffer.h"

class NoOpNode;

/// The program's colour graph: all node types are known, and the nodes "oneDTransform" and "threeDTransform"
/// stand ready. What is linked to their "inFnPlug" is what the tables show.
class QVCGFacade : public ColourGlueFacade
{
public:
    QVCGFacade();
    ~QVCGFacade();

    // Of nodes that exist and have that type; false for others, without a record

    bool setDoubleValue(const std::string& nodeID, double value);
    bool setIntValue(const std::string& nodeID, int value);
    bool setTripleRGBValue(const std::string& nodeID, double red, double green, double blue);
    bool setStringValue(const std::string& nodeID, const std::string& value);
    bool addSequencePlug(const std::string& nodeID, const std::string& plugName);

    // Tables. A change of the graph costs nothing: only these evaluate it, once for the whole table. When
    // they fail, the buffer stays as it was.

    /// The transform of the greys from 0 to 1, as many as buffer.size says, at least 2. Alpha has the grey.
    bool compute1DLut(LutBuffer& buffer);
    /// The transform of a cube with 16 points on each side, red varying fastest. Alpha is 1.
    bool compute3DLut(LutBuffer& buffer);
    bool has1DLutChanged() const; ///< since it was last computed
    bool has3DLutChanged() const;

private:
    const std::shared_ptr<NoOpNode> threeDTransform;
    const std::shared_ptr<NoOpNode> oneDTransform;
};
