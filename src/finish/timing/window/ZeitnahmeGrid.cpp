// The finish log as the grid shows it.
#include "data/rules/XtraLNr.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "finish/timing/window/ZeitnahmeColors.h"
#include "finish/timing/window/ZeitnahmeColumns.h"
#include "framework/basics/ZNML.h"
#include "platform/system/System.h"

// On a leg with extra runners, people choose the runner instead of typing the leg.
static bool IsOnLegWithXtras(const TLogRow* row, const TLogTeams& teams) {
    const TRaceTeam* const team = row ? teams.Find(row->StartNr) : nullptr;
    return team && team->HasXtra(SplitLNr(row->LNr).Leg);
}

void TQVZielZeitnahmeBaseForm::ConnectLogGrid() {
    log_.OnRowChanged = [this](const TLogRow& row) {
        FillFinishLogRow(row);
        for (const TLogRow* rival : log_.FindTimesNear(row)) FillFinishLogRow(*rival);
    };
    log_.OnRowDeleted = [this](int idNr) {
        if (records_.contains(idNr)) {
            const TGridRecord record = records_.take(idNr);
            const bool isTypedInto =
                record == edited_ || (record == tvFinishLog->FocusedRecord() &&
                                      tvFinishLog->isAncestorOf(focusWidget()));
            if (record == edited_) CancelRecord(); // discards what was typed
            tvFinishLog->DeleteRecord(record);
            if (isTypedInto && !isCorrecting_) EndTypingInDeletedRow();
        }
        ShowCounters();
    };
    // The receiver PC keeps a runner's first finish until it is told to delete it. So the deletion
    // is sent before a changed finish.
    log_.OnFinishLost = [this](int chipNr) { SendDeleteExt(chipNr); };
    log_.OnFinishGained = [this](int idNr) {
        PostCall(this, [this, idNr] {
            const TLogRow* const row = log_.FindRow(idNr);
            if (row && log_.IsSendable(*row)) SendZeitExt(idNr);
        });
    };

    // A click on a read-only cell or below the rows moves the focus to the entry bar.
    tvFinishLog->focusProxy()->setFocusPolicy(Qt::TabFocus);
    tvFinishLog->OnMouse = [this](QMouseEvent* e, const TGridHit& hit, bool&) {
        sinceMouseUse_.start();
        const bool isClick = e->type() == QEvent::MouseButtonRelease;
        if (isClick && hit.Part == TGridHit::BelowRows && !IsBusy()) FocusStartNr();
    };
    tvFinishLog->OnCellClick = [this](const TGridHit& hit) {
        if (!(hit.Column && hit.Column->Focusing) && !IsBusy()) FocusStartNr();
    };
    tvFinishLog->OnDrawCell = [this](QPainter&, TGridCell& cell) { StyleLogCell(cell); };
    tvFinishLog->OnEditValueChanged = [this](TZNGridColumn&) { SetGeaendert(true); };
    tvFinishLog->OnFocusedRecordChanged = [this] {
        if (!Geaendert() || tvFinishLog->FocusedRecord() == edited_) return;
        tvFinishLog->FocusRecord(edited_);
        CheckGeaendert();
    };

    TZNGridColumn& leg = tvFinishLog->Column(LogColumn::LNr);
    leg.OnGetProperties = [this](TGridRecord record) -> TGridEditProperties* {
        const TLogRow* const row = LogRowOf(record);
        if (!IsOnLegWithXtras(row, log_.Teams) || record == edited_) return nullptr;
        xtraButton_.Caption = '*' + QString::number(SplitLNr(row->LNr).Leg);
        return &xtraButton_;
    };
    xtraButton_.Hint = "Xtra-Strecke auswaehlen";
    xtraButton_.OnClick = [this] {
        const TLogRow* const row = FocusedLogRow();
        if (row) ShowXtraSelection(TLogRow(*row), row->StartNr, row->LNr);
    };
}

// If the typing went on, it would change the next row.
void TQVZielZeitnahmeBaseForm::EndTypingInDeletedRow() {
    (void)tvFinishLog->CommitAndCloseEditor();
    setFocus();
    SystemBeep(Beep::Warning);
    ShowStatus("Diese Zeit wurde inzwischen von jemand anderem geaendert.");
}

// --- Rows ---

const TLogRow* TQVZielZeitnahmeBaseForm::LogRowOf(TGridRecord record) const {
    if (record == TGridRecord::None) return nullptr;
    return log_.FindRow(tvFinishLog->Value(record, tvFinishLog->Columns(0)).toInt());
}

void TQVZielZeitnahmeBaseForm::FocusLogRow(int idNr) {
    if (records_.contains(idNr)) tvFinishLog->FocusRecord(records_[idNr]);
}

QVariantList TQVZielZeitnahmeBaseForm::CellsOf(const TLogRow& row,
                                               const TFinishLog::TTimedRunners* timed) const {
    const TRaceTeam* const team = row.LNr > 0 ? log_.Teams.Find(row.StartNr) : nullptr;
    const TRaceRunner* const runner = team ? team->Runner(row.LNr) : nullptr;
    const std::array<QVariant, 6> extra = team ? team->Extra : std::array<QVariant, 6>();
    const auto number = [](int value) { return value > 0 ? QVariant(value) : QVariant(); };
    const bool isToSend = log_.IsSendable(row) && !gb_Server->Servername().isEmpty();
    const QString sent = !isToSend ? QString() : IsSent(row) ? MLText("OK") : MLText("Nein");
    return QVariantList{
               row.IdNr,
               sent,
               row.Zeit,
               number(row.StartNr),
               number(row.LNr),
               team ? team->Staffel : QString(),
               runner ? runner->Name : QString(),
               log_.LegFinish(row),
               log_.FehlerText(row, timed),
               number(row.CodeNr),
               ChipTeilnRpt->GetWKZeitsc6(row.ChipStempelTag.value_or(-1), row.ChipStempel),
               number(row.ChipNr),
               runner ? team->Leg(runner->Leg()).Start : Zeit::Keine,
               team ? team->KatKurz() : QString(),
           } +
           QVariantList(extra.begin(), extra.end());
}

