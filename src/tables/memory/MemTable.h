// A table in memory.
//
//     TMemTable list("WKListe", {{"WKOrdner", ftString, 255}, {"WKBez", ftString, 60}});
//     list.SetIndexFieldNames("WKBez");
//     list.Open();
//
// The records stay when the table is closed. EmptyTable and the destructor delete them.
#pragma once

#include "tables/dataset/Dataset.h"

struct TMemIndex {
    QString Name;
    QString Fields;          // separated by ";"
    QString DescFields = {}; // the fields that sort in descending order
    bool CaseInsensitive = false;
};

class TMemStore;

class TMemTable : public TDataSet {
public:
    // The locale defines the order of texts: 1031 is German. See kartei::CompareStringsLocale.
    explicit TMemTable(const QString& tableName, const std::vector<TFieldDef>& fields = {},
                       int localeID = 1031);

    QString TableName() const override { return tableName_; }

    // Replaces the fields, and deletes all records. The table must be closed.
    void ClearAndSetFieldDefs(const std::vector<TFieldDef>& fields);
    void AddIndex(const TMemIndex& index);

    void EmptyTable() override;

private:
    TMemStore& MemStore() const;

    QString tableName_;
};
