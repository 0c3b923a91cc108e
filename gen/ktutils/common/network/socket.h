#pragma once

#include <chrono>
#include <optional>
#include <utility>

/// What a program does to stay alive while it waits for its peer.
struct SocketWaitCallback {
    void (*routine)(void*) = nullptr;
    int intervalMs = 250;
    void* userData = nullptr;
};

/// Owns one TCP socket, which never blocks and is not inherited by the programs we start.
class Socket {
public:
    /// How long to wait; without a value, for ever.
    using Timeout = std::optional<std::chrono::milliseconds>;
    enum class Ready { ToRead, ToWrite };

    Socket() = default;
    Socket(Socket&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
    Socket& operator=(Socket other) noexcept {
        std::swap(descriptor_, other.descriptor_);
        return *this;
    }
    ~Socket();

    /// Both give a socket that is not open on failure, with the reason in errno.
    static Socket Create();
    Socket Accept() const;

    bool IsOpen() const { return descriptor_ >= 0; }
    int Descriptor() const { return descriptor_; }

    /// False when the time ran out. A connection that ended or broke is ready.
    bool WaitUntil(Ready ready, Timeout timeout, const SocketWaitCallback& whileWaiting = {}) const;

private:
    explicit Socket(int descriptor);

    int descriptor_ = -1;
};
