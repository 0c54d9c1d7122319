#include "entries/import/classes/QVRptImportKategorien.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/QVExportCSV.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "imports/FeeTexts.h"
#include "imports/StatedFields.h"
#include "imports/XMLIOFClass.h"
#include "tables/dataset/RecordReader.h"

namespace {

enum TKatFeld {
    fAnzL = 5,
    fXtra, // one field for each leg
    fStartgeld = fXtra + MaxLegs,
    fStartgeldXtra,
    fStartgeld2,
    fKatTyp,
    fKatTx
};

constexpr int MinLegs = 2;
constexpr int DefaultLegs = 3;
constexpr int NamesPerLine = 7;

} // namespace

TQVRptImportKategorienForm::TQVRptImportKategorienForm(QWidget* owner)
    : TQVRptImportKategorienForm(owner, "QVRptImportKategorienForm",
                                 {"Kategorien importieren", 7020001, 7020}) {}

TQVRptImportKategorienForm::TQVRptImportKategorienForm(QWidget* owner, const char* name,
                                                       const TImportInfo& info)
    : TOLRptImportKatBaseForm(owner, name, info,
                              {Kat::Table, KatTyp::Table, Teiln::Table, InitKatRec, fKatTyp}) {}

// --- Legs of the current class or team ---

TQVRptImportKategorienForm::TLegs TQVRptImportKategorienForm::LegsOfKat() const {
    TLegs legs;
    legs.AnzL = KatDB.FieldByName(Kat::AnzL).AsInteger();
    for (int leg = 1; leg <= std::min(legs.AnzL, MaxLegs); ++leg) {
        if (KatDB.FieldByName(Kat::Xtra(leg)).AsBoolean()) legs.Xtra.insert(leg);
    }
    return legs;
}

TQVRptImportKategorienForm::TLegs TQVRptImportKategorienForm::LegsOfTeam() const {
    const QVariant team = TeilnDB.FieldByName(Teiln::IdNr).Value();
    TeilnStDB.SetRange({team}, {team});
    TLegs legs;
    for (TRecordReader runner(TeilnStDB); runner.Next();) {
        const auto [leg, xtraNr] = SplitLNr(runner[TeilnSt::LNr].toInt());
        legs.AnzL = std::max(legs.AnzL, leg);
        if (xtraNr > 0) legs.Xtra.insert(leg);
    }
    return legs;
}

TQVRptImportKategorienForm::TLegs TQVRptImportKategorienForm::LegsOfLine(const TImportLine& line,
                                                                         TLegs former) const {
    const auto isGiven = [&](int field) { return line.OverwritesField(field); };
    TLegs legs;
    legs.AnzL = isGiven(fAnzL) ? line.Int(fAnzL) : former.AnzL > 0 ? former.AnzL : DefaultLegs;
    for (int leg = 1; leg <= MaxLegs; ++leg) {
        const int field = fXtra + leg - 1;
        if (isGiven(field) ? line.IsYes(field) : leg <= legs.AnzL && former.Xtra.contains(leg)) {
            legs.Xtra.insert(leg);
        }
    }
    return legs;
}

// --- Before the lines ---

TVerluste TQVRptImportKategorienForm::CountRecordsToDelete() {
    TVerluste verluste = TOLRptImportKatBaseForm::CountRecordsToDelete();
    const QList<int> unused = KatsWithoutMembers();
    for (TRecordReader control(SpKatDB); control.Next();) {
        verluste[TVerluste::Funkposten] += unused.contains(control[SpKat::KatNr].toInt());
    }
    return verluste;
}

void TQVRptImportKategorienForm::InitImport() {
    TOLRptImportKatBaseForm::InitImport();
    KatNrAnzL = KeptStreckenList = KeptStartgeldList = NewStartgeldList = {};
    TeilnNeuAnzL = 0;
}

QString TQVRptImportKategorienForm::GetExportCSVColumns() const {
    return LoadExportCSVLabelKat();
}

std::unique_ptr<TXMLImport> TQVRptImportKategorienForm::CreateXMLImport() {
    auto reader = std::make_unique<TXMLImportIOFClass>(XMLTempFileFolder());
    reader->IsRelay = true;
    return reader;
}

void TQVRptImportKategorienForm::DeleteKat() {
    DeleteKatAndFunkposten(KatDB);
    SpKatDB.Refresh();
}

// --- The lines ---

void TQVRptImportKategorienForm::CheckKat(const TImportLine& line) const {
    if (line.IsFromOwnExport() && line.Int(2) == ReserveKatNr)
        Reject("Kategoriennummer schon vorhanden");
    if (!IsInRange(LegsOfLine(line, {}).AnzL, MinLegs, MaxLegs)) {
        Reject("Maximal 10 Laeufer pro Staffel erlaubt");
    }
}

