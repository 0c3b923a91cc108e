#pragma once

#include <vector>

#include "common/parameters/ktparameter.h"

class ktDevice;
class ktPropertyEditor;
class ktVerticalSpec;
class wxPropEditorRow;

/// The rows of a height in a sheet: how it is given, and the layer, the coordinate or the depth that gives it.
class ktHeightRows {
public:
    using Row = wxPropEditorRow;

    struct Text {
        KTString name;
        KTString help;
    };

    /// What tells the kinds of height apart.
    struct Form {
        Text type, layer, y;
        Text depth;          ///< no name: no such row
        const char* types;   ///< the labels of the types 1, 2, ..., separated by ";"
        int firstLayerType;  ///< the types behind the last of these are coordinate and depth
        int lastLayerType;
        const char* noLayerAbove = nullptr;  ///< the choice of no layer, if there is one, is first or last
        const char* noLayerBelow = nullptr;
    };

    static Form OfYPosition(const KTString& prefix, const KTString& description);
    /// `kind` names what has the boundary.
    static Form OfTop(const KTString& kind);
    static Form OfBottom(const KTString& kind);
    static Form OfEtchStop(const KTString& kind);

    /// Adds the rows.
    ktHeightRows(ktPropertyEditor& sheet, const ktDevice& device, ktVerticalSpec& spec, Form form);

    /// After an edit of any row of the sheet.
    void UpdateRowStates();
    /// From the cells into the spec.
    void Apply();
    /// The rows turn into those of another spec with as many.
    void SwitchTo(ktVerticalSpec& spec, Form form);

private:
    void Load();
    /// From the spec into the cells.
    void Show();
    std::vector<KTString> GetLayerLabels() const;

    ktPropertyEditor& sheet_;
    const ktDevice& device_;
    ktVerticalSpec* spec_;
    Form form_;
    std::vector<int> layers_;  ///< the indices behind the choices, from the top down; 0 for none

    int typeChoice_ = 0;
    int layerChoice_ = 0;
    ktParameter<double> y_;
    ktParameter<double> depth_;
    Row* typeRow_ = nullptr;
    Row* layerRow_ = nullptr;
    Row* yRow_ = nullptr;
    Row* depthRow_ = nullptr;
};
