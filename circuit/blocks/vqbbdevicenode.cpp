/*
 * Gives the node a new master circuit, 8 by 4 in size, and publishes a calculator unless the root
 * project is a library held in the database.
 */
#include "circuit/blocks/vqbbdevicenode.h"

#include "circuit/blocks/vqbbdevice.h"
#include "circuit/blocks/vqbblibproject.h"

KT_IMPLEMENT_CLASS(VqBBDeviceNode, VqDeviceNode)

namespace {

constexpr double kFirstSizeZ = 8, kFirstSizeX = 4;

}  // namespace

VqBBDeviceNode::VqBBDeviceNode() : VqDeviceNode(std::make_unique<VqBBDevice>(), kFirstSizeZ, kFirstSizeX) {}

bool VqBBDeviceNode::PublishesCalculator() const {
    const auto* library = dynamic_cast<const VqBBLibProject*>(getRootProject());
    return !library || !library->IsInDatabase();
}
