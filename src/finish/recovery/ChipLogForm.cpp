#include "finish/recovery/ChipLogForm.h"

#include "chips/daze/DazeTreiber.h"
#include "data/rules/ReserveTeiln.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/OLTables.h"
#include "finish/cards/CardLog.h"
#include "finish/cards/SameCard.h"
#include "finish/protocol/ChipHolders.h"
#include "finish/readout/CardLines.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBTables.h"
#include "platform/system/System.h"
#include "tables/dataset/RecordReader.h"

static constexpr char OrtAbk[] = "OrtAbk";
static constexpr int NoteIndent = 24; // below its radio button
static constexpr int SettingsWidth = 235, MostSettingsWidth = 400;

TChipLogForm::TChipLogForm(QWidget* owner, const char* name, const TListInfo& info, TTexts texts)
    : TLogDateiForm(owner, name, info, std::move(texts)) {
    DefineMemAuswahl(
        {
            {Chip::RecordIdNr, ftInteger},
            {Chip::ChipLesezeit, ftDateTime},
            {Chip::ChipNr, ftInteger},
            {Teiln::StartNr, ftInteger},
            {TeilnSt::LNr, ftInteger},
            {TeilnSt::Name, ftString, 24},
            {TeilnSt::Vorname, ftString, 16},
            {OrtAbk, ftString, 50},
            {Teiln::StBez, ftString, 16},
            {Kat::KatKurz, ftString, 20},
            {Teiln::KatNr, ftInteger},
            {Teiln::ClubNr, ftInteger},
        },
        {.Key = Chip::RecordIdNr,
         .SortBy = {Chip::RecordIdNr},
         .Name = TeilnSt::Name,
         .Vorname = TeilnSt::Vorname},
        {
            {Chip::RecordIdNr, "Eingabereihenfolge", 125},
            {Chip::ChipLesezeit, "Gelesen um", 155},
            {Chip::ChipNr, "Chipnr", 70},
            {Teiln::StartNr, "Startnr", 65},
            {TeilnSt::LNr, "QV_Strecke", 65},
            {TeilnSt::Name, "Nachname", 115},
            {TeilnSt::Vorname, "", 90},
            {OrtAbk, "Verein", 125},
            {Teiln::StBez, "Bez", 75},
            {Kat::KatKurz, "Kategorie", 80},
            {Teiln::KatNr, "Katnr", 60, cvHidden},
            {Teiln::ClubNr, "Clubnr", 60, cvHidden},
        });
    ShowColumnAsLeg(TeilnSt::LNr);
    TZNGridView& view = *tvReportAuswahl;
    view.NoDataText = "Keine Chips eingelesen";
    SetUpLesezeitColumn();
    spReportLeft->SetOpenedLimits(SettingsWidth, MostSettingsWidth);
}

// --- Settings ---

void TChipLogForm::AddInsertSettings() {
    TZNGroupbox* const unknown = AddGroup(gb_Settings, "gb_ChipUnbekannt", "Unbekannte Chips");
    fld_ChipUnbReserve =
        AddRadioButton(unknown, "fld_ChipUnbReserve", "Auf Reserveplaetze speichern");
    fld_ChipUnbIgnorieren = AddRadioButton(unknown, "fld_ChipUnbIgnorieren", "Ignorieren");
    fld_ChipUnbReserve->setChecked(true);

    TZNGroupbox* const group = AddGroup(gb_Settings, "gb_Modus", "Verarbeitungsmodus");
    const auto add = [&](const char* name, const QString& caption, TInsertMode mode) {
        return modes_.emplace_back(AddRadioButton(group, name, caption), mode).first;
    };
    using enum TInsertMode;
    fld_InsertUpdate = add("fld_InsertUpdate", "Alle einfuegen/ueberschreiben", InsertUpdate);
    fld_InsertOnly = add("fld_InsertOnly", "Nur neue einfuegen", InsertOnly);
    fld_upDateOnly = add("fld_upDateOnly", "Nur vorhandene ueberschreiben", UpdateOnly);
    fld_UpdateNeuer = add("fld_UpdateNeuer", "Nur vorhandene ueberschreiben", UpdateIfNewer);
    lbl_UpdateNeuer = AddControl<TZNLabel>(group, "lbl_UpdateNeuer");
    lbl_UpdateNeuer->setText("aber nur spaeter eingelesene");
    lbl_UpdateNeuer->setContentsMargins(NoteIndent, 0, 0, 0);
    fld_AllToReserve = add("fld_AllToReserve", "Alle auf Reserveplaetze speichern", AllToReserve);
    fld_InsertOnly->setChecked(true);
}

