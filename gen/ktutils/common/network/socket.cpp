#include "common/network/socket.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <iostream>

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

Socket::Socket(int descriptor) : descriptor_(descriptor) {
    // Requests and replies are short and each waits for the other: send them at once.
    const int on = 1;
    if (IsOpen()) setsockopt(descriptor_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
}

Socket::~Socket() {
    if (IsOpen() && close(descriptor_) != 0) std::cerr << "Close failed with error" << errno << std::endl;
}

Socket Socket::Create() {
    return Socket(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

Socket Socket::Accept() const {
    return Socket(accept4(descriptor_, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
}

bool Socket::WaitUntil(Ready ready, Timeout timeout, const SocketWaitCallback& whileWaiting) const {
    const Clock::time_point deadline = timeout ? Clock::now() + *timeout : Clock::time_point::max();
    const milliseconds interval(std::max(whileWaiting.intervalMs, 1));
    while (IsOpen()) {
        const auto left = std::chrono::ceil<milliseconds>(deadline - Clock::now());
        pollfd request{descriptor_, short(ready == Ready::ToRead ? POLLIN : POLLOUT), 0};
        const int result = poll(&request, 1, int(std::clamp(left, milliseconds(0), interval).count()));
        if (result > 0) return true;
        if (result < 0 && errno != EINTR) {
            std::cerr << "socket error: is_readready failed" << std::endl;
            return false;
        }
        if (Clock::now() >= deadline) return false;
        if (whileWaiting.routine) whileWaiting.routine(whileWaiting.userData);
    }
    return false;
}
