/*
 * Gathers plots on one sheet in memory and hands the finished sheet to GTK as a one-page job.
 * DoPrint records each plot into `page`, which lives from call to call; ktEjectPage takes the
 * sheet out and runs the job, during which DrawPage replays the recording on the paper. The
 * recording counts in 96ths of an inch, and DrawPage turns these into points. The PDF path matters
 * when a sheet is ejected, not when it is drawn. `settings` feeds only the dialog, since DoPrint
 * works from its arguments.
 */
#include "ui/printing/print.h"

#include <gtk/gtk.h>
#include <gtk/gtkunixprint.h>
#include <wx/app.h>
#include <wx/module.h>
#include <wx/window.h>

#include <cstdio>
#include <utility>

#include "common/errors/kterror.h"
#include "ui/application/ktappbase.h"
#include "ui/dialogs/ddialog.h"
#include "ui/printing/cairodrawing.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/windowowner.h"

namespace {

constexpr double kUnitsPerInch = 96;
constexpr double kUnitsPerMillimetre = kUnitsPerInch / 25.4;
constexpr double kPointsPerInch = 72;
/// Larger than any sheet: the paper is not known before the page is sent.
constexpr int kPageSide = static_cast<int>(2000 * kUnitsPerMillimetre);

struct PrintSettings {
    short xSize = 140;
    short ySize = 100;
    short xOffset = 20;
    short yOffset = 20;
    bool eject = true;
    bool verticalStack = true;
    int colourMode = kColourModeMonochrome;
};

/// What was drawn since the last eject. It is a recording, since the windows may have changed or gone by then.
struct OpenPage {
    // Null until a sheet gets its first plot, and so the mark of an open page.
    ktCairoSurface drawing;
    double stackedHeight = 0;  ///< millimetres
};

PrintSettings settings;
OpenPage page;
std::string pdfPath;

template <class T>
using GObjectPtr = std::unique_ptr<T, decltype([](T* object) { g_object_unref(object); })>;

bool HasDefaultPrinter() {
    bool found = false;
    const auto look = [](GtkPrinter* printer, gpointer flag) -> gboolean {
        // TRUE ends the enumeration, so it stops at the first real default printer. A virtual one,
        // such as printing to a file, does not count.
        return *static_cast<bool*>(flag) |= gtk_printer_is_default(printer) && !gtk_printer_is_virtual(printer);
    };
    gtk_enumerate_printers(look, &found, nullptr, /*wait*/ TRUE);
    return found;
}

void DrawPage(GtkPrintOperation*, GtkPrintContext* context, int /*number*/, cairo_surface_t* drawing) {
    cairo_t* paper = gtk_print_context_get_cairo_context(context);
    cairo_save(paper);
    // A factor of 72 / 96 = 0.75: a plot edge at 604 units lands at 453 points.
    cairo_scale(paper, kPointsPerInch / kUnitsPerInch, kPointsPerInch / kUnitsPerInch);
    cairo_set_source_surface(paper, drawing, 0, 0);
    cairo_paint(paper);
    cairo_restore(paper);
}

/// Whether anybody could answer the desktop's print dialog.
bool IsUserThere() {
    const ktCommandObject* commands = ktAppBase::getCommandObj();
    return ktDialogOwner() && !(commands && commands->IsClientWaiting());
}

int ToUnits(double millimetres) {
    // The clamp comes before the cast, since a double outside the range of int has no defined
    // conversion, and the stacked height grows with each plot.
    constexpr double kFarOffThePage = 1e6;
    return static_cast<int>(std::clamp(millimetres * kUnitsPerMillimetre, -kFarOffThePage, kFarOffThePage));
}

}  // namespace

/// Sends a page that is still open when the program ends without its main window having been closed.
class ktPrintModule : public wxModule {
public:
    bool OnInit() override { return true; }
    void OnExit() override {
        if (!page.drawing) return;
        error.reset();
        ktEjectPage();
        if (error) std::fprintf(stderr, "%s\n", error.chars(true));
    }

private:
    wxDECLARE_DYNAMIC_CLASS(ktPrintModule);
};
wxIMPLEMENT_DYNAMIC_CLASS(ktPrintModule, wxModule);

