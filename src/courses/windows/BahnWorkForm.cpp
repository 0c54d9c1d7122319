#include "courses/windows/BahnWorkForm.h"

#include "base/Abort.h"
#include "courses/rules/BahnChanges.h"
#include "data/competition/QVWKDaten.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"

static constexpr QColor NoLegGround{255, 221, 221};

TBahnWorkForm::TBahnWorkForm(QWidget* owner, const char* name, const QString& title,
                             int helpContext, const QString& workTable)
    : TBaseWorkForm(owner, name), helpContext_(helpContext) {
    setWindowTitle(title);
    WorkDB.SetTableName(workTable);
    miFormate->hide();
    miWorkGridColumns->hide();
}

void TBahnWorkForm::InitForm() {
    TBaseWorkForm::InitForm();
    HelpContext = helpContext_;
}

void TBahnWorkForm::DisableInsertAndDelete() {
    miInsert->hide();
    miDelete->hide();
    tvWorkGridDB->Options.Appending = false;
}

void TBahnWorkForm::BlockCellsWithoutLeg(const std::function<int(TGridRecord row)>& anzL) {
    tvWorkGridDB->OnCanFocusCell = [anzL](TGridRecord row, TZNGridColumn& column, bool& allow) {
        allow = column.Tag <= anzL(row);
    };
    tvWorkGridDB->OnDrawCell = [anzL](QPainter&, TGridCell& cell) {
        if (!cell.Column || cell.Record == TGridRecord::None) return;
        if (cell.Column->Tag > anzL(cell.Record)) cell.Background = NoLegGround;
    };
}

void TBahnWorkForm::WarnIfChipsRead(QWidget* owner) {
    ChipDB.Refresh();
    if (!ChipDB.IsEmpty()) ShowMeldung(owner, "Warnung", ChipsAlreadyReadText);
}

// --- Tables ---

TKarteiTable& TBahnWorkForm::AddTable(const QString& tableName, const QString& indexName) {
    return tables_.emplace_back(tableName, indexName).Table;
}

void TBahnWorkForm::LinkTables() {
    TBaseWorkForm::LinkTables();
    for (auto& [table, indexName] : tables_) {
        if (AktWK()) AktWK()->LinkDB(table);
        table.SetIndexName(indexName);
    }
}

void TBahnWorkForm::OpenTables() {
    for (TFurtherTable& each : tables_) OpenTable(each.Table);
    TBaseWorkForm::OpenTables();
}

void TBahnWorkForm::CloseTables() {
    TBaseWorkForm::CloseTables();
    for (TFurtherTable& each : tables_) CloseTable(each.Table);
}

void TBahnWorkForm::RefreshData() {
    if (!CheckGeaendert()) return;
    try {
        for (TFurtherTable& each : tables_) each.Table.Refresh();
    } catch (const EDatabaseError&) {
        // Ignores the error, since TBaseWorkForm::RefreshData() gets it too and shows it.
    }
    TBaseWorkForm::RefreshData();
}

void TBahnWorkForm::RunOrAbort(const std::function<void()>& change) {
    try {
        const TWaitCursor wait;
        change();
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(this, error, WorkDB.TableName());
        Abort();
    }
}
