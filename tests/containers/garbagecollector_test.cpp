/*
 * Checks which blocks a ktGarbageCollector frees at the end of its scope. The address sanitizer
 * tells whether memory is freed, so without it nothing is compiled.
 */
#include "common/containers/garbagecollector.h"

#include <gtest/gtest.h>
#include <sanitizer/asan_interface.h>

#ifdef __SANITIZE_ADDRESS__

namespace {

bool IsFreed(const void* address) {
    return __asan_address_is_poisoned(address);
}

TEST(GarbageCollector, FreesWhatIsStillRegistered) {
    int* handedOn = new int;
    int* twice = new int;
    std::vector<int*> arrays(300);
    {
        ktGarbageCollector collector;
        for (int*& array : arrays) collector.RegisterArray(array = new int[2]);
        for (int* pointer : {handedOn, twice, twice}) collector.RegisterPointer(pointer);
        // One of the two entries of twice goes, and UnregisterArray leaves pointer entries alone,
        // so it is still freed, and only once.
        collector.UnregisterPointer(handedOn);
        collector.UnregisterPointer(twice);
        collector.UnregisterArray(twice);
    }
    EXPECT_TRUE(std::ranges::all_of(arrays, IsFreed));
    EXPECT_TRUE(IsFreed(twice));
    // Stops the test here if the block is already freed, as the delete below would free it again.
    ASSERT_FALSE(IsFreed(handedOn));
    delete handedOn;
}

TEST(GarbageCollector, FreesNothingWhenDisarmed) {
    const auto kept = std::make_unique<int>();
    {
        ktGarbageCollector collector;
        collector.RegisterPointer(kept.get());
        collector.Disarm();
    }
    EXPECT_FALSE(IsFreed(kept.get()));
}

}  // namespace

#endif
