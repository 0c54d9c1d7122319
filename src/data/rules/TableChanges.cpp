#include "data/rules/TableChanges.h"

#include "data/rules/AfterCommit.h"
#include "engine/support/errors/ErrorCodes.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/tabledb/DBTables.h"

#include <QScopeGuard>

// --- Records ---

TTableCursor::TTableCursor(const TKarteiTable& source) {
    AssignTableLink(source, *this);
    SetIndexName({});
    Open();
}

void TTableCursor::AppendCopy() {
    const auto done = qScopeGuard([this] { CopyOnAppend = false; });
    CopyOnAppend = true;
    Append();
}

void TTableCursor::StoreValues(const std::vector<TField*>& fields, const QVariantList& values) {
    Edit();
    for (std::size_t i = 0; i < fields.size(); ++i) {
        fields[i]->SetValue(values[static_cast<qsizetype>(i)]);
    }
    Post();
}

QVariantList ValuesOf(const std::vector<TField*>& fields) {
    QVariantList values;
    for (const TField* field : fields) values.append(field->Value());
    return values;
}

void PostWithNewIdNr(TKarteiTable& table) {
    for (int attempt = 1;; ++attempt) {
        table.Fields(0).SetValue(GetNewIdNr(table));
        try {
            table.Post();
            return;
        } catch (const EKarteiEngineError& error) {
            if (error.ErrorCode != kartei::KARTEI_KEYVIOL || attempt == 10) throw;
        }
    }
}

// --- Transactions ---

TTableTransaction::TTableTransaction(const std::vector<TTableCursor*>& tables)
    : tables_(tables.begin(), tables.end()) {
    Start();
}

TTableTransaction::TTableTransaction(TKarteiTable& table, const std::vector<TTableCursor*>& others)
    : tables_{&table} {
    tables_.insert(tables_.end(), others.begin(), others.end());
    Start();
}

void TTableTransaction::Start() {
    TKarteiDatabase* const database = tables_.front()->Database();
    if (database->InTransaction()) return;
    QStringList names;
    for (const TKarteiTable* table : tables_) names.append(table->TableName());
    database->StartTransaction(names);
    database_ = database;
    BeginDeferringWork(*database_);
}

TTableTransaction::~TTableTransaction() {
    if (!database_) return;
    EndDeferringWork(*database_);
    try {
        for (TKarteiTable* table : tables_) table->Cancel();
        database_->Rollback();
    } catch (...) {
        TDataSet::HandleException();
    }
}

void TTableTransaction::Commit() {
    if (!database_) return;
    database_->Commit();
    for (const auto& work : EndDeferringWork(*std::exchange(database_, nullptr))) work();
}

void TryChanges(TDataSet& table, const std::function<void()>& changes) noexcept {
    try {
        changes();
    } catch (...) {
        try {
            table.Cancel();
        } catch (...) {
            // The next access to the table reports the error.
        }
    }
}
