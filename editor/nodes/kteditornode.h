#pragma once

#include <memory>
#include <vector>

#include "editor/history/ktcommandmanager.h"
#include "editor/objects/ktdeviceowner.h"
#include "ui/projects/ktprojnode.h"

/// A window that shows the document of an editor node.
class ktDeviceWindow {
public:
    /// The node has another document now; the old one still lives.
    virtual void OnDeviceReplaced(ktDevice& device) = 0;
    /// The node is going, and has no document any more.
    virtual void OnNodeDeleted() = 0;

protected:
    ~ktDeviceWindow() = default;
};

/// The project node that owns a layout document and the history of its edits. A derived node makes the empty document
/// in its constructor, with SetDevice.
class ktEditorNode : public ktProjectNode, public ktDeviceOwner {
    KT_DECLARE_CLASS(ktEditorNode)
public:
    ktEditorNode();
    ~ktEditorNode() override;

    ktDevice* GetDevice() const override { return device_.get(); }
    std::unique_ptr<ktDevice> SetDevice(std::unique_ptr<ktDevice> device) override;
    KTString GetDevicePath(const ktAppObject* object) const override;
    void SetUndoCopy(ktDevice* copy) override { undoCopy_ = copy; }
    /// The name under which the document is published, and its help text.
    virtual const char* GetDeviceVarName() const { return "device"; }
    virtual const char* GetDeviceDescription() const { return "device"; }

    ktCommandManager& GetCommandManager() { return *commandManager_; }

    /// A window takes itself out before it goes.
    void AddWindow(ktDeviceWindow& window) { windows_.push_back(&window); }
    void RemoveWindow(ktDeviceWindow& window) { std::erase(windows_, &window); }

    bool CanEnShow() const override { return true; }
    bool CanShowAsText() const override { return false; }
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
    /// Ends with the base copy; an override that does more afterwards takes it again.
    void Prepare() override;
    void OnAncestryChanged() override;
    bool HasOpenChange() const override;
    void OnEvent(ktEvent& event, int datum) override;

protected:
    void OnPublish() override;

private:
    std::unique_ptr<ktDevice> device_;
    ktDevice* undoCopy_ = nullptr;
    std::unique_ptr<ktCommandManager> commandManager_;
    std::vector<ktDeviceWindow*> windows_;
};