// If the list lacks a leg on which runners are entered, adds the class's former legs, so that no
// runner is lost.
TQVRptImportKategorienForm::TLegs TQVRptImportKategorienForm::AddFormerLegsIfOccupied(TLegs legs) {
    const TLegs former = LegsOfKat();
    if (legs == former) return legs;
    QSet<int> teams;
    const int katNr = KatDB.FieldByName(Kat::KatNr).OldValue().toInt();
    TeilnDB.SetRange({katNr}, {katNr});
    for (TRecordReader team(TeilnDB); team.Next();) {
        teams += team[Teiln::IdNr].toInt();
    }
    TeilnDB.CancelRange();
    const TVerluste verluste = LaeuferVerluste(WKOrArchivDaten(), [&](int team, int lNr) {
        const auto [leg, xtraNr] = SplitLNr(lNr);
        const bool stays = leg <= legs.AnzL && (xtraNr == 0 || legs.Xtra.contains(leg));
        return !stays && teams.contains(team);
    });
    if (verluste.IsEmpty()) return legs;
    KeptStreckenList += KatDB.FieldByName(Kat::KatKurz).AsString() + ": " + verluste.Text();
    legs.AnzL = std::max(legs.AnzL, former.AnzL);
    legs.Xtra.insert(former.Xtra.begin(), former.Xtra.end());
    return legs;
}

// A list of another program doesn't replace the class's fee, which may have been corrected by hand.
// A list of this program replaces it, and the protocol reports the change.
void TQVRptImportKategorienForm::SetOrKeepFee(const char* tableField, const TImportLine& line,
                                              int lineField) {
    const QString katKurz = KatDB.FieldByName(Kat::KatKurz).AsString();
    const double formerFee = KatDB.FieldByName(tableField).AsFloat();
    TStatedFields(KatDB, line).WriteAmount(tableField, lineField);
    const double fileFee = KatDB.FieldByName(tableField).AsFloat();
    if (formerFee == 0 || formerFee == fileFee) return;
    if (line.IsFromOwnExport()) {
        NewStartgeldList += FeeChangeText(katKurz, formerFee, fileFee);
        return;
    }
    KatDB.FieldByName(tableField).SetValue(formerFee);
    KeptStartgeldList += KeptFeeText(katKurz, formerFee, fileFee);
}

void TQVRptImportKategorienForm::SetKatFields(const TImportLine& line) {
    const bool isNew = KatDB.State() == dsInsert;
    const TLegs legs =
        isNew ? LegsOfLine(line, {}) : AddFormerLegsIfOccupied(LegsOfLine(line, LegsOfKat()));
    KatDB.FieldByName(Kat::AnzL).SetValue(legs.AnzL);
    for (int leg = 1; leg <= MaxLegs; ++leg) {
        KatDB.FieldByName(Kat::Xtra(leg)).SetValue(legs.Xtra.contains(leg));
    }
    static constexpr std::pair<const char*, int> fees[]{{Kat::Startgeld, fStartgeld},
                                                        {Kat::StartgeldXtra, fStartgeldXtra},
                                                        {Kat::Startgeld2, fStartgeld2}};
    for (const auto& [name, field] : fees) {
        SetOrKeepFee(name, line, field);
    }
    if (MustWriteField(line, fKatTx)) KatDB.FieldByName(Kat::KatTx).SetValue(line.Text(fKatTx));
}

void TQVRptImportKategorienForm::MoveMembersToKatNr(int from, int to) {
    TOLRptImportKatBaseForm::MoveMembersToKatNr(from, to);
    MoveMembersToNumber(SpKatDB, from, to);
}

// --- Afterwards ---

// If the legs of a class have changed, adjusts its teams. To find out, compares only the first team
// with the class. Skips the reserve class, whose teams only hold additional cards.
void TQVRptImportKategorienForm::AfterImport() {
    TOLRptImportKatBaseForm::AfterImport();
    TStaffelTables staffeln(WKOrArchivDaten());
    for (KatDB.First(); !KatDB.Eof(); KatDB.Next()) {
        const int katNr = KatDB.FieldByName(Kat::KatNr).AsInteger();
        TeilnDB.SetRange({katNr}, {katNr});
        if (katNr == ReserveKatNr || TeilnDB.IsEmpty() || LegsOfTeam() == LegsOfKat()) continue;
        const QString katKurz = KatDB.FieldByName(Kat::KatKurz).AsString();
        Wartebox->WriteStatus(katKurz);
        TTableTransaction transaction = staffeln.Begin();
        staffeln.AdjustTeamsOfKat(KatDB);
        transaction.Commit();
        KatNrAnzL += katKurz;
        TeilnNeuAnzL += TeilnDB.RecordCount();
    }
    TeilnDB.CancelRange();
}

void TQVRptImportKategorienForm::WriteWarnings() {
    TOLRptImportKatBaseForm::WriteWarnings();
    ReportWriter.WriteLeer();
    WriteItems("Kategorien, bei denen die Anzahl Strecken geaendert wurde", KatNrAnzL, NamesPerLine,
               AllItems);
    WriteCountLine("     " + MLText("Anzahl Staffeln, die angepasst wurden"), TeilnNeuAnzL);
    if (!KeptStreckenList.isEmpty()) {
        WriteTextList("Kategorien, deren Strecken bleiben, weil Laeufer darauf gemeldet sind",
                      KeptStreckenList, AllItems);
    }
    if (!NewStartgeldList.isEmpty()) {
        WriteTextList("Kategorien: Startgeld geaendert", NewStartgeldList, AllItems);
    }
    if (!KeptStartgeldList.isEmpty()) {
        WriteTextList("Kategorien: Startgeld bleibt, die Datei hat ein anderes", KeptStartgeldList,
                      AllItems);
    }
}