void TQVZielZeitnahmeBaseForm::FillFinishLogGrid() {
    const int focused = tvFinishLog->FocusedValue(LogColumn::IdNr).toInt();
    EndXtraSelection();
    {
        // Updates rows in place, so that they don't move while people type.
        const TGridUpdate update(*tvFinishLog);
        records_.removeIf([this](QHash<int, TGridRecord>::iterator record) {
            const bool isGone = !log_.Rows().contains(record.key());
            if (isGone) tvFinishLog->DeleteRecord(record.value());
            return isGone;
        });
        const TFinishLog::TTimedRunners timed = log_.RunnersWithFinishFromLog();
        for (const auto& [idNr, row] : log_.Rows()) FillFinishLogRow(row, &timed);
    }
    isLogShown_ = true;
    FocusLogRow(focused);
    ShowCounters();
}

void TQVZielZeitnahmeBaseForm::FillFinishLogRow(const TLogRow& row,
                                                const TFinishLog::TTimedRunners* timed) {
    const QVariantList cells = CellsOf(row, timed);
    const TGridRecord record = records_.value(row.IdNr, TGridRecord::None);
    if (record == TGridRecord::None) {
        records_.insert(row.IdNr, tvFinishLog->AddRecord(cells));
        return;
    }
    for (int i = 0; i < cells.size(); ++i) {
        const TZNGridColumn& column = tvFinishLog->Columns(i);
        const bool isBeingTyped = record == edited_ && column.Editing;
        if (!isBeingTyped && tvFinishLog->Value(record, column) != cells[i]) {
            tvFinishLog->SetValue(record, column, cells[i]);
        }
    }
}

// --- Colours and formats ---

void TQVZielZeitnahmeBaseForm::StyleLogCell(TGridCell& cell) const {
    const TLogRow* const row = LogRowOf(cell.Record);
    if (!row || !cell.Column) return;
    const QString& field = cell.Column->FieldName();
    if (field == LogColumn::Zeit || field == LogColumn::Ziel) {
        // Also marks a time that looks right, but isn't written to its team yet.
        const bool isPending = row->HasZeit() && row->FCode == LogFehler::Unchecked;
        const bool isBad =
            isPending || log_.LacksRequiredTime(*row) || !log_.MatchesLegFinish(*row);
        if (row->StartNr > 0 && isBad) {
            cell.Background = ZeitnahmeColor::Bad;
        }
    } else if (field == LogColumn::StartNr && row->LacksNumber()) {
        cell.Background = ZeitnahmeColor::Bad;
    } else if (field == LogColumn::SentOK && !cell.Text.isEmpty()) {
        cell.Background = IsSent(*row) ? ZeitnahmeColor::Good : ZeitnahmeColor::Bad;
    }
    // Marks the whole row, because the column with the warning is mostly out of sight.
    if (log_.FehlerText(*row).startsWith("***")) cell.TextColor = Qt::red;
}

void TQVZielZeitnahmeBaseForm::SetZeitEditFormat(TZNWKZeitEdit& edit) const {
    edit.SetWKZeitFormat(fld_ZeitFormat->WKZeitFormat());
    edit.SetWKZeitAbs(fld_ZeitAbs->WKZeitAbs());
    edit.ConvertToWKNullzeit(AktWK()->NullZeit); // what is being typed stays the same moment
}

void TQVZielZeitnahmeBaseForm::UpdateZeitColumn() {
    for (const char* name :
         {LogColumn::Zeit, LogColumn::Stempel, LogColumn::Start, LogColumn::Ziel}) {
        SetZeitColumnFormat(&tvFinishLog->Column(name));
    }
    SetZeitColumnFormat(&tvTeilnAusw->Column(LogColumn::Ziel));
    SetZeitEditFormat(*fld_Manuellzeit);
    ShowTimeForNextStartNr();
}

void TQVZielZeitnahmeBaseForm::ApplyZoom() {
    QFont font = gridFont_;
    const double factor = fld_FontSize->Value() / 100;
    if (font.pixelSize() > 0) {
        font.setPixelSize(qRound(font.pixelSize() * factor));
    } else {
        font.setPointSizeF(font.pointSizeF() * factor);
    }
    tvFinishLog->setFont(font);
    tvFinishLog->SetLineHeight(0);
    aktFontSize = fld_FontSize->IntValue();
}

// Doesn't fit the columns to an empty log, since they would be too narrow for the first row.
void TQVZielZeitnahmeBaseForm::ZoomChanged() {
    const int before = aktFontSize;
    ApplyZoom();
    for (TZNGridColumn* column : tvFinishLog->ColumnsByPosition()) {
        column->SetWidth(qRound(double(column->Width()) * aktFontSize / before));
    }
    if (tvFinishLog->RowCount() == 0) return;
    OptimizeWorkGrid();
    tvFinishLog->ScrollToRow(tvFinishLog->FocusedRow());
}
