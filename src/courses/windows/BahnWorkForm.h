// Base of the work windows for courses. Manages their additional tables.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/work/BaseWork.h"

#include <list>

class TBahnWorkForm : public TBaseWorkForm {
protected:
    TBahnWorkForm(QWidget* owner, const char* name, const QString& title, int helpContext,
                  const QString& workTable);

    // Use it to initialise members. The table is linked, opened, refreshed and closed with WorkDB.
    TKarteiTable& AddTable(const QString& tableName, const QString& indexName = {});
    void DisableInsertAndDelete();
    // If `change` fails, shows the error to the user and aborts.
    void RunOrAbort(const std::function<void()>& change);
    void WarnIfChipsRead(QWidget* owner);

    // Marks cells red and read-only if the row's class doesn't have the leg. The Tag of each leg
    // column must be the number of its leg.
    void BlockCellsWithoutLeg(const std::function<int(TGridRecord row)>& anzL);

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
