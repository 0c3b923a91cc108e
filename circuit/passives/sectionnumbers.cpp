/*
 * Lists the names of a section's numbers that belong to a polarisation without modes: none, six or
 * all twelve; the views refer to string literals, so they stay valid.
 */
#include "circuit/passives/sectionnumbers.h"

#include "circuit/passives/vqsection.h"

std::vector<std::string_view> GetNumbersOfAbsentModes(const VqSection& section) {
    std::vector<std::string_view> numbers;
    if (section.GetNumTEModes() == 0)
        numbers = {"effindexte", "effgroupindexte", "efflosste", "coeffkappate", "reflCoeffTE", "coupcoeffl1r2TE"};
    if (section.GetNumTMModes() == 0)
        numbers.insert(numbers.end(), {"effindextm", "effgroupindextm", "efflosstm", "coeffkappatm", "reflCoeffTM",
                                       "coupcoeffl1r2TM"});
    return numbers;
}
