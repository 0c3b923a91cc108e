/*
 * Formats a trace message once and sends it to both the log file and the message window. The file
 * is opened at the first traced message and then stays open.
 */
#include "wx/wglib/roots/scanlog.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdarg>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/files/sfhandler.h"
#include "wx/wglib/engines/wgsolversettings.h"

namespace {

FilePtr CreateLogFile() {
    if (SFHandler::getCacheDir().Str().empty()) return nullptr;
    const KTString path = sJoinPath(SFHandler::getCacheDir(), "sdmfinder.txt");
    unlink(path.Chars());
    // O_EXCL makes the open fail if anything still stands at the path after the unlink, instead of
    // writing into it.
    const int descriptor = open(path.Chars(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    return FilePtr(descriptor < 0 ? nullptr : fdopen(descriptor, "w"));
}

}  // namespace

void ScanLog(const char* format, ...) {
    if (!WgSolverSettings.TracesEvaluations()) return;
    va_list arguments;
    va_start(arguments, format);
    const KTString text = ktFormatV(format, arguments);
    va_end(arguments);

    static FilePtr file;
    // While no file could be opened, each message tries again.
    if (!file) file = CreateLogFile();
    if (file) {
        std::fputs(text.Chars(), file.get());
        std::fflush(file.get());
    }
    lprintf("%s", text.Chars());
}

void ScanMark(const char* mark) {
    if (WgSolverSettings.solverVerbosity > 2 && !WgSolverSettings.TracesEvaluations()) lprintf("%s", mark);
}
