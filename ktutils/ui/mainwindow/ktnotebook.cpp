/*
 * Keeps a notebook's tabs within its width by hiding titles, working on the GTK widgets behind
 * wxNotebook. The constructor installs a narrow tab style and binds size and page changes; each
 * such event schedules FitTabs, which first adds up the width of all titles and then shows or
 * hides each through ShowTitle. The sum rests on kTabExtraWidth, so that constant and the style
 * must change together.
 */
#include "ui/mainwindow/ktnotebook.h"

#include <gtk/gtk.h>

#include "ui/toolkit/pictures.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// What a tab needs beside its title, with the style below.
constexpr int kTabExtraWidth = ktSmallIconSize + 24;

void UseNarrowTabs(GtkWidget* notebook) {
    constexpr char kStyle[] =
        "notebook > header, notebook > header > tabs { padding: 0; margin: 0 }"
        "notebook > header > tabs > tab { margin: 0; padding: 2px 6px; min-height: 26px; min-width: 0 }";
    GtkCssProvider* provider = gtk_css_provider_new();
    gtk_css_provider_load_from_data(provider, kStyle, -1, nullptr);
    gtk_style_context_add_provider(gtk_widget_get_style_context(notebook), GTK_STYLE_PROVIDER(provider),
                                   GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
    // The style context holds its own reference, so this one is given up.
    g_object_unref(provider);
}

/// A hidden title becomes the tab's tool tip.
void ShowTitle(GtkWidget* tab, const wxString& title, bool show) {
    gtk_widget_set_tooltip_text(tab, show ? nullptr : FromWx(title).c_str());
    GList* parts = gtk_container_get_children(GTK_CONTAINER(tab));
    for (const GList* part = parts; part; part = part->next)
        if (GTK_IS_LABEL(part->data)) gtk_widget_set_visible(GTK_WIDGET(part->data), show);
    // The list is a copy but its widgets belong to the tab, so just the list is freed.
    g_list_free(parts);
}

}  // namespace

wxIMPLEMENT_ABSTRACT_CLASS(ktNotebook, wxNotebook);

ktNotebook::ktNotebook(wxWindow* parent, wxWindowID id, const wxPoint& position, const wxSize& size, long style,
                       const wxString& name)
    : wxNotebook(parent, id, position, size, style, name) {
    UseNarrowTabs(GetHandle());
    SetPadding({2, 0});

    const auto fitTabsSoon = [this](wxEvent& event) {
        event.Skip();
        // Deferred until the event has been handled, so that FitTabs sees the new size and
        // selection.
        CallAfter(&ktNotebook::FitTabs);
    };
    Bind(wxEVT_SIZE, fitTabsSoon);
    Bind(wxEVT_NOTEBOOK_PAGE_CHANGED, fitTabsSoon);
}

void ktNotebook::FitTabs() {
    const int pages = static_cast<int>(GetPageCount());
    int needed = 0;
    for (int page = 0; page < pages; ++page) needed += GetTextExtent(GetPageText(page)).x + kTabExtraWidth;

    for (int page = 0; page < pages; ++page) {
        // Two titles of 50 and 70 pixels need 120 plus twice kTabExtraWidth. A tab without an icon
        // keeps its title, or it would be blank.
        const bool titled = needed <= GetSize().x || page == GetSelection() || GetPageImage(page) == NO_IMAGE;
        ShowTitle(gtk_notebook_get_tab_label(GTK_NOTEBOOK(GetHandle()), GetPage(page)->GetHandle()), GetPageText(page),
                  titled);
    }
}
