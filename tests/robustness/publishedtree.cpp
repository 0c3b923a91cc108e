/*
 * Walks the objects that script statements can reach, lists each with its members, and takes
 * argument names and keywords out of the members' descriptions. An object joins the queue the
 * first time a cell points to it, so cycles come to an end and the path kept is the first one
 * found.
 */
#include "robustness/publishedtree.h"

#include <deque>
#include <map>
#include <set>
#include <sstream>

#include "common/commands/ktcommand.h"

namespace {

std::vector<std::string> SplitAtCommas(const std::string& text) {
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, ',');) parts.emplace_back(Trimmed(part));
    return parts;
}

}  // namespace

std::vector<std::string> PublishedMember::ArgumentNames() const {
    if (!description.starts_with('(')) return {};
    // For "(a, b): adds" the bracket closes at 5, so the 4 characters from 1 on are "a, b".
    const std::string names = description.substr(1, description.find(')') - 1);
    // Brackets around a mere space would otherwise give one empty name.
    return Trimmed(names).empty() ? std::vector<std::string>() : SplitAtCommas(names);
}

std::vector<std::string> PublishedMember::Keywords() const {
    const std::size_t list = description.find("type=");
    if (list == description.npos) return {};
    const std::size_t start = description.find('=', list) + 1;
    return SplitAtCommas(description.substr(start, description.find_first_of(" ;)", start) - start));
}

std::vector<PublishedObject> PublishedTree(KTObject& root, const std::string& path, int mostOfOneClass) {
    std::vector<PublishedObject> tree;
    std::deque<std::pair<std::string, KTObject*>> waiting{{path, &root}};
    std::set<const KTObject*> seen{&root};
    std::map<std::string, int> numOfClass;
    const auto add = [&](const std::string& where, void* value) {
        auto* object = static_cast<KTObject*>(value);
        if (object && seen.insert(object).second) waiting.emplace_back(where, object);
    };
    for (; !waiting.empty(); waiting.pop_front()) {
        const auto [where, object] = waiting.front();
        // An object over the limit is neither listed nor followed; the loop header still takes it
        // off the queue.
        if (++numOfClass[object->getClassName()] > mostOfOneClass) continue;
        PublishedObject& entry = tree.emplace_back(where, object);
        List<KTCommandElt> members;
        object->getChildList(members, true);
        for (const KTCommandElt& member : members) {
            const std::string name = member.getName().Str();
            entry.members.push_back({name, static_cast<KTValueType>(member.getType()), member.getNdims(),
                                     member.IsReadOnly(), member.getDescription().Str()});
            if (!member.IsKindOf(kTypeObject)) continue;
            const Array2d<void*>& cells = member.getArray();
            for (int i = cells.rowLo(); i <= cells.rowHi(); ++i) {
                for (int j = cells.colLo(); j <= cells.colHi(); ++j) {
                    // One dimension uses the column alone, so a list gives ".list[2]" and a table
                    // ".table[1][2]".
                    std::string index = member.getNdims() == 2 ? "[" + std::to_string(i) + "]" : "";
                    if (member.getNdims() > 0) index += "[" + std::to_string(j) + "]";
                    add(where + "." + name + index, cells[i][j]);
                }
            }
        }
    }
    return tree;
}
