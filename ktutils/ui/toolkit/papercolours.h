#pragma once

/// While one lives, ktIsDarkTheme answers false: for drawing on paper.
class ktPaperColours {
public:
    ktPaperColours();
    ~ktPaperColours();
    ktPaperColours(const ktPaperColours&) = delete;
    ktPaperColours& operator=(const ktPaperColours&) = delete;
};
