#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "editor/objects/ktcopymap.h"

/// Copies of objects, in order. Their expressions live in their document's name space; when that document goes, the
/// one that replaces it takes over, and without one they keep their values.
class ktClipboardContent : private ktEventListener {
public:
    const std::vector<std::unique_ptr<ktAppObject>>& GetObjects() const { return objects_; }
    /// The root document that the copies belong to; null when it is gone.
    ktDevice* GetDocument() const { return document_; }

    void Append(std::unique_ptr<ktAppObject> copy);
    /// Copies of the copies, which belong to that document or, for null, to none.
    std::shared_ptr<ktClipboardContent> CopyFor(ktDevice* document) const;

private:
    void OnEvent(ktEvent& deleting, int datum) override;

    std::vector<std::unique_ptr<ktAppObject>> objects_;
    ktDevice* document_ = nullptr;
};

/// The objects that the user copied last, in any document.
class ktClipboard {
public:
    int GetCount() const { return content_ ? static_cast<int>(content_->GetObjects().size()) : 0; }
    /// Counts from 1; null out of range.
    ktAppObject* GetObject(int i) const { return content_ ? ktElementAt(content_->GetObjects(), i) : nullptr; }
    bool IsEmpty() const { return GetCount() == 0; }
    void Clear() { content_ = nullptr; }

    /// May be null. The command history shares it.
    const std::shared_ptr<ktClipboardContent>& GetContent() const { return content_; }
    void SetContent(std::shared_ptr<ktClipboardContent> content) { content_ = std::move(content); }
    /// Grows with every object that is put on it.
    int GetGeneration() const { return generation_; }

    /// The objects that are put in between replace the content, and keep their references to one another.
    void BeginCopy();
    void EndCopy() { group_.reset(); }
    /// Null outside a group.
    const ktCopyMap* GetGroupMap() const { return group_ ? &*group_ : nullptr; }
    /// Outside a group the object is a group of its own.
    void Put(const ktAppObject& object);

private:
    std::shared_ptr<ktClipboardContent> content_;
    std::optional<ktCopyMap> group_;
    int generation_ = 0;
};

ktClipboard& ktGetClipboard();
