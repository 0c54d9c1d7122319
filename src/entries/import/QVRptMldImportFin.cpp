#include "entries/import/QVRptMldImportFin.h"

#include "imports/NamedRecords.h"
#include "imports/StatedFields.h"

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
    if (!FindNamedKat(KatDB, -1, line.Text(FinFeld::KatKurz), {})) Reject("Kategorie unbekannt");
}

std::vector<std::pair<int, TTeamSigns>> TRun::KnownSigns() {
    std::vector<std::pair<int, TTeamSigns>> teams;
    for (const TFinBlock& block : ReadFinBlocks(Zeilen)) {
        const TImportLine line = block.Team();
        if (!FindNamedKat(KatDB, -1, line.Text(FinFeld::KatKurz), {})) continue;
        const std::optional<int> clubNr = FindNamedClub(ClubDB, -1, {}, line.Text(FinFeld::Club));
        teams.emplace_back(TeamNumber(ImportHandler, line),
                           SignsOf(line, clubNr ? QVariant(*clubNr) : QVariant(), Runners(block)));
    }
    return teams;
}

void TRun::ImportCSVFile() {
    const std::vector<TFinBlock> blocks = ReadFinBlocks(Zeilen);
    RunSteps(static_cast<int>(blocks.size()), [&](int index) {
        ++ImportAnz;
        ImportBlock(blocks[index]);
    });
}

void TRun::ImportBlock(const TFinBlock& block) {
    static_assert(FinFeld::StartNr == TeamFeld::StartNr, "FindTeam reads it there");
    const TImportLine line = block.Team();
    std::vector<TRunnerFields> runners;
    TTeamFinder::TTarget target = TTeamFinder::ttUntouched;
    const bool isAccepted = TryLine(block.Text(), "Staffel wurde nicht importiert", [&] {
        if (!FindNamedKat(KatDB, -1, line.Text(FinFeld::KatKurz), {})) {
            ++KatCounts.Fehler;
            Reject("Kategorie unbekannt");
        }
        ++KatCounts.Updates;
        runners = Runners(block);
        if (!ClubImport->ImportClubName(line.Text(FinFeld::Club))) Reject("Verein unbekannt");
        target = FindTeam(line, runners);
        if (target != TTeamFinder::ttUntouched) WriteTeam(line, target == TTeamFinder::ttNew);
        ++(target == TTeamFinder::ttNew ? ImportInserts : ImportUpdates);
    });
    if (!isAccepted || target == TTeamFinder::ttUntouched) return;
    WriteRunners(runners, block.Text(), target == TTeamFinder::ttNew);
}

void TRun::WriteTeam(const TImportLine& line, bool isNew) {
    EditTeam(TeilnDB, isNew);
    const TStatedFields stated(TeilnDB, line);
    if (line.Int(FinFeld::StartNr) > 0) stated.Int(Teiln::StartNr, FinFeld::StartNr);
    stated.Text(Teiln::StBez, FinFeld::StBez);
    SetTeamKeys(line);
    SetStartgeld(line.Text(FinFeld::Startgeld), {}, false);
    PostTeam(TeilnDB);
}

// The format knows only name and chip. More runners than the class has legs are left out.
std::vector<TRunnerFields> TRun::Runners(const TFinBlock& block) {
    std::vector<TRunnerFields> runners;
    const int legs = std::min(block.RunnerCount(), KatDB.FieldByName(Kat::AnzL).AsInteger());
    for (int leg = 1; leg <= legs; ++leg) {
        const TFinRunner of = block.Runner(leg);
        TRunnerFields& runner = runners.emplace_back();
        runner.Leg = leg;
        runner.Name = of.Name;
        runner.Vorname = of.Vorname;
        if (of.ChipNr > 0) runner.ChipNr = of.ChipNr;
        if (of.MietChip) runner.MietChip = true;
    }
    return runners;
}
