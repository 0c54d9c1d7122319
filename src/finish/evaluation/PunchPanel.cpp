#include "finish/evaluation/PunchPanel.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridCells.h"

static constexpr int CodeDigits = 3;

TPunchPanel::TPunchPanel() : TZNMenuPanel(Qt::Vertical) {
    auto* const grid = AddControl<TZNGrid>(this, "StempelGrid");
    Items->setStretchFactor(grid, 1);
    tvStempel = grid->AddView("tvStempel");
    grid->AddLevel("lvStempel", {}, tvStempel);
    tvStempel->AddColumns({
        {PunchColumn::PNr, "Nr", 40, cvShown, ftInteger},
        {PunchColumn::CodeNr, "Code-Nr.", 70, cvShown, IntegerCells(CodeDigits)},
        {PunchColumn::Zeit, "Zeit", 85, cvShown, ZeitCells()},
        {PunchColumn::Info, " ", 85, cvShown, ftString},
    });
    for (const char* field : {PunchColumn::PNr, PunchColumn::Info}) {
        tvStempel->Column(field).Editing = tvStempel->Column(field).Focusing = false;
    }
    TGridOptions& options = tvStempel->Options;
    options.ColumnSorting = options.ColumnFiltering = options.ColumnMoving = false;
    options.ColumnAutoWidth = true;
    tvStempel->OnEditValueChanged = [this](TZNGridColumn&) { OnChange(); };
    tvStempel->OnDrawCell = [this](QPainter&, TGridCell& cell) {
        if (cell.Record == TGridRecord::None) return;
        if (tvStempel->Value(cell.Record, PunchColumn::Zeit) == Zeit::Keine)
            cell.TextColor = Qt::red;
    };

    auto* const fields = new QFormLayout;
    fields->setContentsMargins(8, 6, 8, 6);
    Items->addLayout(fields);
    fld_Ziel = AddRow<TZNWKZeitEdit>(fields, "fld_Ziel", "Zielzeit");
    fld_Ziel->OnChange = [this] {
        if (!isShowing_) OnChange();
    };
    fld_NCKen = AddRow<TZNCombobox>(fields, "fld_NCKen", "Wertung");
    for (int ncKen = 0; ncKen < Wertung::Anzahl; ++ncKen) fld_NCKen->addItem(WertungText(ncKen));
    fld_NCKen->OnChange = [this] {
        isNCKenChosen_ = true;
        OnChange();
    };
    Show({}, {});
}

void TPunchPanel::Show(const std::optional<TChipSatz>& card, const TWKZeit& ziel) {
    const QScopedValueRollback showing(isShowing_, true);
    const bool isSame = card && card_ && card->IdNr == card_->IdNr;
    card_ = card;
    ziel_ = ziel.Wert;
    isNCKenChosen_ = false;
    TTeilnStempelList rows;
    if (card) {
        TChipSatz withMissing = *card;
        withMissing.InsertFehlendeCodes();
        rows = withMissing.Stempel;
    }
    tvStempel->DiscardEditorInput();
    ShowRows(rows, isSame ? tvStempel->FocusedRow() : 0);
    fld_Ziel->SetWert(ziel.Wert);
    fld_NCKen->setCurrentIndex(card ? ziel.ncKen : -1);
    setEnabled(card.has_value());
}

void TPunchPanel::SetZielFormat(const TWKZeit& anzeige) {
    const QScopedValueRollback showing(isShowing_, true);
    fld_Ziel->SetWKZeitFormat(anzeige.WKZeitFormat);
    fld_Ziel->SetWKZeitAbs(anzeige.WKZeitAbs);
    fld_Ziel->SetWKNullzeit(anzeige.Nullzeit);
}

QString TPunchPanel::InfoOf(const TTeilnStempel& punch) const {
    if (punch.IsPlaceholder()) return punch.PNr > 0 ? MLText("fehlt") : QString();
    if (punch.CodeZeit == Zeit::Credited) return MLText("Stempel_gewertet");
    if (punch.IsFromEarlierRun) return MLText("frueherer Lauf");
    return punch.PNr == 0 && !card_->Sollposten.isEmpty() ? MLText("zusaetzlich") : QString();
}

