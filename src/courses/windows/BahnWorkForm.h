// What the work windows of courses share: their further tables, and the warning that read cards
// were checked against what is being changed.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/work/BaseWork.h"

#include <list>

class TBahnWorkForm : public TBaseWorkForm {
protected:
    TBahnWorkForm(QWidget* owner, const char* name, const QString& title, int helpContext,
                  const QString& workTable);

    // For the initial values of members: it is linked, opened, refreshed and closed with WorkDB.
    TKarteiTable& AddTable(const QString& tableName, const QString& indexName = {});
    void DisableInsertAndDelete(); // none are made or deleted here
    // Runs changes with tables of their own. What fails is told and aborts.
    void ChangeTables(const std::function<void()>& change);
    void WarnIfChipsRead(QWidget* owner); // once a card was read

    // Of columns whose Tag is a leg: those that a row's class hasn't are red and can't be entered.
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
