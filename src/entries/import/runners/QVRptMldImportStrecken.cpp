#include "entries/import/runners/QVRptMldImportStrecken.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/CSVWriter.h"
#include "data/export/QVExportCSV.h"
#include "data/rules/Strecken.h"
#include "data/rules/names/NamedRecords.h"
#include "data/rules/names/VakantClub.h"
#include "entries/import/XMLImportIOFEntryRelay.h"
#include "entries/import/clubs/ClubLineImport.h"

// A line begins as that of a team does, with start number and entry id.
static constexpr int RunnerField = 4;
static constexpr int AdressField = RunnerField + TRunnerFields::Count;

// Of his team. Older files end before them.
static constexpr int ClubField = AdressField + AdressFieldCount;
static constexpr int KatField = ClubField + 1; // number and name
static constexpr int StBezField = KatField + 2;
static constexpr int TeamField = StBezField + 1; // only from XML: its place in the list

// Both commands read the same XML lists. What the import of entries keeps of a team is known here,
// and the other way round.
static std::vector<TImportLine> LegsOf(const TImportLine& team) {
    const QStringList teamFields = team.Texts(TeamFeld::ClubTexts + 1, 1) +
                                   team.Texts(TeamFeld::KatNr, 2) + team.Texts(TeamFeld::StBez, 1);
    std::vector<TImportLine> lines;
    int field = TeamFeld::FirstRunnerXML;
    for (; !TRunnerFields(team, field).IsEnd; field += TRunnerFields::Count) {
        lines.emplace_back(JoinFields(team.Texts(1, RunnerField - 1) +
                                      team.Texts(field, TRunnerFields::Count) +
                                      QStringList(AdressFieldCount) + teamFields));
    }
    return lines;
}

TQVRptMldImportStreckenForm::TQVRptMldImportStreckenForm(QWidget* owner)
    : TQVRptMldImportStreckenForm(owner, "QVRptMldImportStreckenForm",
                                  {"Laeufernamen importieren", Command, 2150}) {
    HasFixedColumns = true;
}

TQVRptMldImportStreckenForm::TQVRptMldImportStreckenForm(QWidget* owner, const char* name,
                                                         const TImportInfo& info)
    : TOLRptImportBaseForm(owner, name, info) {
    txImportResult = "Laeufers";
    HasEntries = true;
}

void TQVRptMldImportStreckenForm::InitImportOptions() {
    if (ImportHandler.ImportIdentField.isEmpty()) ImportHandler.ImportIdentField = Teiln::StartNr;
    ImportHandler.ImportAction = iaUpdate;
    AsksReplaced = IsOwnList();
}

void TQVRptMldImportStreckenForm::CloseTables() {
    staffeln_.reset();
    TOLRptImportBaseForm::CloseTables();
}

void TQVRptMldImportStreckenForm::InitImport() {
    staffeln_.emplace(Daten());
    adressen_ = {};
    TeilnStAdrCounts = {};
    StartNrFehlerList = ChipNrFehlerList = {};
}

QString TQVRptMldImportStreckenForm::GetCSVColumns() const {
    return CSVLabels({"Stnr", "Melde Id"}) + LoadExportCSVLabelTeilnSt({}, true) +
           LoadExportCSVLabelTeam();
}

std::unique_ptr<TXMLImport> TQVRptMldImportStreckenForm::CreateXMLImport() {
    auto reader = std::make_unique<TXMLImportIOFEntryRelay>(XMLFolder(), AktWK()->ChipSystem);
    reader->IsLegs = true;
    return reader;
}

// --- Whose runners they are ---

void TQVRptMldImportStreckenForm::AddSigns(const TImportLine& line, TTeamSigns& signs) {
    signs.AddRunner(SignsOf(TRunnerFields(line, RunnerField), TeilnStDB));
    signs.IsOwn = line.IsOwn();
    signs.StartNr = line.Int(TeamFeld::StartNr);
    signs.EntryIdNr = line.Int(TeamFeld::EntryIdNr);
    signs.StBez = AsStored(TeilnDB.FieldByName(Teiln::StBez), line.Text(StBezField));
    const QString club = line.Text(ClubField);
    if (!club.isEmpty() && !IsVakantName(club)) {
        signs.ClubNr = FindNamedClub(ClubDB, -1, {}, club).value_or(TTeamSigns::NotHere);
    }
    if (!line.Texts(KatField, 2).join(QString()).isEmpty()) {
        signs.KatNr = FindNamedKat(KatDB, line.Int(KatField), line.Text(KatField + 1), {})
                          .value_or(TTeamSigns::NotHere);
    }
}

