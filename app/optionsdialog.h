#pragma once

class ktApp;

/// Shows the sheet of the program's options. The values reach the settings file at exit.
void EditOptions(ktApp& app);
