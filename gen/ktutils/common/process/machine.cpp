#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/sysinfo.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <thread>
#include <unordered_map>

#include "common/process/ktprocess.h"

namespace {

constexpr double kUserAddressSpace = 0x1p47;
constexpr std::size_t kLargestReservation = std::size_t{3} << 30;

struct Reservation {
    void* address = nullptr;
    std::size_t bytes = 0;
};

constinit Reservation reservation;

std::unordered_map<void*, std::size_t>& LargeBlocks() {
    static std::unordered_map<void*, std::size_t> sizes;
    return sizes;
}

std::size_t PageSize() {
    return sysconf(_SC_PAGESIZE);
}

void* Map(std::size_t bytes, int access) {
    void* address = mmap(nullptr, bytes, access, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return address == MAP_FAILED ? nullptr : address;
}

std::size_t LargestFreeRange() {
    for (std::size_t bytes = kLargestReservation; bytes > 0; bytes -= PageSize()) {
        if (void* address = Map(bytes, PROT_NONE)) {
            munmap(address, bytes);
            return bytes;
        }
    }
    return 0;
}

/// Processors without a cycle counter count nanoseconds.
unsigned long long ReadCycleCounter() {
#if defined(__x86_64__)
    return __builtin_ia32_rdtsc();
#else
    return std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count();
#endif
}

struct MemorySizes {
    double mapped = 0, resident = 0;
};

MemorySizes GetMemorySizes() {
    MemorySizes pages;
    std::ifstream("/proc/self/statm") >> pages.mapped >> pages.resident;
    return {pages.mapped * PageSize(), pages.resident * PageSize()};
}

}  // namespace

int ktGetNumProcessors() {
    return static_cast<int>(sysconf(_SC_NPROCESSORS_ONLN));
}

int ktGetNumLogicalProcessors() {
    return ktGetNumProcessors();
}

double ktGetCPUSpeedMHz() {
    const unsigned long long before = ReadCycleCounter();
    std::this_thread::sleep_for(std::chrono::seconds(1));
    return static_cast<double>(ReadCycleCounter() - before) / 1e6;
}

double ktGetTotalMemoryAllocated() {
    return GetMemorySizes().resident;
}

double ktGetPhysicalMemoryInstalled() {
    struct sysinfo info;
    return sysinfo(&info) == 0 ? static_cast<double>(info.totalram) * info.mem_unit : 0;
}

double ktGetVirtualAddressSpaceLimit() {
    rlimit limit;
    const bool limited = getrlimit(RLIMIT_AS, &limit) == 0 && limit.rlim_cur != RLIM_INFINITY;
    return limited ? static_cast<double>(limit.rlim_cur) : kUserAddressSpace;
}

double ktGetFreeAddressSpace() {
    return std::max(0.0, ktGetVirtualAddressSpaceLimit() - GetMemorySizes().mapped);
}

std::size_t ktReserveLarge(std::size_t keep) {
    if (reservation.address) return reservation.bytes;
    const std::size_t available = LargestFreeRange();
    if (available <= keep) return 0;
    if (void* address = Map(available - keep, PROT_NONE)) reservation = {address, available - keep};
    return reservation.bytes;
}

void ktReleaseLarge() {
    if (reservation.address) munmap(reservation.address, reservation.bytes);
    reservation = {};
}

void* ktAllocLarge(std::size_t bytes) {
    void* block = Map(bytes, PROT_READ | PROT_WRITE);
    if (block) LargeBlocks()[block] = bytes;
    return block;
}

void ktFreeLarge(void* block) {
    if (const auto record = LargeBlocks().extract(block)) munmap(block, record.mapped());
}