TInsertOptions TChipLogForm::ChosenInsertOptions() const {
    return {.Mode = ChosenMode().second,
            .IgnoresUnknown = fld_ChipUnbIgnorieren->isChecked(),
            .IsDazetag = AktWK()->ChipSystem == TChipSystem::Daze &&
                         AppCfg().dazeLeseGeraet == DazeTyp::Dazetag,
            .IsReaderMemory = IsReaderMemory};
}

TChipLogForm::TModeButton TChipLogForm::ChosenMode() const {
    const auto chosen =
        std::ranges::find_if(modes_, [](const auto& mode) { return mode.first->isChecked(); });
    return chosen == modes_.end() ? modes_.front() : *chosen;
}

// Asks before all cards go to reserve teams, since no runner gets a result then.
bool TChipLogForm::ConfirmStart() {
    if (!fld_AllToReserve->isChecked()) return true;
    const QString text =
        MLText("Anzahl Chips, die auf einen neuen Reserveplatz kommen, auch wenn sie "
               "einem Laeufer gehoeren: %1")
            .arg(tvReportAuswahl->SelectedCount());
    return FrageNein(this, fld_AllToReserve->text(),
                     text + "\n" + MLText("Wollen Sie das wirklich?"));
}

void TChipLogForm::WriteSettingLines() {
    QString mode = ChosenMode().first->text();
    if (fld_UpdateNeuer->isChecked()) mode += ", " + lbl_UpdateNeuer->text();
    WriteMessage(MLText("Verarbeitungsmodus") + ": " + mode);
    const bool ignores = fld_ChipUnbIgnorieren->isChecked();
    WriteMessage(MLText("Unbekannte Chips") + ": " +
                 (ignores ? fld_ChipUnbIgnorieren : fld_ChipUnbReserve)->text());
}

void TChipLogForm::AfterShow() {
    spReportLeft->SetIsOpen(true);
    TLogDateiForm::AfterShow();
}

void TChipLogForm::AfterVisible() {
    Guarded([this] { AktWK()->CheckChipOptions(FormIcon, true); });
    TKarteiTable katDB(AktWK()->aktWKVerz, Kat::Table);
    OpenTable(katDB);
    CheckReserveKat(katDB);
}

// --- The list. Its runners only inform: a run looks for them anew ---

// Returns the time of the last punch, since a reader's memory has no reading times. Without a
// punch, returns when the memory was read.
static QDateTime LastPunchOrReadMoment(TKarteiTable& log, int recordIdNr) {
    TChipSatz card(*AktWK(), recordIdNr);
    card.ReadFromDB(log);
    const std::vector<QDateTime> moments = PunchMomentsOf(card);
    return moments.empty() ? card.LeseZeit : std::ranges::max(moments);
}