void TPunchPanel::ShowRows(const TTeilnStempelList& rows, int focusedRow) {
    rows_ = rows;
    {
        const TGridUpdate update(*tvStempel);
        tvStempel->ClearRecords();
        for (const TTeilnStempel& punch : rows) {
            tvStempel->AddRecord(
                {IntToVar(punch.PNr), IntToVar(punch.CodeNr), punch.CodeZeit, InfoOf(punch)});
        }
    }
    if (!rows.empty()) tvStempel->FocusRow(std::clamp(focusedRow, 0, rows.Count() - 1));
}

TTeilnStempelList TPunchPanel::Rows() const {
    TTeilnStempelList rows = rows_;
    for (int row = 0; row < rows.Count(); ++row) {
        const TGridRecord record = tvStempel->RecordAt(row);
        const QVariant value = tvStempel->Value(record, PunchColumn::Zeit);
        const int zeit = value.isNull() ? Zeit::Keine : value.toInt();
        rows[row].CodeNr = tvStempel->Value(record, PunchColumn::CodeNr).toInt();
        if (zeit == rows[row].CodeZeit) continue;
        rows[row].CodeZeit = zeit;
        rows[row].CodeTag = -1; // a typed time belongs to this race
    }
    return rows;
}

// --- Commands ---

void TPunchPanel::ChangeRows(const std::function<bool(TTeilnStempelList&, int)>& change) {
    if (!card_ || !tvStempel->CommitAndCloseEditor()) return;
    TTeilnStempelList rows = Rows();
    const int focusedRow = std::max(0, tvStempel->FocusedRow());
    tvStempel->setFocus();
    if (!change(rows, focusedRow)) return;
    ShowRows(rows, focusedRow);
    OnChange();
}

void TPunchPanel::InsertPunch() {
    ChangeRows([this](TTeilnStempelList& rows, int row) {
        rows.Insert(row, 0, 0, Zeit::Keine);
        tvStempel->FocusColumn(&tvStempel->Column(PunchColumn::CodeNr));
        return true;
    });
}

void TPunchPanel::RemovePunch() {
    ChangeRows([](TTeilnStempelList& rows, int row) {
        if (rows.empty() || (rows[row].IsPlaceholder() && rows[row].PNr > 0)) return false;
        rows.Delete(row);
        return true;
    });
}

void TPunchPanel::CreditPunch() {
    ChangeRows([this](TTeilnStempelList& rows, int row) {
        if (rows.empty() || !rows[row].IsPlaceholder())
            ShowFehlerAbort(this, "Waehlen Sie zuerst den roten Posten, der fehlt.");
        rows[row].CodeZeit = Zeit::Credited;
        return true;
    });
}

// --- What it comes to ---

TZNGridColumn* TPunchPanel::FocusIncompletePunch() {
    const TTeilnStempelList rows = Rows();
    for (int row = 0; row < rows.Count(); ++row) {
        const TTeilnStempel& punch = rows[row];
        const bool isUnchanged = punch == rows_[row] && !punch.IsPlaceholder();
        const bool lacksCode = punch.CodeNr <= 0 && !punch.IsPlaceholder() && !isUnchanged;
        const bool lacksZeit = punch.CodeNr > 0 && punch.IsPlaceholder() && punch.PNr == 0;
        if (!lacksCode && !lacksZeit) continue;
        tvStempel->FocusRow(row);
        return &tvStempel->Column(lacksCode ? PunchColumn::CodeNr : PunchColumn::Zeit);
    }
    return nullptr;
}

TCardCorrection TPunchPanel::Correction() const {
    TCardCorrection correction;
    TTeilnStempelList punches = Rows();
    std::erase_if(punches, std::mem_fn(&TTeilnStempel::IsPlaceholder));
    if (punches != card_.value().Stempel) correction.Stempel = punches;
    if (fld_Ziel->Wert() != ziel_) correction.Ziel = fld_Ziel->Wert();
    if (isNCKenChosen_) correction.NCKen = fld_NCKen->currentIndex();
    return correction;
}
