// What every dataset does, whatever store is behind it. Each kind of table runs these tests:
//
//     INSTANTIATE_TEST_SUITE_P(Memory, DatasetContract, testing::Values(MakeMemTable));
#pragma once

#include "tables/memory/MemTable.h"

#include <gtest/gtest.h>

// Makes an empty, closed table; it is there until the dataset goes.
using TTableMaker = std::unique_ptr<TDataSet> (*)(const std::vector<TFieldDef>& fields,
                                                  const std::vector<TMemIndex>& indexes);

class DatasetContract : public testing::TestWithParam<TTableMaker> {
protected:
    // Open, with these records, on the first of them.
    static std::unique_ptr<TDataSet> Make(const std::vector<TFieldDef>& fields,
                                          const std::vector<QVariantList>& records,
                                          const std::vector<TMemIndex>& indexes = {});
    // IdNr, Name (required), Vorname: 1 Meier, 2 Müller, 3 Zimmermann.
    static std::unique_ptr<TDataSet> MakeRunners();
};

void AddRecord(TDataSet& table, const QVariantList& values);

// The field's values in the order of the table, Null as "-".
std::string Column(TDataSet& table, const QString& field);
