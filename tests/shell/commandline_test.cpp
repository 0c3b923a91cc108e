#include "app/commandline.h"

#include <gmock/gmock.h>

namespace {

TEST(CommandLine, TakesAPortAndNothingElse) {
    constexpr int kRefused = -1;
    const std::pair<std::vector<std::string>, int> cases[] = {
        {{}, 0},
        {{"-pt", "0"}, 0},
        {{"-pt", "65535"}, 65535},
        {{"-pt", "65536"}, kRefused},
        {{"-pt", "-1"}, kRefused},
        {{"-pt", "51x"}, kRefused},
        {{"-pt", ""}, kRefused},
        {{"-pt"}, kRefused},
        {{"-p", "5101"}, kRefused},
        {{"-pt", "5101", "more"}, kRefused},
    };
    for (const auto& [arguments, port] : cases)
        EXPECT_EQ(CommandLine::Parse(arguments).value_or(CommandLine{kRefused}).port, port)
            << testing::PrintToString(arguments);
}

}  // namespace
