#pragma once
#include "import/sources/Layout.h"

namespace importing {
class MdbFile;

// The book of an agent who comes from another program, under the field names that the import knows.
struct OtherBook {
    SourceRows families, members;
    // The fields of OtherProgramLayout, with FamilyCode and PersCode. A policy whose member is missing has an empty name.
    SourceRows policies;
};

enum class OtherProgram { Magic, Bix };
OtherBook ReadOtherProgram(OtherProgram program, const MdbFile& file);

// The built-in layout for values that come as they are, not in columns.
Layout OtherProgramLayout();

}
