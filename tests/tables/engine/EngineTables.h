// Creates tables in a temporary folder with little code:
//
//     TKarteiTable& teiln = Create("Teiln", {{"IdNr", ftInteger}, {"Name", ftString, 20}},
//                                  {{"Name", "Name"}});
//     Add(teiln, {{1, "Meier"}, {2, "Müller"}});
#pragma once

#include "EngineComponents.h"
#include "support/tables/DatasetContract.h"
#include "tables/engine/KarteiTable.h"

#include <deque>

class EngineTables : public EngineComponents {
protected:
    struct TIndex {
        QString Name;
        QString Fields;
        TIndexOptions Options = {};
        QString DescFields = {};
    };
    // Returns a new dataset for the table `name`. The table needn't exist yet.
    TKarteiTable& Table(const QString& name) { return tables_.emplace_back(Path(), name); }
    // The new table is closed.
    TKarteiTable& Create(const QString& name, const std::vector<TFieldDef>& fields,
                         const std::vector<TIndex>& indexes = {}) {
        TKarteiTable& table = Table(name);
        for (const TFieldDef& field : fields) table.FieldDefs().Add(TKarteiFieldDef(field));
        for (const TIndex& index : indexes) {
            table.IndexDefs().Add(index.Name, index.Fields, index.Options, index.DescFields);
        }
        table.CreateTable({.LocaleID = 1031});
        return table;
    }
    // Creates an open table with IdNr (primary index) and Name (indexed): 1 Meier, 2 Müller, 3
    // Zimmermann.
    TKarteiTable& CreateRunners() {
        TKarteiTable& table =
            Create("Teiln", {{"IdNr", ftInteger}, {"Name", ftString, 20}},
                   {{"", "IdNr", ixPrimary | ixUnique}, {"Name", "Name", ixCaseInsensitive}});
        table.Open();
        Add(table, {{1, "Meier"}, {2, "Müller"}, {3, "Zimmermann"}});
        return table;
    }
    static void Add(TKarteiTable& table, const std::vector<QVariantList>& records) {
        for (const QVariantList& values : records) AddRecord(table, values);
        table.First();
    }
    // Returns all shown records as "1,Meier|2,-", with "-" for Null.
    static std::string Rows(TDataSet& dataSet) {
        QStringList rows;
        for (dataSet.First(); !dataSet.Eof(); dataSet.Next()) {
            QStringList values;
            for (int i = 0; i < dataSet.FieldCount(); ++i) {
                values.append(dataSet.Fields(i).IsNull() ? "-" : dataSet.Fields(i).AsString());
            }
            rows.append(values.join(','));
        }
        return rows.join('|').toStdString();
    }
    // Returns the code of the engine error that the call throws, or 0.
    template <class TCall>
    static int CodeOf(TCall call) {
        return kartei::EngineErrorOf(call);
    }

private:
    std::deque<TKarteiTable> tables_;
};
