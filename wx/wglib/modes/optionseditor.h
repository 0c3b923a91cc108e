#pragma once

class WGuide;

/// Lets the user edit the search options of a guide's mode list. Null in a program without windows.
inline void (*wgSearchOptionsEditor)(WGuide& guide) = nullptr;
