// Base of the work windows for courses. Manages the tables that they need besides WorkDB.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/work/BaseWork.h"

#include <list>

class TBahnWorkForm : public TBaseWorkForm {
protected:
    TBahnWorkForm(QWidget* owner, const char* name, const QString& title, int helpContext,
                  const QString& workTable);

    // Adds a table that is opened, refreshed and closed together with WorkDB.
    TKarteiTable& AddTable(const QString& tableName, const QString& indexName = {});
    void DisableInsertAndDelete();
    // Runs `change`. If this fails, shows the error and throws EAbort.
    void RunOrAbort(const std::function<void()>& change);
    void WarnIfChipsRead(QWidget* owner);

    // Makes cells red and read-only if the row's class lacks the leg. The Tag of a leg's column
    // must be the leg's number.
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
