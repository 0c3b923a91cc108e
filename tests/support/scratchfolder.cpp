/*
 * Gives each object a folder of its own under the system's temporary directory, and passes file
 * contents through unchanged in binary mode.
 */
#include "support/scratchfolder.h"

#include <cstdlib>
#include <fstream>
#include <sstream>
#include <system_error>

namespace fs = std::filesystem;

ScratchFolder::ScratchFolder() {
    std::string pattern = fs::temp_directory_path() / "trelion-test-XXXXXX";
    // mkdtemp replaces the X's in place, so the pattern then holds the real name.
    if (!mkdtemp(pattern.data())) throw std::system_error(errno, std::generic_category(), pattern);
    path_ = fs::canonical(pattern);
}

ScratchFolder::~ScratchFolder() {
    // Taking an error code keeps a failed removal from throwing in the destructor.
    std::error_code ignored;
    fs::remove_all(path_, ignored);
}

std::string ScratchFolder::Write(std::string_view name, std::string_view bytes) const {
    const fs::path file = path_ / name;
    fs::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << bytes;
    return file;
}

// A file that cannot be opened reads as empty.
std::string ScratchFolder::Read(std::string_view name) const {
    std::ostringstream bytes;
    bytes << std::ifstream(path_ / name, std::ios::binary).rdbuf();
    return bytes.str();
}
