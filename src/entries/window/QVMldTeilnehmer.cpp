// Opens, refreshes and closes the entry window with its tables and settings.
#include "entries/window/QVMldTeilnehmer.h"

#include "chips/driver/ChipTreiber.h"
#include "data/rules/names/NoName.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridEditors.h"
#include "framework/tabledb/DBTables.h"
#include "platform/system/System.h"

void TQVMldTeilnehmerForm::InitForm() {
    TBaseWorkForm::InitForm();
    HelpContext = 2010;
    NewGridRelDate = "20240101";
    fld_SortModeTeiln->SetSortByDisplay(false);
    fld_SortModeArchiv->SetSortByDisplay(false);
}

void TQVMldTeilnehmerForm::InitStatusLine() {
    WorkStatusLine->InitLayout({stf_Geaendert, sep_Geaendert, stf_Hint,
                                new TZNMenuSeparator(Qt::Horizontal, WorkStatusLine), CSLed});
}

void TQVMldTeilnehmerForm::TranslateForm() {
    TBaseWorkForm::TranslateForm();
    for (TZNMenuItem* item : {miNextChip, Archiv->miArchivClub}) {
        item->setToolTip(item->toolTip() + " (" + MLText(item->ShortCutText) + ")");
    }
    FillGroupBy(*fld_GroupBy);
    SetSondergeldCaptions();
}

void TQVMldTeilnehmerForm::SetSondergeldCaptions() {
    if (!AktWK()) return;
    for (int k = 1; k <= 5; ++k) {
        const QString& name = AktWK()->SondergeldName[static_cast<std::size_t>(k - 1)];
        tvClubDB->Column("SGAnz" + QString::number(k)).SetCaption(name);
    }
}

// --- Tables ---

std::vector<TKarteiTable*> TQVMldTeilnehmerForm::Tables() {
    return {&KatTypListeDB, &KatDB,    &ClubDB, &AdressDB, &ChipDB,
            &KlKatDB,       &ClClubDB, &WorkDB, &TeilnStDB};
}

void TQVMldTeilnehmerForm::LinkTables() {
    if (!AktWK()) return;
    for (TKarteiTable* table : Tables()) AktWK()->LinkDB(*table);
    TeilnStDB.SetIndexName("StLNr");
    LinkArchivTablesOrForget();
}

void TQVMldTeilnehmerForm::OpenTables() {
    for (TKarteiTable* table : Tables()) OpenTable(*table);
}

void TQVMldTeilnehmerForm::CloseTables() {
    for (TKarteiTable* table : Tables()) CloseTable(*table);
    CloseArchiv();
}

// --- Settings ---

void TQVMldTeilnehmerForm::AfterCreate() {
    static_cast<TGridTextProperties&>(tvTeilnSt->Column(TeilnSt::Name).Properties()).Placeholders =
        NoNameTexts();
    ShowStgAdd();
    CreateChipTreiber();
    HandleViewChange();
}

void TQVMldTeilnehmerForm::ShowStgAdd() {
    if (!AktWK()) return;
    stgAdd_ = ZuschlagOf(*AktWK());
    fld_StgAdd->SetValue(stgAdd_.Amount);
    fld_StgAddUnit->setCurrentIndex(stgAdd_.IsAmount);
}

TZuschlag TQVMldTeilnehmerForm::TypedStgAdd() const {
    return {fld_StgAdd->Value().toDouble(), fld_StgAddUnit->currentIndex() == 1};
}

// Writes only the values that were changed in this window, since another PC may have changed the
// others.
void TQVMldTeilnehmerForm::WriteTypedStgAddToWK() {
    const TZuschlag typed = TypedStgAdd();
    if (!AktWK() || typed == stgAdd_) return;
    if (typed.Amount != stgAdd_.Amount) AktWK()->StgAdd = typed.Amount;
    if (typed.IsAmount != stgAdd_.IsAmount) AktWK()->StgAddUnit = typed.IsAmount;
    AktWK()->WriteWKCfg(2010);
    ShowStgAdd();
}

// --- Showing and closing ---

void TQVMldTeilnehmerForm::AfterShow() {
    for (TZNSlidePanel* panel : DetailPanels()) {
        panel->hide();
        panel->SetIsOpen(true);
    }
    UpdateChipDevices();
    CheckZeitFormat();
}

void TQVMldTeilnehmerForm::AfterVisible() {
    UpdatePanels();
    if (fld_MldAutoArchiv->isChecked()) OpenArchiv(false);
    if (fld_CSDevice->count() > 0) WriteHint("Das Lesegeraet ist aus.");
    ReportIfRaceIsOver();
}

// Reports once that the race is over, since the user may have opened last year's event by mistake.
void TQVMldTeilnehmerForm::ReportIfRaceIsOver() {
    static QString reportedVerz;
    const TQVWKDaten& wk = *AktWK();
    if (!TRaceDay(wk).IsOver(QDateTime::currentDateTime()) || reportedVerz == wk.aktWKVerz) return;
    reportedVerz = wk.aktWKVerz;
    const QString date = wk.NzDatum.date().toString(GetUserLocale().ShortDateFormat);
    ShowNonModalMeldung(this, windowTitle(), MLText("Dieser Wettkampf ist vorbei: %1.").arg(date));
}

void TQVMldTeilnehmerForm::BeforeClose() {
    CSActive = false;
    ChipTreiber->ClosePort();
    Guarded([this] { ChipTreiber->WriteToIni(); });
    WriteTypedStgAddToWK();
}

// --- Refresh ---

void TQVMldTeilnehmerForm::RefreshData() {
    const TWaitCursor wait;
    const bool isTyped = TypedStgAdd() != stgAdd_;
    bezahlt_.reset();
    {
        const TGridUpdate update(*tvWorkGridDB); // the view also shows texts of the other tables
        try {
            for (TKarteiTable* table : Tables()) {
                if (table != &WorkDB && table != &TeilnStDB && table->Active()) table->Refresh();
            }
            Archiv->Refresh();
        } catch (...) {
            // Ignores the error: TBaseWorkForm::RefreshData() fails in the same way and reports it.
        }
        TBaseWorkForm::RefreshData();
    }
    if (!isTyped) ShowStgAdd();
    SetSondergeldCaptions();
    UpdatePanels();
    CheckZeitFormat();
}
