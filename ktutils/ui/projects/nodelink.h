#pragma once

#include <memory>

class ktProjectNode;

/// Knows a node of a project whatever its name is. When the node was cut, or copied and deleted, the one that is pasted
/// in its place takes over.
class ktNodeLink {
public:
    ktNodeLink() = default;
    /// Null makes a link that was never set.
    explicit ktNodeLink(ktProjectNode* node);

    /// Null while the node does not exist.
    ktProjectNode* get() const { return place_ ? *place_ : nullptr; }
    bool WasSet() const { return place_ != nullptr; }

private:
    friend class ktProjectNode;

    std::shared_ptr<ktProjectNode*> place_;
};
