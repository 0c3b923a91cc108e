#pragma once

class TdtwLorentzModelDBase;
class wxWindow;

/// Opens the gain fitter on the gain models of a circuit, or raises the one that is open: there is one in the program.
/// It is modeless and goes with the database. What keeps it from working is left in `error`.
void ShowGainFitterDialog(wxWindow* parent, TdtwLorentzModelDBase& database);
