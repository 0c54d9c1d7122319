// A table in memory.
//
//     TMemTable list("WKListe", {{"WKOrdner", ftString, 255}, {"WKBez", ftString, 60}});
//     list.SetIndexFieldNames("WKBez");
//     list.Open();
//
// The records stay when it is closed; EmptyTable deletes them, and so does its end.
#pragma once

#include "tables/dataset/Dataset.h"

struct TMemIndex {
    QString Name;
    QString Fields;          // separated by ";"
    QString DescFields = {}; // those of them that sort downwards
    bool CaseInsensitive = false;
};

class TMemStore;

class TMemTable : public TDataSet {
public:
    // Texts sort by the locale: 1031 is German. See kartei::CompareStringsLocale.
    explicit TMemTable(const QString& tableName, const std::vector<TFieldDef>& fields = {},
                       int localeID = 1031);

    QString TableName() const override { return tableName_; }

    // Closed only; the records go.
    void SetFieldDefs(const std::vector<TFieldDef>& fields);
    void AddIndex(const TMemIndex& index);

    void EmptyTable() override;

private:
    TMemStore& MemStore() const;

    QString tableName_;
};
