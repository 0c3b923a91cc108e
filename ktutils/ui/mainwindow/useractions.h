#pragma once

// What the commands of the main window and of the nodes' windows share.

#include <wx/string.h>

#include "common/objects/ktevents.h"
#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"

class ktMetaDataTable;
class ktProjectManager;
class ktProjectNode;
class wxEvent;
class wxWindow;

inline constexpr char kNodePropertiesCaption[] = "Project Node Properties";

/// A node across a question: while a message box or a file chooser is open, a remote client may delete the node.
class WatchedNode : private ktEventListener {
public:
    explicit WatchedNode(ktProjectNode* node);

    explicit operator bool() const { return node_ != nullptr; }
    ktProjectNode* operator->() const { return node_; }
    ktProjectNode* get() const { return node_; }

private:
    void OnEvent(ktEvent& event, int datum) override;

    ktProjectNode* node_;
};

/// Runs the statement of the node's path followed by `member`, such as ".copy()". True when no error is pending then.
bool RunOnNode(const ktProjectNode* node, TextView member);

/// Adds a child by a statement.
bool RunAddSubnode(const ktProjectNode* parent, TextView blockType, TextView name);

/// The type name and a running number, such that no child of `parent` has that name.
KTString UnusedChildName(const ktProjectNode& parent, const KTString& typeName);

ktProjectManager* ProjectManager();
/// The project manager's registry.
const ktMetaDataTable& NodeTypes();

/// The parent for dialogs.
wxWindow* TopWindow();

/// Empty when cancelled.
KTString AskForText(const KTString& message, const wxString& caption, const KTString& proposal);

/// True for the events of menus and tools, and their update requests.
bool IsMenuEvent(const wxEvent& event);

/// Null when the class is null, has no factory or is no kind of T.
template <class T>
std::unique_ptr<T> CreateObjectOf(const ktClassInfo* classInfo) {
    if (!classInfo || !classInfo->IsKindOf(T::getStaticClassInfo())) return nullptr;
    return std::unique_ptr<T>(static_cast<T*>(classInfo->CreateObject().release()));
}