// Teams without any number are told apart by their legs: each has a first one.
TQVRptMldImportStreckenForm::TFileTeams TQVRptMldImportStreckenForm::ReadTeams() {
    TFileTeams teams;
    QHash<QString, int> places, legs;
    for (qsizetype i = IsXMLImport() ? 0 : 1; i < Zeilen.size(); ++i) {
        const TImportLine line = Split(Zeilen[i]);
        const QStringList numbers = line.Texts(TeamFeld::StartNr, 2);
        QString key = line.Text(TeamField);
        if (!IsXMLImport()) {
            key = (numbers + line.Texts(ClubField, 4)).join(';');
            const QString leg = key + '/' + QString::number(TRunnerFields(line, RunnerField).LNr());
            if (numbers.join(QString()).isEmpty()) key += '/' + QString::number(legs[leg]++);
        }
        if (!places.contains(key)) {
            places[key] = static_cast<int>(teams.Signs.size());
            teams.Signs.emplace_back(TTeamSigns());
            teams.Runners.emplace_back();
            teams.Placed.emplace_back();
        }
        teams.OfLine.push_back(places[key]);
        AddSigns(line, *teams.Signs[places[key]]);
        teams.Runners[places[key]].emplace_back(line, RunnerField);
    }
    return teams;
}

std::vector<TImportLine> TQVRptMldImportStreckenForm::FormerLines(TLastTeam team) const {
    if (!entries_ || !entries_->All().contains(team)) return OwnLines(team);
    return LegsOf(entries_->Team(team));
}

std::vector<TImportLine> TQVRptMldImportStreckenForm::OwnLines(TLastTeam team) const {
    if (!lastLines_) return {};
    const auto found = lastLines_->All().find(team);
    if (found == lastLines_->All().end()) return {};
    return {found->second.begin(), found->second.end()};
}

std::map<TLastTeam, TTeamSigns> TQVRptMldImportStreckenForm::FormerSigns() {
    std::map<TLastTeam, TTeamSigns> signs;
    if (!lastLines_) return signs;
    for (const auto* known : {&lastLines_->All(), &entries_->All()}) {
        for (const auto& [team, lines] : *known) {
            if (signs.contains(team)) continue;
            for (const TImportLine& line : FormerLines(team)) AddSigns(line, signs[team]);
        }
    }
    return signs;
}

void TQVRptMldImportStreckenForm::BeforeImport() {
    lines_.clear();
    lastLines_.reset();
    entries_.reset();
    if (!IsOwnList()) {
        lastLines_.emplace(Daten().aktWKVerz, Command, Info.ReportId);
        entries_.emplace(Daten().aktWKVerz, TLastEntries::XMLCommand, true, TeilnStDB);
    }
    fileTeams_ = ReadTeams();
    finder_.Begin(std::exchange(fileTeams_.Signs, {}), FormerSigns());
}

// --- The lines ---

void TQVRptMldImportStreckenForm::ImportLine(const TImportLine& line) {
    TryLine(line.Raw(), "Laeufer wurde nicht importiert", [&] {
        const std::vector<int>& teams = fileTeams_.OfLine;
        const int fileTeam = teams.at(ImportAnz - 1);
        if (finder_.Find(fileTeam) == TTeamFinder::ttWithdrawn) {
            const bool isFirst =
                std::ranges::find(teams, fileTeam) - teams.begin() == ImportAnz - 1;
            if (isFirst) {
                const int place = finder_.LastOf(fileTeam).IdNr;
                TellWithdrawn(*this, TeilnDB, ClubDB, place, line.Text(ClubField));
            }
            ++ImportUpdates;
            return;
        }
        if (!KatDB.Locate(Kat::KatNr, TeilnDB.FieldByName(Teiln::KatNr).Value())) {
            Reject("Kategorie unbekannt");
        }
        const int team = TeilnDB.FieldByName(Teiln::IdNr).AsInteger();
        const TLastTeam last = finder_.FormerOf(fileTeam) ? finder_.LastOf(fileTeam) : 0;
        WriteRunner(line, last);
        if (lastLines_) lines_[{last, team}].push_back(line);
    });
}

