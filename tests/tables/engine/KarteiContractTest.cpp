// Engine tables must fulfil the contract of all datasets.
#include "EngineComponents.h"
#include "support/tables/DatasetContract.h"
#include "tables/engine/KarteiTable.h"

namespace {

// The first table starts an engine. The last one stops it, which deletes all tables in memory.
struct TSharedEngine {
    // The engine is declared last and so destroyed first, while the server that its session uses
    // still exists. For the same reason the constructor body calls ServerFor: only there is the
    // engine complete.
    struct TRunning {
        TRunning() { Server = ServerFor(Engine.DefaultSession()); }
        std::unique_ptr<kartei::TTestServer> Server;
        TKarteiEngine Engine;
    };
    // The weak pointer finds the running engine without keeping it alive. If no table holds it any
    // more, lock() returns nullptr and a new engine starts.
    static std::shared_ptr<TRunning> Get() {
        static std::weak_ptr<TRunning> shared;
        std::shared_ptr<TRunning> running = shared.lock();
        if (!running) shared = running = std::make_shared<TRunning>();
        return running;
    }
    std::shared_ptr<TRunning> Running = Get();
};

// The order of the bases matters: the engine is there before the table is constructed and is
// released only after the table is destroyed.
class TOwnTable : private TSharedEngine, public TKarteiTable {
public:
    using TKarteiTable::TKarteiTable;
};

std::unique_ptr<TKarteiTable> NewTable(const std::vector<TFieldDef>& fields,
                                       const std::vector<TMemIndex>& indexes) {
    // Tables that live at the same time share the database \"Memory\", so each gets a new name:
    // Tab1, Tab2 and so on.
    static int number = 0;
    auto table = std::make_unique<TOwnTable>("Memory", "Tab" + QString::number(++number));
    for (const TFieldDef& field : fields) table->FieldDefs().Add(TKarteiFieldDef(field));
    for (const TMemIndex& index : indexes) {
        table->IndexDefs().Add(index.Name, index.Fields,
                               index.CaseInsensitive ? ixCaseInsensitive : TIndexOptions(),
                               index.DescFields);
    }
    return table;
}

std::unique_ptr<TDataSet> MakeEngineTable(const std::vector<TFieldDef>& fields,
                                          const std::vector<TMemIndex>& indexes) {
    auto table = NewTable(fields, indexes);
    table->CreateTable({.LocaleID = 1031});
    return table;
}

// With indexes, searches and filters must have the same results.
std::unique_ptr<TDataSet> MakeIndexedTable(const std::vector<TFieldDef>& fields,
                                           const std::vector<TMemIndex>& indexes) {
    auto table = NewTable(fields, indexes);
    // A field \"Name\" gets the indexes CaseName and NoCaseName, in addition to those that the
    // test asks for. BLOB fields get none.
    for (const TFieldDef& field : fields) {
        if (IsBlobField(field.DataType)) continue;
        table->IndexDefs().Add("Case" + field.Name, field.Name);
        table->IndexDefs().Add("NoCase" + field.Name, field.Name, ixCaseInsensitive);
    }
    table->CreateTable({.LocaleID = 1031});
    return table;
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Engine, DatasetContract,
                         testing::Values(MakeEngineTable, MakeIndexedTable));