void TChipLogForm::FillMemAuswahl() {
    IsNotfallLog = false;
    if (!LogDB.Active() || LogDB.IsEmpty()) return;
    const TChipHolders holders(*AktWK());
    const bool keepsAssignment = ChosenInsertOptions().KeepsAssignment;
    for (TRecordReader entry(LogDB); entry.Next();) {
        if (entry[Chip::TbNr].toInt() != 1) continue;
        const int idNr = entry[Chip::IdNr].toInt(), chipNr = entry[Chip::ChipNr].toInt();
        std::optional<TRaceTeamRunner> holder = holders.FindByChipNr(chipNr);
        if (keepsAssignment) {
            // Shows the runner whom the log names, unless another one is entered with the card now.
            const std::optional<TRaceTeamRunner> named = holders.FindByIdNr(idNr);
            const bool isEntered = named && !named->Staffel->IsReserve();
            if (isEntered && (!holder || named->Laeufer->ChipNr == chipNr)) holder = named;
        }
        TAuswahlValues values;
        for (const char* field : {Chip::ChipNr, Chip::RecordIdNr, Chip::ChipLesezeit}) {
            values.emplace_back(field, entry[field]);
        }
        if (IsReaderMemory)
            values.back().second = LastPunchOrReadMoment(LogDB, entry[Chip::RecordIdNr].toInt());
        if (idNr == LogIdNr::Notfall) {
            IsNotfallLog = true;
            values.emplace_back(TeilnSt::Name, MLText("Notfall-Modus"));
        } else if (!holder) {
            values.emplace_back(TeilnSt::Name, "???");
        } else {
            const auto& [staffel, laeufer] = *holder;
            values.insert(values.end(), {{Teiln::StartNr, staffel->StartNr},
                                         {TeilnSt::LNr, SortLNr(laeufer->LNr)},
                                         {TeilnSt::Name, laeufer->Nachname},
                                         {TeilnSt::Vorname, laeufer->Vorname},
                                         {OrtAbk, staffel->Club->Text(false)},
                                         {Teiln::StBez, staffel->StBez},
                                         {Kat::KatKurz, staffel->KatKurz()},
                                         {Teiln::KatNr, staffel->KatNr},
                                         {Teiln::ClubNr, staffel->Club->ClubNr}});
        }
        AppendAuswahlRow({}, values);
    }
}

// --- A run ---

void TChipLogForm::LogCards(TMemoryCards& memory, const std::vector<int>& recordIdNrs) {
    std::vector<TChipSatz> cards;
    for (const int recordIdNr : recordIdNrs) {
        TChipSatz card(*AktWK(), recordIdNr);
        if (card.ReadFromDB(LogDB)) cards.push_back(card);
    }
    memory.Log(cards);
}

// Inserts the cards in the order of reading, however the list is sorted. If a card was used on two
// legs, this order decides which reading belongs to which leg.
void TChipLogForm::WriteSelectedRecords() {
    const TInsertOptions options = ChosenInsertOptions();
    const std::vector<int> selected = SelectedIdNrs();
    TMemoryCards memory(*AktWK());
    if (IsReaderMemory) LogCards(memory, selected);
    TCardTables db(*AktWK());
    for (const int recordIdNr : selected) {
        TChipSatz card(*AktWK(), recordIdNr);
        if (card.ReadFromDB(LogDB)) {
            card.IdNr = LogDB.FieldByName(Chip::IdNr).AsInteger();
            const TInsertedCard inserted = InsertLoggedCard(db, card, options);
            if (inserted.Rejection.isEmpty()) {
                memory.QueueRunnerToLog(recordIdNr, inserted.Stored.IdNr);
                WriteCardLines(ReportWriter, inserted.Stored, db, Formats());
            } else {
                WriteRejection(db, card, inserted);
            }
        }
        StepProgress(1);
    }
    WriteMessage(" ");
}

void TChipLogForm::WriteRejection(TCardTables& db, const TChipSatz& card,
                                  const TInsertedCard& refused) {
    TReportFelder zeile(ReportWriter, 1);
    if (db.Locate(refused.Stored.IdNr)) {
        WriteRunnerColumns(zeile, ExportDBsOf(db), Formats(),
                           {db.IsReserve() ? TLegColumn::PlainNoReserve : TLegColumn::Starred});
    }
    WriteChipColumns(zeile, card.ChipNr, card.LeseZeit, MLText(refused.Rejection));
    zeile.WriteList(TReportZeile::KeinSatz);
}
