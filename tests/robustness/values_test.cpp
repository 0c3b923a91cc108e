/*
 * Assigns -5, and in a second pass 0.5, to the single numbers of one object of each class, and
 * checks that each value accepted survives saving and opening. A refusal is fine; a value that is
 * taken and then changed by opening is not.
 */
#include <set>

#include "robustness/wholeprogram.h"

namespace {

/// Ports and contacts are renewed by a command of their own; the others count only where another value says so.
const std::set<std::string> kLeftOut{"numlhsports",      "numrhsports",      "numcontacts",      "nummodes",
                                     "userDefined",      "solvid",           "pmlthicknessxneg", "pmlthicknessxpos",
                                     "pmlthicknessyneg", "pmlthicknessypos", "pmlthicknesszneg", "pmlthicknesszpos"};

/// A number that a statement can assign.
struct Assigned {
    std::string path;
    std::string accepted;  ///< as it is printed after the assignment
};

class OddValues : public WholeProgram {
protected:
    static bool IsNumber(const PublishedMember& member) {
        switch (member.type) {
            case kTypeBool:
            case kTypeInt:
            case kTypeShort:
            case kTypeFloat:
            case kTypeDouble:
            case kTypeIntParameter:
            case kTypeFloatParameter:
            // Arrays are left out, since the test uses a member's path without an index.
            case kTypeDoubleParameter: return member.numDimensions == 0;
            default: return false;
        }
    }
};

TEST_F(OddValues, AreRefusedWhenOpeningWouldChangeThem) {
    for (const char* value : {"-5", "0.5"}) {
        OpenWhole();
        std::vector<Assigned> taken;
        for (const PublishedObject& object : Tree(1)) {
            if (object.path == "app") continue;
            for (const PublishedMember& member : object.members) {
                const std::string path = object.path + "." + member.name;
                if (IsNumber(member) && !kLeftOut.contains(member.name) && Run(path + "=" + value).empty())
                    taken.push_back({path, ""});
            }
        }
        // Read only after the last assignment, as one assignment may change what another member
        // shows. What is printed here is the measure later, not the value assigned, so a member
        // that turns 0.5 into another number passes if opening keeps that number.
        for (Assigned& each : taken)
            if (FailureOf(each.path).empty()) each.accepted = Do(each.path);
        SaveAll();
        OpenAll();
        for (const Assigned& each : taken) {
            EXPECT_EQ(FailureOf(each.path), "") << value;
            EXPECT_EQ(Do(each.path), each.accepted) << each.path << "=" << value;
        }
    }
}

}  // namespace
