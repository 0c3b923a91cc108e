#include "common/files/ktstreambuf.h"

#include <ostream>
#include <utility>

void ktStreambuf::Open() {
    Close();
    savedBuf_ = stream_->rdbuf(this);
    isOpen_ = true;
}

void ktStreambuf::Open(void (*print)(const char*, ...)) {
    Open();
    printFn_ = print;
}

void ktStreambuf::Open(int (*print)(const char*, ...)) {
    Open();
    printFnInt_ = print;
}

void ktStreambuf::Close() {
    if (!isOpen_) return;
    printFn_ = nullptr;
    printFnInt_ = nullptr;
    stream_->rdbuf(savedBuf_);
    isOpen_ = false;
}

ktStreambuf::int_type ktStreambuf::overflow(int_type c) {
    if (c == traits_type::eof()) return 0;
    buffer_ += traits_type::to_char_type(c);
    return c;
}

std::streamsize ktStreambuf::xsputn(const char* text, std::streamsize count) {
    buffer_.append(text, count);
    return count;
}

int ktStreambuf::sync() {
    // Taken out first, since the print function may write to the stream.
    const std::string text = std::exchange(buffer_, {});
    // The standard streams are flushed often without any text, which on std::cerr must not become an error.
    if (text.empty()) return 0;
    if (printFn_)
        printFn_("%s", text.c_str());
    else if (printFnInt_)
        printFnInt_("%s", text.c_str());
    return 0;
}
