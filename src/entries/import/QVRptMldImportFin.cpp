#include "entries/import/QVRptMldImportFin.h"

#include "entries/import/TeamImport.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/tabledb/DBFieldTexts.h"

using TRun = TQVRptMldImportFinForm;

TRun::TQVRptMldImportFinForm(QWidget* owner)
    : TQVRptMldImportForm(owner, "QVRptMldImportFinForm",
                          {"Meldungen importieren - Finnland (Pirilae)", 2180001, 2180}) {}

std::vector<TImportLine> TRun::TeamLines() const {
    std::vector<TImportLine> lines;
    for (const TFinBlock& block : ReadFinBlocks(Zeilen)) lines.push_back(block.Team());
    return lines;
}

void TRun::CheckTeam(const TImportLine& line) {
    if (!LocateKat(KatDB, -1, line.Text(FinFeld::KatKurz))) Reject("Kategorie unbekannt");
    FindTeamFor(TeilnDB, ImportHandler, line);
}

void TRun::ImportCSVFile() {
    const std::vector<TFinBlock> blocks = ReadFinBlocks(Zeilen);
    RunSteps(static_cast<int>(blocks.size()), [&](int index) {
        ++ImportAnz;
        ImportBlock(blocks[index]);
    });
}

// The team stays when a runner is refused, and so do the runners before him.
void TRun::ImportBlock(const TFinBlock& block) {
    static_assert(FinFeld::StartNr == TeamFeld::StartNr, "FindTeamFor reads it there");
    const TImportLine line = block.Team();
    TTeamTarget target = ttUntouched;
    const bool isAccepted = TryLine(block.Text(), "Staffel wurde nicht importiert", [&] {
        if (!LocateKat(KatDB, -1, line.Text(FinFeld::KatKurz))) {
            ++KatCounts.Fehler;
            Reject("Kategorie unbekannt");
        }
        ++KatCounts.Updates;
        if (!ClubImport->ImportClubFromFields(-1, {{}, line.Text(FinFeld::Club)}))
            Reject("Verein unbekannt");
        target = FindTeamFor(TeilnDB, ImportHandler, line);
        if (target != ttUntouched) WriteTeam(line, target == ttNew);
        ++(target == ttNew ? ImportInserts : ImportUpdates);
    });
    if (!isAccepted || target == ttUntouched) return;
    const auto runners = [&] { WriteRunners(block, target == ttNew); };
    if (!TryLine(block.Text(), "Laeufer wurde nicht importiert", runners)) ++TeilnStCounts.Fehler;
}

void TRun::WriteTeam(const TImportLine& line, bool isNew) {
    const int katNr = KatDB.FieldByName(Kat::KatNr).AsInteger();
    const QString stBez = line.Text(FinFeld::StBez);
    const QString fee = line.Text(FinFeld::Startgeld);
    EditTeam(TeilnDB, isNew);
    TeilnDB.FieldByName(Teiln::StartNr).SetValue(IntToVar(line.Int(FinFeld::StartNr)));
    if (!stBez.isEmpty()) TeilnDB.FieldByName(Teiln::StBez).SetValue(stBez);
    TeilnDB.FieldByName(Teiln::ClubNr).SetValue(ClubImport->TeamClubNr());
    TeilnDB.FieldByName(Teiln::KatNr).SetValue(katNr);
    if (fee.isEmpty()) {
        TeilnDB.FieldByName(Teiln::IstStartgeld).SetValue(TeamStartgeld(katNr, {}));
    } else {
        SetCurrencyFieldFromText(TeilnDB, Teiln::IstStartgeld, fee, true);
    }
    PostTeam(TeilnDB);
}

// The format knows only name and chip: all else of a runner stays.
void TRun::WriteRunners(const TFinBlock& block, bool isNew) {
    const TRunnerWriter team(KatDB, TeilnDB, TeilnStDB);
    const int idNr = TeilnDB.FieldByName(Teiln::IdNr).AsInteger();
    const int legs = std::min(block.RunnerCount(), KatDB.FieldByName(Kat::AnzL).AsInteger());
    for (int leg = 1; leg <= legs; ++leg) {
        const TFinRunner runner = block.Runner(leg);
        if (!TeilnStDB.FindKey({idNr, leg})) Reject("Laeufer wurde nicht importiert");
        TeilnStDB.Edit();
        if (!runner.Name.isEmpty()) TeilnStDB.FieldByName(TeilnSt::Name).SetValue(runner.Name);
        if (!runner.Vorname.isEmpty())
            TeilnStDB.FieldByName(TeilnSt::Vorname).SetValue(runner.Vorname);
        TeilnStDB.FieldByName(TeilnSt::ChipNr).SetValue(IntToVar(runner.ChipNr));
        TeilnStDB.FieldByName(TeilnSt::MietChip).SetValue(runner.MietChip);
        TeilnStDB.Post();
        if (!isNew) UpdateChipNr(ChipDB, TeilnStDB);
        ++(isNew ? TeilnStCounts.Inserts : TeilnStCounts.Updates);
    }
}
