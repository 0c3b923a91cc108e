#include "wx/tdtw/models/csmodel.h"

#include <algorithm>

#include "common/commands/callchecks.h"
#include "common/commands/ktcommand.h"
#include "common/files/textblock.h"
#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(CSModelConnection, KTObject)
KT_IMPLEMENT_CLASS(CSModelA, KTObject)

namespace {

constexpr TBlockSig kSignature = {CSModelA::kBlockType, 1, 0};
constexpr ktRecordLine kSpreadLength("[um] spreadLength(unused)", Formatted(&CSModelA::spreadLength, "%.7g"));
constexpr ktRecordLine kLeakRate("relLeakRate(unused)", Formatted(&CSModelA::relLeakRate, "%.7g"));
constexpr ktRecordLine kConnection("unused, unused, R[ohm.um]", &CSModelConnection::unusedIndex,
                                   Formatted(&CSModelConnection::unusedValue, "%.7g"),
                                   Formatted(&CSModelConnection::r, "%.7g"));

bool CheckPosition(int position, int last) {
    if (position >= 1 && position <= last) return true;
    error.set("Index of CSModel connection out of bounds! %d is not from 1 to %d\n", position, last);
    return false;
}

}  // namespace

void CSModelConnection::OnPublish() {
    KTObject::OnPublish();
    PublishVar("r", r, "resistance per unit area from contact to active layer [ohm.um.um]");
}

bool CSModelConnection::EqualsTo(const KTObject& other) const {
    const auto* connection = dynamic_cast<const CSModelConnection*>(&other);
    return connection && r == connection->r && unusedIndex == connection->unusedIndex &&
           unusedValue == connection->unusedValue;
}

void CSModelA::OnPublish() {
    const auto insert = [this](KTCommandArgList& arguments) -> KTObject* {
        if (!ktCheckCount(arguments, 1)) return nullptr;
        const int position = arguments[1];
        if (error || !CheckPosition(position, connections.size() + 1)) return nullptr;
        connections.insert(position, CSModelConnection());
        AnnounceChange();
        return &connections[position];
    };
    const auto erase = [this](KTCommandArgList& arguments) {
        if (!ktCheckCount(arguments, 1)) return;
        const int position = arguments[1];
        if (!error && CheckPosition(position, connections.size())) connections.erase(position);
        AnnounceChange();
    };
    KTObject::OnPublish();
    for (CSModelConnection& connection : connections) connection.onChange = onChange;
    PublishList("alconnections", connections, "list of connections to active layers", kWritable, "insertconnection",
                "deleteconnection");
    PublishFunction("insertconnection", insert, "(posn): insert CSModel connection into specific position");
    PublishFunction("deleteconnection", erase, "(posn): delete CSModel connection");
}

void CSModelA::Clear() {
    relLeakRate = spreadLength = 0;
    connections.unalloc();
}

bool CSModelA::EqualsTo(const KTObject& other) const {
    const auto* model = dynamic_cast<const CSModelA*>(&other);
    return model && relLeakRate == model->relLeakRate && spreadLength == model->spreadLength &&
           std::ranges::equal(connections, model->connections, &CSModelConnection::EqualsTo);
}

bool CSModelA::ReadTB(TextBlock& block) {
    if (!block.CheckStartRead(kSignature)) return false;
    Clear();
    if (!kSpreadLength.Read(block, *this, "current flow") || !kLeakRate.Read(block, *this, "current flow"))
        return false;
    // The position in the list says which layer is meant, so no line can be passed over.
    while (!block.EOB()) {
        connections.append(CSModelConnection());
        if (!kConnection.Read(block, connections.last_cpt(), "connection")) return false;
    }
    return true;
}

bool CSModelA::WriteTB(TextBlock& block) const {
    block.StartWrite(kSignature, "");
    WriteLines(block, *this, kSpreadLength, kLeakRate);
    for (const CSModelConnection& connection : connections) kConnection.Write(block, connection);
    block.EndWrite();
    return !error;
}

bool CSModelA::Check() const {
    if (std::ranges::all_of(connections, [](const CSModelConnection& each) { return each.r > 0; })) return true;
    error.set("contact->active layer resistance was <=0\n");
    return false;
}
