#pragma once

#include <memory>
#include <vector>

#include "common/containers/list.h"
#include "common/objects/ktevents.h"
#include "common/text/ktstring.h"
#include "ui/canvas/uicobject.h"

class RectTransform;
class ktAppObject;
class ktCommandManager;
class ktPropertyAdder;
class ktPropertyEditor;
class wxBitmap;
class wxPoint;
class wxWindow;
struct ktPlacementSnapshot;

inline constexpr const char* kSnappingHelp = "Hold down the Ctrl key to disable snapping";

/// The user distance within which a point hits an outline.
double uiGetHitTolerance(const RectTransform& transform);

/// Where a dialog opens: at the last right click while its menu runs, else wherever the desktop puts it.
wxPoint uiGetDialogPosition();

/// Shows a document object on a canvas, follows its changes, and turns the user's edits into statements.
/// It never owns its object, and is deleted when that leaves the document.
class uiAppObject : public UICObject {
    KT_DECLARE_CLASS(uiAppObject)
public:
    uiAppObject();
    ~uiAppObject() override;
    uiAppObject(const uiAppObject&) = delete;
    uiAppObject& operator=(const uiAppObject&) = delete;

    /// The object must be a ktAppObject.
    void setPrjObject(KTObject* object) override;
    ktAppObject& GetAppObject() const;

    // Both may be null, as for thumbnails and temporary views.

    uiCanvas* GetCanvas() const { return canvas_; }
    virtual void SetCanvas(uiCanvas* canvas);
    ktCommandManager* GetCommandManager() const { return commands_; }
    void SetCommandManager(ktCommandManager* commands) { commands_ = commands; }

    void OnAdd(uiCanvas& canvas) override;
    /// KTEVT_WILL_REMOVE deletes the view.
    void OnEvent(ktEvent& event, int datum) override;

    // Child views lie on no layer: their parent draws and tests them, and lends them its canvas.

    UICObject* getParentUi() const override { return parentView_; }
    virtual void SetParentUi(uiAppObject& parent);
    const std::vector<std::unique_ptr<uiAppObject>>& GetChildViews() const { return childViews_; }
    virtual void CreateChildView(ktAppObject& child);
    virtual void CreateChildViews();
    /// Deletes it, if it is a child of this view.
    virtual void RemoveChildView(uiAppObject& child);

    /// Appends a phrase such as "the facet"; false when nothing of the view is selected.
    virtual bool AddSelectionDescription(List<KTString>& phrases) const;
    virtual void AddContextMenuItems(wxMenu& /*menu*/) {}

    /// In the object's own coordinates, with its handles and selection marks.
    virtual RectT<double> getLocalInvalidateRect() const { return {}; }
    /// Whether its bounding rectangle holds all that it draws while it is not selected.
    virtual bool DrawsWithinBounds() const { return true; }

    // Dragging

    /// Picks the part that a drag from this point moves.
    virtual void PrepareDrag(const PointT<double>& /*point*/) {}
    /// A drag moves the whole object.
    virtual void ClearDragPart() {}
    virtual bool IsSnapping() const { return true; }
    /// Between these the view keeps its object's geometry with all expressions, which a live change turns into numbers.
    virtual void SaveDragStart();
    virtual void RestoreDragStart();
    virtual void ForgetDragStart();

    virtual bool ShowsRotationCentre() const { return false; }
    virtual void OnStartRotationCentreDrag() {}
    virtual void MoveRotationCentre(const PointT<double>& /*point*/) {}
    virtual void OnFinishRotationCentreDrag() {}
    virtual void GenerateRotationCentreCommand() {}

    // Edit handles count from 1.

    virtual std::vector<PointT<double>> GetEditHandles() const { return {}; }
    virtual bool IsEditHandleEnabled(int /*handle*/) const { return true; }
    /// One that leaves the drag to its neighbours where they crowd together, as the corners of a thin strip do.
    virtual bool IsMinorEditHandle(int /*handle*/) const { return false; }
    virtual bool DoesEditHandleSnap(int /*handle*/) const { return true; }
    virtual bool HidesEditHandles() const { return false; }
    virtual void OnStartEditHandleDrag(int /*handle*/, bool /*alt*/, bool /*shift*/) {}
    virtual void MoveEditHandle(int /*handle*/, const PointT<double>& /*point*/, bool /*ctrl*/, bool /*alt*/) {}
    virtual void OnFinishEditHandleDrag(int /*handle*/, bool /*alt*/, bool /*shift*/) {}
    virtual void GenerateEditHandleCommand(int /*handle*/) {}
    virtual KTString GetEditHandleHelp(int handle) const;
    /// An invalid one gives the plain mark.
    virtual wxBitmap GetEditHandleBitmap(int handle) const;

    // Properties

    /// Opens the sheet of a copy and runs the differences as one statement. Nothing happens without a sheet.
    void OnEditProperties() override;
    /// Both are null here.
    virtual std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                   ktAppObject& copy);
    virtual std::unique_ptr<ktPropertyAdder> CreatePropertyAdder(ktAppObject& object);

protected:
    /// Its events come to OnEvent.
    ktEventListener& GetListener() { return listener_; }
    /// Answers the view, which has become the last child view.
    uiAppObject& AdoptChildView(std::unique_ptr<uiAppObject> view);
    /// ktRunStatement with the view's command manager. The view may be gone afterwards.
    bool RunStatement(const KTString& statement);
    /// Notes the view's present area for the next repaint of its canvas.
    void Invalidate();

private:
    /// Takes the view along when its object is deleted without having been removed.
    struct ObjectWatch : ktEventListener {
        explicit ObjectWatch(uiAppObject& watcher) : view(watcher) {}
        void OnEvent(ktEvent& event, int datum) override;
        uiAppObject& view;
    };

    void RemoveSelf();

    uiCanvas* canvas_ = nullptr;
    ktCommandManager* commands_ = nullptr;
    ktEventListener listener_;
    ObjectWatch objectWatch_{*this};
    uiAppObject* parentView_ = nullptr;
    std::vector<std::unique_ptr<uiAppObject>> childViews_;
    std::unique_ptr<ktPlacementSnapshot> dragStart_;
};
