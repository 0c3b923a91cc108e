/*
 * Compares an edited copy of an element with the original and returns the reasons why the change
 * is refused, or an empty string when it may go ahead. Values that have not changed pass unjudged,
 * so an element that already breaks a rule can still have its other properties edited. The two
 * checks of counts gather all their reasons into one message, and the check of couplings answers
 * with a fixed text.
 */
#include "circuit/views/editchecks.h"

#include <algorithm>

#include "circuit/elements/vqcontact.h"
#include "circuit/joins/vqpowersplitter.h"
#include "circuit/sections/vqwgsection.h"

namespace {

constexpr char kSplitterConditions[] =
    "wrong parameters in the power splitter, must meet the conditions below:\n\n"
    "if coupCoeffL1R1 = 0.5, then 0 <= reflCoupCoeff <= 1\n"
    "if 0 <= coupCoeffL1R1 < 0.5, then 0 <= reflCoupCoeff <= coupCoeffL1R1 or "
    "1 - coupCoeffL1R1 <= reflCoupCoeff <= 1\n"
    "if 0.5 < coupCoeffL1R1 <= 1, then 0 <= reflCoupCoeff <= 1 - coupCoeffL1R1 or "
    "coupCoeffL1R1 <= reflCoupCoeff <= 1\n";

using Coefficients = VqPowerSplitter::Coefficients;

// The listed conditions come down to one: the reflected coefficient must lie at least as far from
// 0.5 as the coupling does. For a coupling of 0.3 that distance is 0.2, so 0.3 and 0.7 pass and
// 0.4 is refused. A coupling of 0.5 refuses nothing.
bool IsRefused(const Coefficients& coefficients) {
    // The bounds themselves pass, though 1 - 0.7 is not quite 0.3.
    constexpr double kRounding = 1e-15;
    const double coupling = coefficients.couplingcoeffl1r1, reflected = coefficients.reflcoupcoeff;
    return std::abs(reflected - 0.5) < std::abs(coupling - 0.5) - kRounding;
}

// A reason starts with its own line break, so that callers can simply add them up; an empty one
// adds nothing.
KTString DescribeImpossibleCount(int ports, const char* side) {
    if (ports < 0) return ktFormat("\nNumber of %s ports should be greater than 0.", side);
    if (ports > VqElement::kMaxTerminals)
        return ktFormat("\nNumber of %s ports should be at most %d.", side, VqElement::kMaxTerminals);
    return "";
}

}  // namespace

KTString VqCheckPortCounts(const VqGeneralJoin& join, const VqGeneralJoin& copy) {
    const VqPortCounts wanted{copy.numlhsports, copy.numrhsports};
    if (wanted == VqPortCounts{join.numlhsports, join.numrhsports}) return "";

    const KTString kind = join.GetTypeName();
    KTString reasons = "";
    // Attachments block any change of either count, even one that would only add ports.
    if (join.HasPortAttachments())
        reasons += "\n" + Capitalize(kind) + " is connected by link(s)/monitor(s)/optical source(s).";
    reasons += DescribeImpossibleCount(wanted.lhs, "LHS") + DescribeImpossibleCount(wanted.rhs, "RHS");
    return reasons.Empty() ? "" : "Number of ports on " + kind + " can not be changed because:\n" + reasons;
}

KTString VqCheckContactCount(const VqWGSection& section, const VqWGSection& copy) {
    if (copy.numcontacts.ValueEquals(section.numcontacts)) return "";

    const KTString kind = section.GetTypeName();
    // The contacts are those of the original, which carries the drives and wires; the copy
    // supplies just the wanted count. One drive or wire on any contact is enough to refuse,
    // whichever contact would go.
    const auto& contacts = section.GetContacts();
    KTString reasons = "";
    if (std::ranges::any_of(contacts, [](const auto& contact) { return contact->GetDrive() != nullptr; }))
        reasons += "\n" + Capitalize(kind) + " is connected by electric drive(s).\n";
    if (std::ranges::any_of(contacts, [](const auto& contact) { return !contact->GetWires().empty(); }))
        reasons += "\n" + Capitalize(kind) + " is connected by wire(s).\n";
    if (copy.numcontacts.GetValue() < section.GetMinContacts())
        reasons += ktFormat("\nNumber of contacts must be >= %d.\n", section.GetMinContacts());
    if (copy.numcontacts.GetValue() > VqElement::kMaxTerminals)
        reasons += ktFormat("\nNumber of contacts must be <= %d.\n", VqElement::kMaxTerminals);
    return reasons.Empty() ? "" : "numContacts of " + kind + " can not be changed because:\n" + reasons;
}

KTString VqCheckCouplings(const VqPowerSplitter& splitter, const VqPowerSplitter& copy) {
    // Takes a pointer to member, so that one test serves both te and tm.
    const auto isWrong = [&](auto polarisation) {
        const Coefficients &before = splitter.*polarisation, &wanted = copy.*polarisation;
        const bool changed =
            wanted.couplingcoeffl1r1 != before.couplingcoeffl1r1 || wanted.reflcoupcoeff != before.reflcoupcoeff;
        // Changing one coefficient has the pair judged as a whole, since the limit of one depends
        // on the other.
        return changed && IsRefused(wanted);
    };
    return isWrong(&VqPowerSplitter::te) || isWrong(&VqPowerSplitter::tm) ? kSplitterConditions : "";
}
