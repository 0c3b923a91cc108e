#include "editor/views/uiobjectfactory.h"

#include "editor/objects/ktappobject.h"
#include "editor/views/uiappobject.h"

uiObjectFactory& uiObjectFactory::Get() {
    static uiObjectFactory factory;
    return factory;
}

void uiObjectFactory::Register(const ktClassInfo* modelClass, const ktClassInfo* viewClass, UICClassData* classData) {
    registrations_.try_emplace(modelClass, Registration{viewClass, classData});
}

std::unique_ptr<uiAppObject> uiObjectFactory::CreateView(ktAppObject& object, ktCommandManager* commands) const {
    const auto found = registrations_.find(object.getClassInfo());
    if (found == registrations_.end()) return nullptr;
    const auto& [viewClass, classData] = found->second;
    std::unique_ptr<uiAppObject> view = ktDowncast<uiAppObject>(viewClass->CreateObject());
    if (!view) return nullptr;
    view->SetCommandManager(commands);
    view->setUIClassData(classData);
    view->setPrjObject(&object);
    return view;
}
