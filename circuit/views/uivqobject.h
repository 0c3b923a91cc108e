#pragma once

// The views of a circuit's objects:
//
//     uiVqObject           layer, menu, and the edit through a copy
//         uiVqElement      a symbol with ports, contacts and labels: joinviews.h, sectionviews.h, referenceviews.h
//         uiVqAttachment   what the model keeps in its place: connectionviews.h, terminalviews.h
//
// A concrete class draws its symbol, adds its menu entries and names its sheet. vqviews.cpp pairs it with its model.

#include <functional>
#include <memory>

#include "editor/views/uiappplacedobject.h"

class VqObject;
class VqSheetCopies;

class uiVqObject : public uiAppPlacedObject {
public:
    /// Whether the object is seen inside a placed building block, where nothing can be changed.
    bool IsReadOnly() const;
    bool CanMove() const override { return !IsReadOnly(); }

    bool Contains(const PointT<double>& point) const override;
    wxMenu* GetRightClickMenu(const PointT<double>& point) override;
    void OnEditProperties() override;
    /// Also follows the object to another layer.
    void OnEvent(ktEvent& event, int datum) override;

protected:
    using SheetMaker = std::function<std::unique_ptr<ktPropertyEditor>(wxWindow*, const wxPoint&, VqSheetCopies&)>;
    using ScriptMaker = std::function<KTString(VqSheetCopies&)>;

    VqObject& GetObject() const;

    /// Title and entries for a click at msRightClickPosition, without those that all menus of the canvas end with.
    /// Here: the object's type, "Properties" and AddContextMenuItems.
    virtual std::unique_ptr<wxMenu> NewContextMenu();
    static std::unique_ptr<wxMenu> NewPropertiesMenu(const KTString& title);

    /// The road of every sheet: it runs on copies, and their differences run as one statement. Before that,
    /// `onAccepted` may do what no statement can say. The view may be gone afterwards.
    void EditThroughCopies(
        const SheetMaker& makeSheet, const ScriptMaker& makeScript,
        const std::function<void(VqSheetCopies&)>& onAccepted = [](VqSheetCopies&) {});
    /// Why the object cannot become like the edited copy, beyond what the statement would find; empty when it can.
    virtual KTString FindRefusal(const ktAppObject& /*copy*/) const { return ""; }
    /// Between the object's own sheet and the statement.
    virtual void OnCopyAccepted(ktAppObject& /*copy*/) {}
    /// After the statement.
    virtual void OnEdited() {}

private:
    void FollowToLayer();
};

/// The view of a link, wire, source, drive or monitor. These go where their elements go, so a drag neither moves them
/// nor composes a statement for them.
class uiVqAttachment : public uiVqObject {
public:
    void Move(const PointT<double>&) override {}
    void GenerateMoveCommand(const PointT<double>&) override {}
    void SaveDragStart() override {}
    void RestoreDragStart() override {}

    RectT<double> getLocalInvalidateRect() const override;
    RectT<double> getInvalidateRect() const override;
};

/// In the declaration of a concrete view class: its class record, and its sheet.
#define VQ_DECLARE_VIEW(Class) \
    KT_DECLARE_CLASS(Class)    \
public:                        \
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject&) override;

/// For the view class "uiName" of the model class "Name", whose sheet is "NamePropEditor".
#define VQ_IMPLEMENT_VIEW(Name, Base)                                                                           \
    KT_IMPLEMENT_CLASS(ui##Name, Base)                                                                          \
    std::unique_ptr<ktPropertyEditor> ui##Name::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, \
                                                                     ktAppObject& copy) {                       \
        return std::make_unique<Name##PropEditor>(parent, position, static_cast<Name&>(copy));                  \
    }
