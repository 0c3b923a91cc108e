#pragma once

// The command language: everything needed to publish members and to run statements.
//
// A class publishes its members in OnPublish, one line each:
//
//     void Polygon::OnPublish() {
//         Shape::OnPublish();
//         PublishVar("width", width_, "width [um]");                 // numbers, KTString, ktParameter<T>, sub-objects
//         PublishVar("area", area_, "area [um2]", kReadOnly);
//         PublishList("plist", points_, "the vertices", kWritable, "insertpoint", "removepoint");
//         PublishObj("xdata", PublishContainerArray1d(x_), "x-grid");  // or ...Array2d, ...Matrix
//         PublishFunction("move", &Polygon::Move, "(dx,dy): moves the polygon");
//         PublishFunction("count", [this] { return points_.size(); }, "(): the number of vertices");
//     }
//
// The parameters of a published function may be bool, int, float, double, const char* and KTString; trailing ones
// wrapped in std::optional may be left out. When an argument is missing or does not parse, that is recorded in `error`
// and the function is not called; surplus arguments are ignored. A function whose one parameter is a
// KTCommandArgList& reads its arguments itself. What a function returns becomes the statement's result:
//
//     void, a null pointer, std::nullopt          no result
//     a number, a text, a std::vector of them     an owned copy, which "Set" can keep
//     std::unique_ptr to a KTObject               the same
//     a pointer or reference to a KTObject        a reference, which "Ref&" can keep
//     a KTCommandElt                              itself
//
// Functions report failure in `error`. A lambda may be called after OnPublish has returned: capture no locals by
// reference. OnGetParam runs when the member has been found: it may refresh values, but not move or resize them.

#include "common/commands/ktcommandargs.h"
#include "common/commands/ktcommandbase.h"
#include "common/commands/ktcommandelt.h"
#include "common/commands/ktcommandfunction.h"
#include "common/commands/publishcontainers.h"
#include "common/commands/statementtext.h"

inline constexpr bool kReadOnly = true;
inline constexpr bool kWritable = false;
