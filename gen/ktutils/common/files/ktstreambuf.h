#pragma once

#include <iosfwd>
#include <streambuf>
#include <string>

/// Takes over an output stream and hands what is written to a print function at each flush.
class ktStreambuf : public std::streambuf {
public:
    explicit ktStreambuf(std::ostream* stream) : stream_(stream) {}
    ~ktStreambuf() override { Close(); }
    ktStreambuf(const ktStreambuf&) = delete;
    ktStreambuf& operator=(const ktStreambuf&) = delete;

    /// Swallows the text.
    void Open();
    void Open(void (*print)(const char* format, ...));
    void Open(int (*print)(const char* format, ...));
    /// Gives the stream its own buffer back.
    void Close();

protected:
    int_type overflow(int_type c) override;
    std::streamsize xsputn(const char* text, std::streamsize count) override;
    int sync() override;

    /// The text collected since the last flush: its start (null when there is none), its end and the end of its room.
    const char* pbase() const { return buffer_.empty() ? nullptr : buffer_.data(); }
    const char* pptr() const { return pbase() + buffer_.size(); }
    const char* epptr() const { return buffer_.empty() ? nullptr : pbase() + buffer_.capacity(); }

private:
    std::ostream* stream_;
    std::streambuf* savedBuf_ = nullptr;
    bool isOpen_ = false;
    std::string buffer_;
    void (*printFn_)(const char*, ...) = nullptr;
    int (*printFnInt_)(const char*, ...) = nullptr;
};

/// The redirectors of the standard streams; closed until the application opens them.
extern ktStreambuf ktClogRedirector;
extern ktStreambuf ktCoutRedirector;
extern ktStreambuf ktCerrRedirector;
