#pragma once

/// While one lives, changes of a document only show where a gesture leads, and will be taken back. Views follow them;
/// the project does not count as modified, and the results of the last run stay.
class ktPreviewChange {
public:
    ktPreviewChange() { ++count_; }
    ~ktPreviewChange() { --count_; }
    ktPreviewChange(const ktPreviewChange&) = delete;
    ktPreviewChange& operator=(const ktPreviewChange&) = delete;

    static bool IsGoingOn() { return count_ > 0; }

private:
    static constinit inline int count_ = 0;
};
