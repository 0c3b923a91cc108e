#pragma once

#include <string>
#include <vector>

#include "common/commands/valuetypes.h"

/// A member that statements can reach.
struct PublishedMember {
    std::string name;
    KTValueType type;
    int numDimensions;
    bool isReadOnly;
    std::string description;  ///< of a function: "( names of the arguments ): what it does"

    std::vector<std::string> ArgumentNames() const;
    /// The keywords that the description lists, as in "type=RAMP,SINE".
    std::vector<std::string> Keywords() const;
};

struct PublishedObject {
    std::string path;
    KTObject* object;
    std::vector<PublishedMember> members;
};

/// The object and all that can be reached from it by way of its members, breadth first. Of one class only the first
/// ones are listed.
std::vector<PublishedObject> PublishedTree(KTObject& root, const std::string& path, int mostOfOneClass);