int PrintDlgFunc(wxWindow* parent, int* xSize, int* ySize, int* xOffset, int* yOffset, int* colourMode, bool* eject,
                 bool* verticalStack) {
    DDialog dialog(parent ? parent : wxTheApp->GetTopWindow(), "IDD_VZPRINT");
    dialog.DConnect(settings.xSize, "IDC_VZXSIZE");
    dialog.DConnect(settings.ySize, "IDC_VZYSIZE");
    dialog.DConnect(settings.xOffset, "IDC_VZXOFFSET");
    dialog.DConnect(settings.yOffset, "IDC_VZYOFFSET");
    dialog.DConnect(settings.eject, "IDC_VZEJECT");
    dialog.DConnect(settings.verticalStack, "IDC_VZVSTACK");
    dialog.DConnect(settings.colourMode, "IDC_COLOURMODE");
    if (const int result = dialog.DoExecute(); result != kDialogOk) return result;

    *xSize = settings.xSize;
    *ySize = settings.ySize;
    *xOffset = settings.xOffset;
    *yOffset = settings.yOffset;
    *colourMode = settings.colourMode;
    *eject = settings.eject;
    *verticalStack = settings.verticalStack;
    return kDialogOk;
}

void DoPrint(ktDrawCallback callback, void* data, int xSize, int ySize, int xOffset, int yOffset, int colourMode,
             bool eject, bool verticalStack) {
    // A pending error also skips the eject, so a page opened earlier stays open.
    if (error) return;
    if (xSize <= 0 || ySize <= 0) return error.set("A plot of %d x %d mm cannot be printed.", xSize, ySize);
    if (!page.drawing) {
        const cairo_rectangle_t extent{0, 0, kPageSide, kPageSide};
        page.drawing.reset(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, &extent));
    }

    const double left = xOffset;
    // With heights of 100, offsets of 20 and stacking, the first plot spans 20 to 120 mm and the
    // second 140 to 240.
    const double top = page.stackedHeight + yOffset;
    // Edges are converted, not sizes, so that plots which meet in millimetres also meet in units:
    // 20 and 160 mm give 75 and 604.
    const RectT<int> place{ToUnits(left), ToUnits(top), ToUnits(left + xSize), ToUnits(top + ySize)};
    ktDrawOnSurface(*page.drawing, {kPageSide, kPageSide}, callback, data, place, colourMode == kColourModeMonochrome);

    if (verticalStack) page.stackedHeight = top + ySize;
    if (eject) ktEjectPage();
}

void ktEjectPage() {
    // Taken out before anything can fail: a failed sheet is not sent again at the end of the
    // program, and a plot drawn meanwhile starts a new one.
    const OpenPage sheet = std::exchange(page, {});
    if (!sheet.drawing) return;
    const bool needsDialog = pdfPath.empty() && !HasDefaultPrinter();
    if (needsDialog && !IsUserThere()) return error.set("There is no default printer: the page was not printed.\n");

    const GObjectPtr<GtkPrintOperation> job(gtk_print_operation_new());
    gtk_print_operation_set_job_name(job.get(), "Plotrane Print");
    gtk_print_operation_set_n_pages(job.get(), 1);
    gtk_print_operation_set_unit(job.get(), GTK_UNIT_POINTS);
    // Puts the origin at the corner of the paper, not of its printable area, so offsets count from
    // the paper's edge.
    gtk_print_operation_set_use_full_page(job.get(), TRUE);
    gtk_print_operation_set_embed_page_setup(job.get(), TRUE);
    // The bare pointer holds because `sheet` outlives the run, which is not asynchronous here.
    g_signal_connect(job.get(), "draw-page", G_CALLBACK(DrawPage), sheet.drawing.get());

    GtkPrintOperationAction action = GTK_PRINT_OPERATION_ACTION_EXPORT;
    if (pdfPath.empty())
        action = needsDialog ? GTK_PRINT_OPERATION_ACTION_PRINT_DIALOG : GTK_PRINT_OPERATION_ACTION_PRINT;
    else
        gtk_print_operation_set_export_filename(job.get(), pdfPath.c_str());

    GError* fault = nullptr;
    GtkWindow* owner = ktDialogOwner() ? GTK_WINDOW(ktDialogOwner()->GetHandle()) : nullptr;
    if (gtk_print_operation_run(job.get(), action, owner, &fault) == GTK_PRINT_OPERATION_RESULT_ERROR)
        error.set("There was a problem setting up the printer%s%s", fault ? ": " : "", fault ? fault->message : "");
    g_clear_error(&fault);
}

// Keeps the path that was in force, so these objects may nest if they end in reverse order. An
// empty path means printing.
ktPrintToPdf::ktPrintToPdf(std::string path) : outerPath_(std::exchange(pdfPath, std::move(path))) {}

ktPrintToPdf::~ktPrintToPdf() {
    pdfPath = std::move(outerPath_);
}
