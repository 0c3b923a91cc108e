#include "ui/toolkit/theme.h"

#include <gtk/gtk.h>
#include <wx/settings.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <cmath>

#include "ui/toolkit/papercolours.h"

namespace {

constexpr double kFull = 255;

constinit int paperScopes = 0;

/// Applies `combine` to red, green and blue.
wxColour Combine(const wxColour& a, const wxColour& b, auto combine) {
    const auto channel = [&](double x, double y) {
        return static_cast<unsigned char>(std::lround(std::clamp(combine(x, y), 0.0, kFull)));
    };
    return {channel(a.Red(), b.Red()), channel(a.Green(), b.Green()), channel(a.Blue(), b.Blue())};
}

wxColour FieldBackground() {
    return paperScopes > 0 ? *wxWHITE : wxSystemSettings::GetColour(wxSYS_COLOUR_LISTBOX);
}

bool InstallCompactStyle() {
    constexpr char kStyle[] =
        "#ktcompact entry { min-height: 0; padding: 2px 3px }"
        "#ktcompact button { min-height: 0; min-width: 0; padding: 0 2px }"
        "scrollbar#ktcompact.horizontal slider { min-height: 5px; margin: -1px; border-width: 4px }"
        "scrollbar#ktcompact.vertical slider { min-width: 5px; margin: -1px; border-width: 4px }";
    GtkCssProvider* provider = gtk_css_provider_new();
    gtk_css_provider_load_from_data(provider, kStyle, -1, nullptr);
    gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(provider),
                                              GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
    g_object_unref(provider);
    return true;
}

}  // namespace

ktPaperColours::ktPaperColours() {
    ++paperScopes;
}

ktPaperColours::~ktPaperColours() {
    --paperScopes;
}

bool ktIsDarkTheme() {
    return FieldBackground().GetLuminance() < 0.5;
}

wxColour ktMixColours(const wxColour& from, const wxColour& to, double share) {
    return Combine(from, to, [=](double a, double b) { return a + (b - a) * share; });
}

wxColour ktThemeTint(const wxColour& tintOnWhite) {
    if (!ktIsDarkTheme())
        return Combine(FieldBackground(), tintOnWhite,
                       [](double ground, double tint) { return ground * tint / kFull; });

    // On a dark ground the tint's hue is added, and what darkens white lightens the ground a little.
    constexpr double kLightening = 0.3;
    const double grey = std::min({tintOnWhite.Red(), tintOnWhite.Green(), tintOnWhite.Blue()});
    return Combine(FieldBackground(), tintOnWhite,
                   [=](double ground, double tint) { return ground + (tint - grey) + kLightening * (kFull - grey); });
}

wxColour ktExpressionFieldColour() {
    return ktThemeTint({217, 228, 255});
}

wxColour ktReadOnlyFieldColour() {
    return ktThemeTint({220, 220, 220});
}

wxColour ktWrongEntryColour() {
    return ktThemeTint({255, 205, 205});
}

wxFont ktFixedPitchFont() {
    const double size = wxSystemSettings::GetFont(wxSYS_DEFAULT_GUI_FONT).GetFractionalPointSize();
    return wxFontInfo(size).Family(wxFONTFAMILY_TELETYPE);
}

void ktInsetText(wxTextCtrl& field) {
    constexpr int kInset = 5;
    g_object_set(field.GetConnectWidget(), "left-margin", kInset, "right-margin", kInset, "top-margin", kInset,
                 nullptr);
}

void ktUseCompactStyle(wxWindow& window) {
    [[maybe_unused]] static const bool installed = InstallCompactStyle();
    gtk_widget_set_name(window.GetHandle(), "ktcompact");
}
