#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/work/BaseWork.h"
#include "reports/window/BaseReport.h"
#include "tables/engine/KarteiEngine.h"
#include "tables/engine/KarteiSession.h"

#include <QScrollBar>

namespace {

constexpr int LongReport = 10000; // records
constexpr QColor BusyColor(128, 0, 128);
constexpr QColor HintColor(0, 128, 0);

} // namespace

// --- Disabling the window ---

TBaseReportForm::TDisabledScope::TDisabledScope(TBaseReportForm& form)
    : form_(form), wasEnabled_(form.isEnabled_) {
    form_.EnableControls(false);
}

TBaseReportForm::TDisabledScope::~TDisabledScope() {
    if (wasEnabled_) Guarded([this] { form_.EnableControls(true); });
}

void TBaseReportForm::EnableControls(bool enable) {
    if (Creating) return;
    const QPointer<QWidget> focused = focusWidget();
    for (QWidget* part : std::initializer_list<QWidget*>{spReportLeft, spAuswahl, mnReportMenue,
                                                         mnReportLayoutMenue, btn_CloseForm}) {
        part->setEnabled(enable);
    }
    // Restores the focus, which Qt moves when a widget is disabled.
    if (isEnabled_ && !enable) {
        lostFocus_ = {focused, focusWidget()};
    } else if (enable && lostFocus_.first && lostFocus_.second == focusWidget()) {
        lostFocus_.first->setFocus();
    }
    isEnabled_ = enable;
    // Keeps the window open while events are processed, because the caller still uses it.
    const QScopedValueRollback staying(mustStayOpen_, true);
    ProcessMessages();
}

void TBaseReportForm::RunOrShowUnimplemented(const std::function<void()>& step) {
    try {
        step();
    } catch (const EAbstractError& error) {
        qWarning() << objectName() << error.what();
        ShowFehler(this, "Interner Fehler: Abstrakte Methode");
    }
}

// --- Starting a build ---

void TBaseReportForm::miRefreshClick() {
    const TWaitCursor wait;
    CheckSlidePanels();
    ReopenClosedTables();
    RefreshOrKeepAuswahl();
    DoRefresh();
}

TOutcome TBaseReportForm::RefreshUnattended(std::chrono::milliseconds lockWait) {
    if (Creating || Closing || !isEnabled_) return {.Ok = false};
    return RunUnattended(lockWait, [this] {
        ReopenClosedTables();
        RefreshOrKeepAuswahl();
        DoRefresh();
    });
}

void TBaseReportForm::DoRefresh() {
    const TKarteiSession::TKeptTables tables(GetDefaultSession());
    const bool isRead = Guarded([] {
        if (AktWK()) AktWK()->ReadWKCfg();
    });
    if (!isRead && IsUnattended()) return;
    Guarded([this] { RefreshReport(); });
}

bool TBaseReportForm::RebuildForOutput() {
    if (IsWorkReport || IsAppendingReport) return true;
    isComplete_ = false; // stays false if the window rejects an input and keeps its old list
    QScrollBar& bar = ReportGrid->VerticalScrollBar();
    const int position = bar.value();
    miRefreshClick();
    bar.setValue(position);
    return isComplete_;
}

bool TBaseReportForm::CanAutoRefresh() {
    return !IsWorkReport && !IsAppendingReport && !IsAutoReport;
}

void TBaseReportForm::HandleLayoutChange() {
    fld_ZoomFaktor->SetValue(ReportWriter.ZoomFaktor);
    if (CanAutoRefresh()) {
        DoRefresh();
    } else {
        ZoomChanged();
    }
}

void TBaseReportForm::ZoomChanged() {
    if (fld_ZoomFaktor->IntValue() != ReportWriter.ZoomFaktor) {
        fld_ZoomFaktor->SetValue(ReportWriter.ZoomFaktor);
    }
    AdjustColumnHeaders();
    ReportWriter.CalcSizes();
}

// Returns false if the user wants to reduce the selection first.
bool TBaseReportForm::CheckLongReport() {
    if (!ReportMainTable || !AuswahlVisible ||
        tvReportAuswahl->SelectedCount() < tvReportAuswahl->RecordCount()) {
        return true;
    }
    try {
        const bool wasOpen = ReportMainTable->Active();
        if (!wasOpen) ReportMainTable->Open();
        const int count = ReportMainTable->RecordCount();
        if (!wasOpen) ReportMainTable->Close();
        if (count < LongReport) return true;
    } catch (const EDatabaseError&) {
        // The number of records is unknown, so the user is asked.
    }
    if (!FrageNein(this, FormCaption,
                   "Dies wird ein sehr langer Bericht.\\\\nWollen Sie zuerst "
                   "die Auswahl einschraenken?")) {
        return true;
    }
    ShowGridHint(false);
    return false;
}

void TBaseReportForm::ShowInstruction(const QString& text) {
    ReportGrid->SetHintTextStyle(HintColor, false);
    ReportGrid->fld_Text->setText(MLText(text));
}

