#pragma once

// The road from a command, a tool or a dialog to a document. The user has begun the action, so these show its failure
// and clear it. A statement may delete or replace the document, its views and its windows: look them up again.

class KTString;
class ktCommandManager;

/// True when the statement ran without an error, or was put into an open batch. Without a manager nothing runs.
bool ktRunStatement(ktCommandManager* commands, const KTString& statement, bool record = true);
inline bool ktRunStatement(ktCommandManager& commands, const KTString& statement, bool record = true) {
    return ktRunStatement(&commands, statement, record);
}

/// The statements that are run while it lives are held back, and run at its end as one step of the history.
class ktStatementBatch {
public:
    /// The manager may be null.
    explicit ktStatementBatch(ktCommandManager* commands);
    ~ktStatementBatch();
    ktStatementBatch(const ktStatementBatch&) = delete;
    ktStatementBatch& operator=(const ktStatementBatch&) = delete;

private:
    ktCommandManager* commands_;
};
