// The selection of a report window: the rows whose records are in the report.
#include "data/competition/QVWKDaten.h"
#include "data/schema/FieldNames.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/IniFile.h"
#include "reports/window/BaseReport.h"
#include "reports/window/NewRows.h"
#include "tables/engine/KarteiTable.h"
#include "tables/memory/MemTable.h"

static constexpr int MaxSelections = 10; // longer selections aren't stored

QString TBaseReportForm::KeyOf(TGridRecord row) const {
    return tvReportAuswahl->Value(row, AuswahlKey).toString();
}

QSet<QString> TBaseReportForm::SelectedKeys() const {
    QSet<QString> keys;
    for (const TGridRecord row : tvReportAuswahl->SelectedRecords()) keys += KeyOf(row);
    return keys;
}

// --- Selecting ---

void TBaseReportForm::SelectRows(const std::function<bool(TGridRecord row)>& isWanted) {
    {
        const QScopedValueRollback selecting(isSelectingRows_, true);
        for (int i = 0; i < tvReportAuswahl->RowCount(); ++i) {
            const TGridRecord row = tvReportAuswahl->RecordAt(i);
            if (row != TGridRecord::None) tvReportAuswahl->SetSelected(row, isWanted(row));
        }
    }
    tvReportAuswahl->AllSelected =
        tvReportAuswahl->SelectedCount() >= tvReportAuswahl->RecordCount();
    ShowAuswahlCount();
}

void TBaseReportForm::SelectKeysOrAll(const QSet<QString>& keys) {
    SelectRows([&](TGridRecord row) { return keys.contains(KeyOf(row)); });
    if (tvReportAuswahl->SelectedCount() == 0) SelectRows([](TGridRecord) { return true; });
}

void TBaseReportForm::SelectAuswahlRows(const QString& list) {
    QSet<QString> keys;
    for (const QString& part : list.split(';', Qt::SkipEmptyParts)) {
        bool isNumber;
        const int number = part.toInt(&isNumber);
        keys += isNumber ? QString::number(number) : part;
    }
    SelectKeysOrAll(keys);
}

QString TBaseReportForm::GetSelections() {
    const int count = tvReportAuswahl->SelectedCount();
    if (count >= tvReportAuswahl->RecordCount() || count > MaxSelections) return {};
    QString list;
    for (const TGridRecord row : tvReportAuswahl->SelectedRecords()) list += KeyOf(row) + ';';
    return list;
}

QString TBaseReportForm::CurrentWKIdentity() {
    return AktWK() ? AktWK()->WKIdentity() : QString();
}

// Ignores a selection stored for another competition, whose keys belong to other rows.
void TBaseReportForm::RestoreSelections() {
    const IniFile ini(ReportIniDateiName);
    const bool isSameWK = ini.ReadString(objectName(), "SelectionsOf") == CurrentWKIdentity();
    SelectAuswahlRows(isSameWK ? ini.ReadString(objectName(), "Selections") : QString());
    if (tvReportAuswahl->RowCount() > 0) tvReportAuswahl->FocusRow(0);
}

void TBaseReportForm::ShowAuswahlCount(bool updatesAllSelected) {
    const TDataSet* const table = tvReportAuswahl->DataSet();
    if (!AuswahlVisible || (table && !table->Active())) {
        fld_Anz->SetCaption({});
        return;
    }
    if (updatesAllSelected) tvReportAuswahl->UnsetAllSelectedFlagIfPartial();
    const QString count =
        QString("%1/%2").arg(tvReportAuswahl->SelectedCount()).arg(tvReportAuswahl->RecordCount());
    fld_Anz->SetCaption(count);
    fld_Anz->updateGeometry();
    spAuswahl->SetCaption(AuswahlCaption + "  " + count);
}

void TBaseReportForm::btn_AllesClick() {
    const bool select = tvReportAuswahl->SelectedCount() < tvReportAuswahl->RecordCount();
    SelectRows([=](TGridRecord) { return select; });
    if (tvReportAuswahl->RowCount() > 0) tvReportAuswahl->FocusRow(0);
    tvReportAuswahl->setFocus();
}

// --- By class type ---

void TBaseReportForm::fld_KatTypCloseUp() {
    if (Creating) return;
    if (fld_KatTyp->GetDisplayText().isEmpty()) fld_KatTyp->SetChecked(0, true);
    QuickSelectKatTyp();
}

void TBaseReportForm::QuickSelectKatTyp() {
    SelectRows([this](TGridRecord row) {
        const QVariant typ = tvReportAuswahl->Value(row, Kat::KatTyp1);
        return fld_KatTyp->IsChecked(0) || (typ.toInt() > 0 && fld_KatTyp->IsChecked(typ.toInt()));
    });
    tvReportAuswahl->setFocus();
}

// --- The data ---

static bool IsInMemory(TDataSet* table) {
    const auto* stored = dynamic_cast<const TKarteiTable*>(table);
    return stored ? stored->DatabaseName() == "Memory" : dynamic_cast<TMemTable*>(table) != nullptr;
}

// Reads the rows for the selection again. If all rows were selected, selects new rows too.
void TBaseReportForm::RefreshAuswahl() {
    const bool all = tvReportAuswahl->AllSelected;
    const QSet<QString> keys = all ? QSet<QString>() : SelectedKeys();
    std::exception_ptr error;
    if (TDataSet* const table = tvReportAuswahl->DataSet(); IsInMemory(table)) {
        const QVariant focused = tvReportAuswahl->FocusedValue(AuswahlKey);
        CloseAuswahl();
        try {
            FillAuswahl();
            table->Locate(AuswahlKey, focused); // keeps the focus on the same record
        } catch (...) {
            error = std::current_exception();
            if (!table->Active()) table->Open(); // with its former rows
        }
    } else if (table) {
        table->Refresh();
    }
    SelectRows([&](TGridRecord row) { return all || keys.contains(KeyOf(row)); });
    if (error) std::rethrow_exception(error);
}

void TBaseReportForm::btn_RefreshAuswahlClick() {
    RefreshAuswahl();
    tvReportAuswahl->setFocus();
}

// Reads the rows of the selection again before the report is built. If this fails, keeps the old
// rows or, if there are none, shows the error and throws EAbort.
void TBaseReportForm::RefreshOrKeepAuswahl() {
    TDataSet* const table = tvReportAuswahl->DataSet();
    if (!AuswahlVisible || !table || !table->Active()) return;
    if ((IsWorkReport || property(RefreshesRowsItself).toBool()) && IsInMemory(table)) return;
    tvReportAuswahl->UnsetAllSelectedFlagIfPartial();
    const TOutcome outcome = RunUnattended(LockWait, [this] { RefreshAuswahl(); });
    if (outcome) return;
    qWarning() << objectName() << outcome.Error;
    if (table->RecordCount() > 0) return;
    CloseAuswahl(); // so that the next refresh fills it
    ShowFehlerAbort(this, outcome.Error);
}

void TBaseReportForm::ReopenAuswahl() {
    const TDataSet* const table = tvReportAuswahl->DataSet();
    if (!table || table->Active()) return;
    FillAuswahl();
    SelectKeysOrAll(builtKeys_);
}

void TBaseReportForm::FillAuswahl() {
    throw EAbstractError("FillAuswahl");
}

void TBaseReportForm::CloseAuswahl() {
    throw EAbstractError("CloseAuswahl");
}
