// Tests that all types of datasets must pass. Each type runs them:
//
//     INSTANTIATE_TEST_SUITE_P(Memory, DatasetContract, testing::Values(MakeMemTable));
#pragma once

#include "tables/memory/MemTable.h"

#include <gtest/gtest.h>

// Creates an empty, closed table that exists as long as the dataset.
using TTableMaker = std::unique_ptr<TDataSet> (*)(const std::vector<TFieldDef>& fields,
                                                  const std::vector<TMemIndex>& indexes);

class DatasetContract : public testing::TestWithParam<TTableMaker> {
protected:
    // Creates and opens a table with these records. The first is the current one.
    static std::unique_ptr<TDataSet> Make(const std::vector<TFieldDef>& fields,
                                          const std::vector<QVariantList>& records,
                                          const std::vector<TMemIndex>& indexes = {});
    // Creates records with IdNr, Name (required) and Vorname: 1 Meier, 2 Müller, 3 Zimmermann.
    static std::unique_ptr<TDataSet> MakeRunners();
};

void AddRecord(TDataSet& table, const QVariantList& values);

// Returns the field's values in the table's order. Null is "-".
std::string Column(TDataSet& table, const QString& field);
