#pragma once

#include <array>
#include <vector>

#include "editor/layers/ktmaterialspec.h"

class ktPropertyEditor;
class wxPropEditorRow;

/// The eight rows of a material in a sheet. For a material of the database, the rows of the index show its values.
class ktMaterialRows {
public:
    using Row = wxPropEditorRow;

    /// Adds the rows.
    ktMaterialRows(ktPropertyEditor& sheet, ktMaterialSpec& spec, KTString prefix, KTString description);

    /// After an edit of any row of the sheet.
    void Follow();
    /// After the sheet has closed. Rows that nobody has changed leave the spec as it is, whatever they show.
    void Apply();

    void SetLocked(bool locked);
    void SetNumbersLocked(bool locked);

private:
    enum RowId { kSpec, kRix, kAlpha, kAnisotropic, kPermeability, kMaterial, kX, kY, kNumRows };

    /// All that the shown values of a database material depend on.
    struct Choice {
        bool operator==(const Choice&) const = default;

        int type;
        int material;
        ktParameter<double> x, y;
    };

    std::vector<KTString> ListMaterials();
    void AddRows();
    KTString OnlyFor(const KTString& text, const char* type) const;
    /// Null for the entry that stands for a material which the database lacks.
    const MaterB* GetChosenMaterial() const { return materials_.at(choice_.material); }
    void TakeChosenMaterial();
    void ShowValuesOfMaterial();
    void UpdateCompositionHelp();
    void UpdateRowStates();

    ktPropertyEditor& sheet_;
    ktMaterialSpec& spec_;
    const KTString prefix_;
    const KTString description_;
    ktMaterialSpec shown_;
    std::vector<const MaterB*> materials_;
    Choice choice_{};
    Choice followed_{};
    std::array<Row*, kNumRows> rows_{};
    bool locked_ = false;
    bool numbersLocked_ = false;
};
