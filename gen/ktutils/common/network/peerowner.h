#pragma once

#include <netinet/in.h>
#include <sys/types.h>

#include <optional>

/// The user whose process holds the other end of a connection within this machine. Nothing when that end is closed
/// already, since the system then forgets whose it was.
std::optional<uid_t> ktFindPeerOwner(const sockaddr_in& local, const sockaddr_in& peer);