void TBaseReportForm::ShowGridHint(bool refreshing) {
    if (!refreshing) {
        ShowInstruction("Treffen Sie Ihre Auswahl.\\\\nKlicken Sie dann auf Aktualisieren!");
        return;
    }
    ReportGrid->SetHintTextStyle(BusyColor, true);
    ReportGrid->fld_Text->setText(MLText("Aktualisiere..."));
}

// --- Building ---

void TBaseReportForm::RefreshReport() {
    std::exception_ptr error;
    {
        const TDisabledScope disabled(*this);
        const TWaitCursor wait;
        try {
            WriteReport();
        } catch (const EAbort&) {
            if (IsUnattended()) WriteErrorLine("Fehler"); // no error box was shown
            error = std::current_exception();
        } catch (const EDatabaseError& databaseError) {
            WriteErrorLine("Datenbank-Fehler");
            ShowDatabaseError(this, databaseError, {});
            error = std::make_exception_ptr(EAbort());
        } catch (...) {
            WriteErrorLine("Fehler");
            error = std::current_exception();
        }
        Guarded([this] { RunOrShowUnimplemented([this] { CloseTables(); }); });
        ReportWriter.EndUpdate();
        Guarded([this] { AfterRefresh(); });
    }
    if (error) std::rethrow_exception(error);
}

void TBaseReportForm::WriteReport() {
    isComplete_ = false;
    if (!IsAppendingReport) {
        SetListTitel();
        AdjustColumnHeaders();
        ShowGridHint(true);
    }
    ReportWriter.BeginUpdate();
    if (!IsAppendingReport) {
        ReportWriter.CalcSizes();
        ReportWriter.ClearReport();
    }
    ReportWriter.ListDatum = IsAppendingReport ? QString() : GetDateTimeText();
    bool opened = false;
    RunOrShowUnimplemented([&] {
        OpenTables();
        opened = true;
    });
    if (!opened) return;
    BeforeWrite();
    RunOrShowUnimplemented([this] {
        if (AuswahlVisible) {
            WriteSelectedRecords();
        } else {
            WriteAll();
        }
    });
    AfterWrite();
    isComplete_ = true;
    if (!CanAutoRefresh() && !IsAutoReport) return;
    WriteNoteIfListIsEmpty();
    UpdateUnsavedInputHint();
}

// Shows which work windows have unsaved input, because the report contains only stored data.
void TBaseReportForm::UpdateUnsavedInputHint() {
    QStringList windows;
    for (const QWidget* window : QApplication::topLevelWidgets()) {
        const auto* const workForm = dynamic_cast<const TBaseWorkForm*>(window);
        if (workForm && workForm->HasUnsavedInput()) windows += workForm->FormCaption;
    }
    // If there is no unsaved input, removes the hint of the last build, but no other text.
    if (windows.isEmpty() && stf_Hint->Caption() != unsavedHint_) return;
    unsavedHint_.clear();
    if (windows.isEmpty()) return ShowStatusHint({});
    unsavedHint_ = MLText("Noch nicht gespeichert und darum nicht in dieser Liste: die Eingabe in "
                          "\"%1\"")
                       .arg(windows.join("\", \""));
    ShowInStatusLine(unsavedHint_);
}

// Tells the readers of a printed sheet that the empty list isn't an error.
void TBaseReportForm::WriteNoteIfListIsEmpty() {
    const auto isText = [](const TReportZeile& zeile) {
        return zeile.zTyp == ztHeader || zeile.zTyp == ztLog || zeile.zTyp > ztListe;
    };
    if (ReportWriter.IsLogWindow || std::ranges::any_of(ReportWriter.ZeilenListe, isText)) return;
    ReportWriter.WriteLog(MLText("Diese Liste ist leer."));
}

// Appends the error, so that an incomplete list doesn't look complete.
void TBaseReportForm::WriteErrorLine(const QString& error) {
    ReportWriter.WriteLeer();
    ReportWriter.WriteLog("*** " + MLText(error) + ": " +
                          MLText("Bericht konnte nicht vollstaendig erzeugt werden"));
}

void TBaseReportForm::SetListTitel() {
    ReportWriter.ListTitel = windowTitle();
}

void TBaseReportForm::WriteSelectedRecords() {
    // Keeps the grid from changing its rows while their lines are written.
    const TGridUpdate gridUpdate(*tvReportAuswahl);
    builtKeys_ = tvReportAuswahl->AllSelected ? QSet<QString>() : SelectedKeys();
    for (const TGridRecord row : tvReportAuswahl->SelectedRecords()) {
        WriteRecord(tvReportAuswahl->Value(row, AuswahlKey).toInt(), row);
    }
}

void TBaseReportForm::OpenTables() {
    throw EAbstractError("OpenTables");
}

void TBaseReportForm::CloseTables() {
    throw EAbstractError("CloseTables");
}

void TBaseReportForm::WriteAll() {
    throw EAbstractError("WriteAll");
}

void TBaseReportForm::WriteRecord(int, TGridRecord) {
    throw EAbstractError("WriteRecord");
}
