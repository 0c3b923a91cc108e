#pragma once

class ktFDTDMaterialParamsDatabase;
class wxPoint;
class wxWindow;

/// Opens the list of the materials whose models the user sets. True when something in the database was changed.
bool ktEditDispersiveMaterials(wxWindow* parent, const wxPoint& position, ktFDTDMaterialParamsDatabase& database);
