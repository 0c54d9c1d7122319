// The common base of the work windows for courses. It manages their additional tables, and warns if
// cards were already checked against the data that the user changes.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/work/BaseWork.h"

#include <list>

class TBahnWorkForm : public TBaseWorkForm {
protected:
    TBahnWorkForm(QWidget* owner, const char* name, const QString& title, int helpContext,
                  const QString& workTable);

    // Use it to initialise members. The table is linked, opened, refreshed and closed together with
    // WorkDB.
    TKarteiTable& AddTable(const QString& tableName, const QString& indexName = {});
    void DisableInsertAndDelete(); // for windows that only edit existing records
    // Runs a change that uses its own tables. Shows a failure to the user, then aborts.
    void ChangeTables(const std::function<void()>& change);
    void WarnIfChipsRead(QWidget* owner); // does nothing if no card was read

    // Marks the cells of leg columns red and read-only if the row's class has fewer legs. The Tag
    // of a leg column is its leg.
    void MarkMissingLegs(const std::function<int(TGridRecord row)>& anzL);

    void InitForm() override;
    void LinkTables() override;
    void OpenTables() override;
    void CloseTables() override;
    void RefreshData() override;

private:
    struct TFurtherTable {
        TFurtherTable(const QString& tableName, const QString& indexName)
            : Table({}, tableName), IndexName(indexName) {}
        TKarteiTable Table;
        QString IndexName;
    };
    const int helpContext_;
    std::list<TFurtherTable> tables_;
    TKarteiTable& ChipDB = AddTable(Chip::Table);
};
