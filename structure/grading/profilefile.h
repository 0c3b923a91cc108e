#pragma once

// A grading-profile file. Blank lines and comments may stand before each of its four parts, but not among the data:
//
//     <ktapp-grading-profile-2d(1,0)>       <ktapp-grading-profile-3d(1,0)>
//     nx ny sizeX sizeY interpolation       nx ny nz sizeX sizeY sizeZ interpolation dataBlock2D
//     "{R A}"                               "W"
//     ny lines of nx cells                  nz such blocks, and with dataBlock2D one more for 2D calculations

#include <optional>

#include "structure/grading/fsprofile.h"
#include "structure/grading/profileformat.h"
#include "structure/grading/profilegrid.h"

struct FsProfileFile {
    FsProfileGrid::Axes axes;
    FsProfileFormat format;
    // One for each quantity of the format; none where the file has no such data
    std::vector<FsProfileGrid> flatGrids;
    std::vector<FsProfileGrid> solidGrids;
};

/// A failure is in `error`.
std::optional<FsProfileFile> FsReadProfileFile(const KTString& path, FsProfile::Dimension dimension);
