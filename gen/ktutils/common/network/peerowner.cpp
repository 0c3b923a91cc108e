#include "common/network/peerowner.h"

#include <cstdio>
#include <fstream>
#include <string>
#include <utility>

#include "common/text/ktstring.h"

namespace {

/// As the system's tables write it: the address in hexadecimal digits as it lies in memory, ":" and the port.
std::string Written(const sockaddr_in& end) {
    return ktFormat("%08X:%04X", end.sin_addr.s_addr, ntohs(end.sin_port)).Str();
}

/// What comes before such an address when the socket is one of version 6.
constexpr char kMappedAddress[] = "0000000000000000FFFF0000";

}  // namespace

std::optional<uid_t> ktFindPeerOwner(const sockaddr_in& local, const sockaddr_in& peer) {
    for (const auto& [table, prefix] : {std::pair("/proc/net/tcp", ""), std::pair("/proc/net/tcp6", kMappedAddress)}) {
        const std::string ends = prefix + Written(peer) + ' ' + prefix + Written(local) + ' ';
        std::ifstream lines(table);
        for (std::string line; std::getline(lines, line);) {
            const std::size_t found = line.find(ends);
            if (found == line.npos) continue;
            unsigned user = 0;
            unsigned long inode = 0;
            const int count =
                std::sscanf(line.c_str() + found + ends.size(), "%*s %*s %*s %*s %u %*s %lu", &user, &inode);
            if (count == 2 && inode != 0) return user;
        }
    }
    return std::nullopt;
}
