/*
 * Describes the line by which a circuit's record names a library or a block, as a name followed by
 * a version, and the refusals for a line that cannot be read or a library that is not there.
 */
#pragma once

#include "common/records/recordline.h"

/// How the record of a circuit names a library or a building block.
struct VqVersionedName {
    KTString name;
    double version = 0;
};

// The version is written with two decimals, so 1.256 would be saved as 1.26.
inline constexpr ktRecordLine kLibraryNameLine("BB library project filename and version", &VqVersionedName::name,
                                               Formatted(&VqVersionedName::version, "%.2lf"));
inline constexpr ktRecordLine kBlockNameLine("BB name and version", &VqVersionedName::name,
                                             Formatted(&VqVersionedName::version, "%.2lf"));

inline bool ReadLibraryName(const FBuff& in, VqVersionedName& library) {
    return kLibraryNameLine.Read(in, library) ||
           ktRefuseLine("Invalid BB library project file name or version in line:\n %s", in.getLastLine());
}

inline bool RefuseMissingLibrary(const KTString& fileName) {
    return ktRefuseLine("Could not load BB library project \"%s\", check building block library directory\n",
                        fileName.Chars());
}
