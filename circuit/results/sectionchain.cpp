/*
 * Puts selected sections in the order in which light passes them by following the links between
 * ports. The chain starts with the leftmost section and is lengthened at the back, then at the
 * front, one neighbour at a time. It is refused when it misses a selected section or when a side
 * has several neighbours. A line may then be turned round as a whole, and the result gives element
 * numbers with their joints and direction.
 */
#include "circuit/results/sectionchain.h"

#include <algorithm>
#include <deque>
#include <set>

#include "circuit/elements/vqport.h"
#include "circuit/joins/vqjoin.h"
#include "circuit/passives/vqsection.h"

namespace {

using Sections = std::set<const VqSection*>;

// Reversed means that the section's left side faces the back of the chain, so that light running
// along the chain enters it on the right.
struct Member {
    const VqSection* section;
    bool reversed;
};

using Chain = std::deque<Member>;

/// The other selected sections that light reaches when it leaves on one side, each with the port by which it enters.
std::vector<const VqPort*> FindNeighbours(const VqSection& section, bool onTheLeft, const Sections& selected) {
    std::vector<const VqPort*> found;
    std::set<const VqElement*> sectionsMet{&section};
    // A join is passed once per side of entry, which ends the search when joins form a loop.
    std::set<std::pair<const VqElement*, bool>> joinsPassed;
    for (std::deque<std::pair<const VqElement*, bool>> sides{{&section, onTheLeft}}; !sides.empty();
         sides.pop_front()) {
        for (const auto& port : sides.front().first->GetPorts()) {
            const VqPort* entry = port->IsLHS() == sides.front().second ? port->GetLinkedPort() : nullptr;
            if (!entry) continue;
            const VqElement* element = entry->GetElement();
            if (dynamic_cast<const VqJoin*>(element)) {
                if (joinsPassed.emplace(element, entry->IsLHS()).second) sides.emplace_back(element, !entry->IsLHS());
            } else if (selected.contains(dynamic_cast<const VqSection*>(element))) {
                // A section reached over two paths counts once, with the first port found. The
                // starting section is in the set already and never counts.
                if (sectionsMet.insert(element).second) found.push_back(entry);
            }
        }
    }
    return found;
}

bool Branches(const Sections& selected) {
    return std::ranges::any_of(selected, [&](const VqSection* section) {
        return FindNeighbours(*section, true, selected).size() > 1 ||
               FindNeighbours(*section, false, selected).size() > 1;
    });
}

/// Lengthens the chain at its back or its front as far as it goes. True when that leads into the chain again.
bool Extend(Chain& chain, bool atBack, const Sections& selected) {
    while (true) {
        const Member& end = atBack ? chain.back() : chain.front();
        // The side to leave by: at the back, a section lying normally is left on the right and a
        // reversed one on the left; at the front it is the other way round.
        const std::vector<const VqPort*> next = FindNeighbours(*end.section, end.reversed == atBack, selected);
        if (next.empty()) return false;
        const Member member{static_cast<const VqSection*>(next.front()->GetElement()), next.front()->IsLHS() != atBack};
        if (std::ranges::count(chain, member.section, &Member::section) > 0) return true;
        atBack ? chain.push_back(member) : chain.push_front(member);
    }
}

double PositionZ(const VqSection* section) {
    return section->GetPosition().x;
}

/// The two ends decide; where they disagree, their places on the canvas.
bool RunsBackwards(const Chain& chain) {
    if (chain.front().reversed == chain.back().reversed) return chain.front().reversed;
    return PositionZ(chain.back().section) < PositionZ(chain.front().section);
}

void TurnRound(Chain& chain) {
    std::ranges::reverse(chain);
    // The opposite direction also swaps the side on which a section is entered.
    for (Member& member : chain) member.reversed = !member.reversed;
}

}  // namespace

std::vector<SelectedSection> GetSelectedSectionChain(std::span<const VqSection* const> selected) {
    if (selected.empty()) {
        error.set("No section is selected!\n");
        return {};
    }
    const Sections sections(selected.begin(), selected.end());
    Chain chain{{std::ranges::min(selected, {}, PositionZ), false}};
    // A ring found by the first call leaves the leftmost section in front, and the second call is
    // then not made.
    const bool isRing = Extend(chain, true, sections) || Extend(chain, false, sections);
    // Both tests are needed: if A leads to B and C, and B to C, the chain A, B, C can be complete
    // although A branches.
    if (chain.size() != sections.size() || Branches(sections)) {
        error.set("Sections are not selected correctly!\n");
        return {};
    }
    if (!isRing && RunsBackwards(chain)) TurnRound(chain);

    std::vector<SelectedSection> entries;
    for (const Member& member : chain) {
        // The test is by address, so member must be a reference into the chain. Three sections
        // give false/true, true/true and true/false; a ring too is left open between its last and
        // first entry.
        entries.push_back({.section = member.section->elementNumber,
                           .joinedToPrevious = &member != &chain.front(),
                           .joinedToNext = &member != &chain.back(),
                           .reversed = member.reversed});
    }
    return entries;
}
