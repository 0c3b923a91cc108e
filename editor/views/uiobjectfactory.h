#pragma once

#include <memory>
#include <span>
#include <unordered_map>

class UICClassData;
class ktAppObject;
class ktClassInfo;
class ktCommandManager;
class uiAppObject;

/// A class of document object and that of its views.
struct uiViewPair {
    const ktClassInfo* model;
    const ktClassInfo* view;
};

template <class Model, class View>
uiViewPair uiPair() {
    return {Model::getStaticClassInfo(), View::getStaticClassInfo()};
}

/// Knows the view class for each class of document object. Base classes are not searched.
class uiObjectFactory {
public:
    /// The one of the program.
    static uiObjectFactory& Get();

    /// The first registration of a model class wins. The class data is not owned.
    void Register(const ktClassInfo* modelClass, const ktClassInfo* viewClass, UICClassData* classData = nullptr);
    template <class Model, class View>
    void Register(UICClassData* classData = nullptr) {
        Register(Model::getStaticClassInfo(), View::getStaticClassInfo(), classData);
    }
    void Register(std::span<const uiViewPair> pairs) {
        for (const auto& [model, view] : pairs) Register(model, view);
    }
    bool IsRegistered(const ktClassInfo* modelClass) const { return registrations_.contains(modelClass); }

    /// Null for a class without a view. The view is on no canvas yet; the manager may be null.
    std::unique_ptr<uiAppObject> CreateView(ktAppObject& object, ktCommandManager* commands) const;

private:
    struct Registration {
        const ktClassInfo* viewClass;
        UICClassData* classData;
    };

    std::unordered_map<const ktClassInfo*, Registration> registrations_;
};
