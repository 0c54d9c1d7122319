// Runs the table engine with a temporary folder, and creates tables as a competition has them.
//
//     class EntryWindow : public TableTest { … };
//     TKarteiTable& teiln = Create("Teiln", {{"IdNr", ftInteger}, {"Name", ftString, 20}},
//                                  {{"", "IdNr", ixPrimary | ixUnique}});
//     Add(teiln, {{1, "Meier"}, {2, "Müller"}});
#pragma once

#include "framework/tabledb/DBEngine.h"
#include "support/engine/TempFolder.h"
#include "support/framework/Print.h"
#include "tables/engine/KarteiTable.h"

#include <gtest/gtest.h>

#include <deque>

class TableTest : public testing::Test {
protected:
    struct TIndex {
        QString Name; // empty for the primary index
        QString Fields;
        TIndexOptions Options = {};
    };

    TableTest() {
        InitDBEngine();
        GetDefaultSession().SetLockWaitTime(1); // no test releases a lock during the wait
        GetDefaultSession().SetForceBufferFlush(false);
    }

    QString Path() const { return QString::fromStdString(Folder / ""); }
    // Adds a dataset for a table that exists or will be created.
    TKarteiTable& Table(const QString& name) { return tables_.emplace_back(Path(), name); }
    // Creates the table and opens it.
    TKarteiTable& Create(const QString& name, const std::vector<TFieldDef>& fields,
                         const std::vector<TIndex>& indexes = {}) {
        TKarteiTable& table = Table(name);
        for (const TFieldDef& field : fields) table.FieldDefs().Add(TKarteiFieldDef(field));
        for (const TIndex& index : indexes) {
            table.IndexDefs().Add(index.Name, index.Fields, index.Options);
        }
        table.CreateTable({.LocaleID = 1031});
        table.Open();
        return table;
    }
    static void Add(TDataSet& table, const std::vector<QVariantList>& records) {
        for (const QVariantList& values : records) {
            table.Append();
            for (int i = 0; i < values.size(); ++i) table.Fields(i).SetValue(values[i]);
            table.Post();
        }
        table.First();
    }

    // Returns all records in stored order: "1 Meier, 2 Müller".
    QString Stored(const QString& name) {
        TKarteiTable table(Path(), name);
        QStringList records;
        for (table.Open(); !table.Eof(); table.Next()) {
            QStringList values;
            for (int i = 0; i < table.FieldCount(); ++i) values += table.Fields(i).AsString();
            records += values.join(' ').trimmed();
        }
        return records.join(", ");
    }

    TTempFolder Folder;
    TKarteiEngine Engine;

private:
    std::deque<TKarteiTable> tables_;
};
