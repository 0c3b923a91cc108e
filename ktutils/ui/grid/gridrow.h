#pragma once

#include <memory>
#include <vector>

#include "ui/grid/cellvalue.h"

/// One row of the property grid's tree. Setting something here does not repaint it; the grid's SetRow... operations do.
///
/// Display order is the pre-order walk that skips the children of collapsed rows; the root is never shown.
class wxPropEditorRow {
public:
    enum Style { kPlainStyle = 0, kReadOnlyStyle = 1, kHeaderStyle = 5, kSpacerStyle = 9, kSubheaderStyle = 17 };
    static constexpr int INVALID_POSITION = -1;

    /// A root.
    wxPropEditorRow() = default;
    /// A given parent takes the new row as its last child and owns it.
    wxPropEditorRow(wxPropEditorRow* parent, const wxString& name, const wxPropCellValue& value, int style,
                    const wxString& extra, int height);
    wxPropEditorRow(const wxPropEditorRow&) = delete;
    wxPropEditorRow& operator=(const wxPropEditorRow&) = delete;

    const wxString& GetName() const { return name_; }
    void SetName(const wxString& name) { name_ = name; }
    /// The name, indented by its level, after "-" or "+" when the row has children.
    wxString GetDisplayName() const;
    /// The text of the third column.
    const wxString& GetExtra() const { return extra_; }
    void SetExtra(const wxString& extra) { extra_ = extra; }
    const wxString& GetTip() const { return tip_; }
    void SetTip(const wxString& tip) { tip_ = tip; }
    wxPropCellValue* GetValue() { return &value_; }
    const wxPropCellValue* GetValue() const { return &value_; }
    void SetValue(const wxPropCellValue& value) { value_ = value; }

    int GetStyle() const { return style_; }
    void SetStyle(int style) { style_ = style; }
    bool IsHeader() const { return style_ == kHeaderStyle; }
    bool IsSubheader() const { return style_ == kSubheaderStyle; }
    bool IsSpacer() const { return style_ == kSpacerStyle; }
    bool IsSelectable() const { return !IsHeader() && !IsSubheader() && !IsSpacer(); }
    bool IsReadOnly() const { return style_ & kReadOnlyStyle; }
    void SetReadOnly(bool readOnly) { style_ = readOnly ? style_ | kReadOnlyStyle : style_ & ~kReadOnlyStyle; }
    /// The value cell has the colour of fields that take an expression.
    bool TakesExpression() const { return takesExpression_; }
    void SetTakesExpression(bool takesExpression) { takesExpression_ = takesExpression; }

    /// Pixels from the top of the first row.
    int GetPosition() const { return position_; }
    void SetPosition(int position) { position_ = position; }
    bool HasPosition() const { return position_ != INVALID_POSITION; }
    /// Of this row and its descendants.
    void ResetPositions();
    int GetHeight() const { return height_; }
    void SetHeight(int height) { height_ = height; }

    bool IsRoot() const { return !parent_; }
    bool HasChildren() const { return !children_.empty(); }
    bool IsExpanded() const { return expanded_; }
    /// The rows below lose their positions.
    void Expand(bool expand);

    wxPropEditorRow* GetParent() const { return parent_; }
    wxPropEditorRow* GetFirstChild() const { return HasChildren() ? children_.front().get() : nullptr; }
    /// The last visible row of this subtree, which may be the row itself.
    wxPropEditorRow* GetLastChild();
    /// Of this row, or else of the nearest ancestor that has one.
    wxPropEditorRow* GetNextSibling() const;
    /// In display order; null at the end.
    wxPropEditorRow* GetNext() const;
    wxPropEditorRow* GetPrev() const;

private:
    bool ShowsChildren() const { return expanded_ && HasChildren(); }

    wxPropEditorRow* parent_ = nullptr;
    wxString name_;
    wxString extra_;
    wxPropCellValue value_;
    int style_ = kPlainStyle;
    wxString tip_;
    int position_ = INVALID_POSITION;
    int height_ = 0;
    std::vector<std::unique_ptr<wxPropEditorRow>> children_;
    std::size_t indexInParent_ = 0;
    bool expanded_ = true;
    bool takesExpression_ = false;
};
