#include "editor/objects/diffscript.h"

#include <algorithm>
#include <ranges>

#include "common/commands/statement.h"
#include "common/commands/visitvalue.h"
#include "common/text/numbertext.h"
#include "editor/document/ktdevice.h"
#include "ui/application/ktappbase.h"
#include "ui/scripting/ktcommandobject.h"

namespace {

/// Lossless, so that equal texts mean equal values.
KTString AssignedText(void* value, int type) {
    KTString text;
    VisitValue(value, type, [&]<class T>(const T& typed) {
        if constexpr (std::same_as<T, CharArray>)
            text = StatementValue(typed.characters).Assigned();
        else if constexpr (!std::same_as<T, KTObject>)
            text = StatementValue(typed).Assigned();
        return true;
    });
    return text;
}

KTString Indexed(const KTString& path, int index) {
    return path + "[" + numtoA(index) + "]";
}

std::vector<KTObject*> ObjectsOf(const KTCommandElt* list) {
    std::vector<KTObject*> objects;
    if (list)
        for (void* cell : list->getArray()) objects.push_back(static_cast<KTObject*>(cell));
    return objects;
}

/// `function` is a plain name, or "name=(KEY=Class|KEY=Class)" where the list takes several classes.
KTString InsertStatement(const KTString& owner, std::string_view function, const KTObject& element, int index) {
    const std::size_t equals = function.find("=(");
    if (equals == function.npos) return Call(owner, function, index);
    const std::string_view choices = function.substr(equals + 2, function.rfind(')') - equals - 2);
    for (const auto range : std::views::split(choices, '|')) {
        const std::string_view choice(range.begin(), range.end());
        const std::size_t separator = choice.find('=');
        if (choice.substr(separator + 1) == element.getClassName())
            return Call(owner, function.substr(0, equals), Verbatim(choice.substr(0, separator)), index);
    }
    CodeError("ktWriteDiffScript: the list cannot insert this class", __FILE__, __LINE__);
    return "";
}

/// Everywhere, a null `before` stands for an object that was just inserted, of which nothing is known.
class Differ {
public:
    void CompareObjects(const KTString& path, KTObject* before, KTObject& after) {
        if (before == &after) return;
        List<KTCommandElt> membersBefore, membersAfter;
        if (before) before->getChildList(membersBefore, true);
        after.getChildList(membersAfter, true);
        for (const KTCommandElt& member : membersAfter) {
            if (member.IsReadOnly() || member.IsKindOf(kTypeFunction)) continue;
            const auto old = std::ranges::find(membersBefore, member.getName(), &KTCommandElt::getName);
            const bool paired = old != membersBefore.end() && old->getType() == member.getType();
            CompareMembers(path, paired ? &*old : nullptr, member);
        }
    }

    KTString script = "";

private:
    void CompareMembers(const KTString& owner, const KTCommandElt* before, const KTCommandElt& after) {
        const KTString path = owner + "." + after.getName();
        if (!after.IsKindOf(kTypeObject)) return CompareValues(path, before, after);
        if (after.getNdims() == 1) return CompareLists(owner, ObjectsOf(before), after);
        if (after.getObject() && !after.getObject<ktDevice>())
            CompareObjects(path, before ? before->getObject() : nullptr, *after.getObject());
    }

    void CompareValues(const KTString& path, const KTCommandElt* before, const KTCommandElt& after) {
        const Array2d<void*>& cells = after.getArray();
        const auto bounds = [](const Array2d<void*>& a) {
            return std::tuple(a.rowLo(), a.rowHi(), a.colLo(), a.colHi());
        };
        if (before && bounds(before->getArray()) != bounds(cells)) return;
        for (int row = cells.rowLo(); row <= cells.rowHi(); ++row) {
            for (int column = cells.colLo(); column <= cells.colHi(); ++column) {
                const KTString text = AssignedText(cells[row][column], after.getType());
                if (before && AssignedText(before->getArray()[row][column], after.getType()) == text) continue;
                const KTString rowPath = after.getNdims() == 2 ? Indexed(path, row) : path;
                script +=
                    ktScriptLine(Assign("", after.getNdims() > 0 ? Indexed(rowPath, column) : path, Verbatim(text)));
            }
        }
    }

    void CompareLists(const KTString& owner, const std::vector<KTObject*>& before, const KTCommandElt& list) {
        const std::vector<KTObject*> after = ObjectsOf(&list);
        const auto isDocumentObject = [](KTObject* object) { return dynamic_cast<ktAppObject*>(object) != nullptr; };
        if (std::ranges::any_of(before, isDocumentObject) || std::ranges::any_of(after, isDocumentObject)) return;

        const bool resizable = !list.getInsertFnName().Empty() && !list.getRemoveFnName().Empty();
        const auto remove = [&](int i) { script += ktScriptLine(Call(owner, list.getRemoveFnName(), i)); };
        for (int i = 1; i <= std::ssize(after); ++i) {
            KTObject* old = i <= std::ssize(before) ? before[i - 1] : nullptr;
            KTObject& element = *after[i - 1];
            if (!old || old->getClassInfo() != element.getClassInfo()) {
                if (!resizable) continue;
                if (std::exchange(old, nullptr)) remove(i);
                script += ktScriptLine(InsertStatement(owner, list.getInsertFnName(), element, i));
            }
            CompareObjects(Indexed(owner + "." + list.getName(), i), old, element);
        }
        for (auto i = std::ssize(before); resizable && i > std::ssize(after); --i) remove(static_cast<int>(i));
    }
};

/// The path shortened until it names a document object; empty when it never does.
KTString PathOfHolder(KTString path) {
    ktCommandObject* commands = ktAppBase::getCommandObj();
    const ErrorSetAside pendingError;
    while (commands && path.Contains('.')) {
        path.Remove(path.Last('.'));
        const bool found = commands->getPublishedElt(path).getObject<ktAppObject>();
        error.reset();
        if (found) return path;
    }
    return "";
}

}  // namespace

KTString ktInChangeBracket(const KTString& path, const KTString& statements) {
    if (statements.Empty() || path.Empty()) return statements;
    return ktScriptLine(Call(path, "startchange")) + statements + ktScriptLine(Call(path, "finishchange"));
}

void ktWriteDiffScript(KTString& out, const KTString& path, KTObject& object, KTObject& edited, const ktCopyMap&,
                       bool brackets) {
    Differ differ;
    differ.CompareObjects(path, &object, edited);
    out = differ.script;
    if (brackets) out = ktInChangeBracket(dynamic_cast<ktAppObject*>(&object) ? path : PathOfHolder(path), out);
}

KTString ktMakeDiffScript(ktAppObject& object, ktAppObject& edited, const ktCopyMap& map, bool brackets) {
    KTString script;
    ktWriteDiffScript(script, object.GetPath(), object, edited, map, brackets);
    return script;
}