// Lists from elsewhere address it to their runner, whom the desk may call otherwise by now.
static TImportLine AddressedTo(const TDataSet& runner, const TImportLine& line) {
    if (line.IsOwn() || !line.States(AdressField)) return line;
    QStringList fields = line.Texts(1, line.Count());
    fields[AdressField - 1] = runner.FieldByName(TeilnSt::Name).AsString();
    fields[AdressField] = runner.FieldByName(TeilnSt::Vorname).AsString();
    return TImportLine::Of(line.Raw(), fields);
}

// With the first line of a team all its runners get their places.
void TQVRptMldImportStreckenForm::WriteRunner(const TImportLine& line, TLastTeam last) {
    const int index = ImportAnz - 1, team = fileTeams_.OfLine.at(index);
    const std::vector<TRunnerFields>& runners = fileTeams_.Runners.at(team);
    TRunnerWriter writer(KatDB, TeilnDB, TeilnStDB, *staffeln_, adressen_, *this,
                         TeamText(TeilnDB, ClubDB), runners);
    std::vector<TPlacedRunner>& placed = fileTeams_.Placed.at(team);
    if (placed.empty()) {
        std::vector<TRunnerFields> former;
        for (const TImportLine& other : FormerLines(last)) former.emplace_back(other, RunnerField);
        placed = writer.Place(former.empty() ? std::nullopt : std::optional(former));
    }
    const auto before =
        std::count(fileTeams_.OfLine.begin(), fileTeams_.OfLine.begin() + index, team);
    const TPlacedRunner& runner = placed.at(before);
    const std::optional<bool> isNew = writer.Write(runner);
    if (isNew) UpdateChipNr(ChipDB, TeilnStDB);
    ++(isNew == true ? ImportInserts : ImportUpdates);
    if (!isNew && !writer.FindHim(runner)) return;
    ImportAdresse(AddressedTo(TeilnStDB, NewsOfAddress(line, last)), AdressField,
                  TeilnStDB.FieldByName(TeilnSt::AdressIdNr), AdressDB, TeilnStAdrCounts, *this);
    UpdateOtherRecord(TLaeufer(TeilnStDB), TeilnStDB, nullptr);
}

// All of it for who has none: another list may have cost him his.
TImportLine TQVRptMldImportStreckenForm::NewsOfAddress(const TImportLine& line,
                                                       TLastTeam team) const {
    if (TeilnStDB.FieldByName(TeilnSt::AdressIdNr).IsNull()) return line;
    const TRunnerSigns his = SignsOf(TRunnerFields(line, RunnerField), TeilnStDB);
    for (const TImportLine& last : OwnLines(team)) {
        const TRunnerSigns former = SignsOf(TRunnerFields(last, RunnerField), TeilnStDB);
        if (Compare(former, his)) return line.NewsSince(last);
    }
    return line;
}

QString TQVRptMldImportStreckenForm::WayOut(const QString& reason) const {
    const QStringList teamIsMissing{"Startnummer unbekannt", "Melde Id unbekannt"};
    return teamIsMissing.contains(reason) ? "Importieren Sie zuerst die Meldungen." : QString();
}

void TQVRptMldImportStreckenForm::KeepLines() {
    for (const auto& [teams, runners] : lines_) {
        const auto& [last, team] = teams;
        QStringList lines;
        for (const TImportLine& runner :
             WithFormer(runners, OwnLines(last), RunnerField, team, TeilnStDB)) {
            lines += runner.Joined();
        }
        lastLines_->Keep(last.IdNr > 0 ? last : team, lines);
        if (entries_->All().contains(last)) entries_->KeepRunners(last, team, runners, RunnerField);
    }
    SaveLastLines(*lastLines_);
    SaveLastLines(*entries_);
}

void TQVRptMldImportStreckenForm::AfterImport() {
    if (lastLines_) KeepLines();
    RunSteps(1, [this](int) { adressen_.Follow(TeilnStDB, *staffeln_, *this); });
    StartNrFehlerList = DuplicateStartNrs(TeilnDB);
    ChipNrFehlerList = DuplicateChipNrs(TeilnStDB);
}

void TQVRptMldImportStreckenForm::WriteTotals() {
    WriteCountLine("Teilnehmer-Adressen", TeilnStAdrCounts);
    ReportWriter.WriteLeer();
}

void TQVRptMldImportStreckenForm::WriteWarnings() {
    WriteTitel("Warnungen");
    WriteNumberList("Staffeln: doppelte Startnummern", StartNrFehlerList);
    WriteNumberList("Doppelte Chipnummern", ChipNrFehlerList);
}
