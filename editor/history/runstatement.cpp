#include "editor/history/runstatement.h"

#include "common/errors/kterror.h"
#include "editor/history/ktcommandmanager.h"

bool ktRunStatement(ktCommandManager* commands, const KTString& statement, bool record) {
    if (!commands) return false;
    commands->Execute(statement, record);
    return error.display() == kErrorNone;
}

ktStatementBatch::ktStatementBatch(ktCommandManager* commands) : commands_(commands) {
    if (commands_) commands_->BeginBatch();
}

ktStatementBatch::~ktStatementBatch() {
    if (!commands_) return;
    commands_->EndBatch();
    error.display();
}
