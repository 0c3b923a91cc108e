// The interpreter's global variables. An object knows the interpreters that name it, and they forget it when it dies.

#include "common/commands/ktcommandbase.h"
#include "common/text/numbertext.h"

KTCommandBase::~KTCommandBase() {
    while (!gvars_.empty()) RemoveGvar(KTString(gvars_.begin()->first));
}

KTCommandElt KTCommandBase::getGvar(const KTString& name) const {
    const auto found = gvars_.find(name);
    return found == gvars_.end() ? KTCommandElt() : found->second.element;
}

KTString KTCommandBase::getGVARCommandName(const KTObject* object) const {
    const auto found = namesOfObject_.find(object);
    return found == namesOfObject_.end() ? KTString("") : found->second.front();
}

KTString KTCommandBase::getNewGVARName() {
    static long counter = 0;
    KTString name;
    do {
        name = "var" + numtoA(++counter);
    } while (gvars_.contains(name));
    return name;
}

bool KTCommandBase::IsVarNameAllowed(const KTString& name) {
    return name != "help" && !IsKeyword(name);
}

void KTCommandBase::SetGvar(const KTString& name, KTCommandElt element) {
    // The old value dies last: it may own the new one, which must then be known, to be forgotten with it.
    const std::optional<KTCommandElt> replaced = TakeGvar(name);

    GvarElt& gvar = gvars_[name];
    gvar.object = element.getObject();
    gvar.element = std::move(element);
    if (!gvar.object) return;
    Names& names = namesOfObject_[gvar.object];
    if (names.empty()) gvar.object->commandRefs_.push_back(this);
    gvar.amongNamesOfObject = names.insert(names.end(), name);
}

bool KTCommandBase::RemoveGvar(const KTString& name) {
    return TakeGvar(name).has_value();
}

std::optional<KTCommandElt> KTCommandBase::TakeGvar(const KTString& name) {
    auto node = gvars_.extract(name);
    if (!node) return std::nullopt;
    GvarElt& gvar = node.mapped();
    if (gvar.object) {
        Names& names = namesOfObject_.at(gvar.object);
        names.erase(gvar.amongNamesOfObject);
        if (names.empty()) {
            namesOfObject_.erase(gvar.object);
            std::erase(gvar.object->commandRefs_, this);
        }
    }
    return std::move(gvar.element);
}

void KTCommandBase::RemoveFromRefList(KTObject* object) {
    while (namesOfObject_.contains(object)) RemoveGvar(getGVARCommandName(object));
}
