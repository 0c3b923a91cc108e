/*
 * Builds the tree of rows and walks it in the order of display. The constructor appends a row to
 * its parent and records its index there; GetNextSibling and GetPrev find neighbours by that
 * index, which stays right because children are only appended. GetNext enters shown children
 * before going on to siblings, and GetPrev does the reverse.
 */
#include "ui/grid/gridrow.h"

wxPropEditorRow::wxPropEditorRow(wxPropEditorRow* parent, const wxString& name, const wxPropCellValue& value, int style,
                                 const wxString& extra, int height)
    : parent_(parent), name_(name), extra_(extra), value_(value), style_(style) {
    if (!parent) return;
    height_ = height;
    indexInParent_ = parent->children_.size();
    parent->children_.emplace_back(this);
}

wxString wxPropEditorRow::GetDisplayName() const {
    wxString text;
    for (const wxPropEditorRow* above = parent_; above && !above->IsRoot(); above = above->parent_) text += "  ";
    if (HasChildren()) text += expanded_ ? '-' : '+';
    return text + name_;
}

void wxPropEditorRow::ResetPositions() {
    position_ = INVALID_POSITION;
    for (const auto& child : children_) child->ResetPositions();
}

void wxPropEditorRow::Expand(bool expand) {
    expanded_ = expand;
    // GetNextSibling also climbs to the siblings of ancestors, so the loop gets to all the rows
    // below this subtree.
    for (wxPropEditorRow* row = GetNextSibling(); row; row = row->GetNextSibling()) row->ResetPositions();
}

wxPropEditorRow* wxPropEditorRow::GetLastChild() {
    return ShowsChildren() ? children_.back()->GetLastChild() : this;
}

wxPropEditorRow* wxPropEditorRow::GetNextSibling() const {
    if (!parent_) return nullptr;
    const std::size_t next = indexInParent_ + 1;
    return next < parent_->children_.size() ? parent_->children_[next].get() : parent_->GetNextSibling();
}

wxPropEditorRow* wxPropEditorRow::GetNext() const {
    return ShowsChildren() ? GetFirstChild() : GetNextSibling();
}

wxPropEditorRow* wxPropEditorRow::GetPrev() const {
    if (!parent_) return nullptr;
    // The row above is the deepest last shown row of the preceding sibling, not always that
    // sibling itself.
    if (indexInParent_ > 0) return parent_->children_[indexInParent_ - 1]->GetLastChild();
    return parent_->IsRoot() ? nullptr : parent_;
}
