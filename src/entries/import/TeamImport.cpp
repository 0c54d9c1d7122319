#include "entries/import/TeamImport.h"

#include "data/competition/ExtraFelder.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/NamedRecords.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "imports/StatedFields.h"
#include "tables/dataset/RecordReader.h"

#include <set>

// --- Teams ---

void EditOrAppendTeam(TKarteiTable& teilnDB, bool isNew) {
    if (!isNew) return teilnDB.Edit();
    teilnDB.Append();
    InitTeilnRec(teilnDB);
}

void PostTeam(TKarteiTable& teilnDB) {
    if (teilnDB.State() == dsInsert) return PostWithNewIdNr(teilnDB);
    teilnDB.Post();
}

// If this program has exported the list, tries the class's short name first. Users who have changed
// a team's class in the file may have kept the old class number.
std::optional<int> LocateKatOfTeam(TDataSet& katDB, const TImportLine& line) {
    const QString kurz = line.Text(TeamFeld::KatKurz);
    if (line.IsFromOwnExport()) {
        if (const std::optional<int> found = LocateKatByKurz(katDB, kurz)) return found;
    }
    return LocateNamedKat(katDB, line.Int(TeamFeld::KatNr), kurz, line.Text(TeamFeld::KatLang));
}

QString TeamText(TDataSet& teilnDB, TDataSet& clubDB) {
    return GetStartNrAndTeamBez(teilnDB, clubDB).simplified();
}

void SetStatedTeamFields(TDataSet& teilnDB, const TImportLine& line) {
    const TStatedFields stated(teilnDB, line);
    stated.WriteNumber(Teiln::StartNr, TeamFeld::StartNr);
    stated.WriteNumber(Teiln::EntryIdNr, TeamFeld::EntryIdNr);
    stated.WriteNumber(Teiln::StBlock, TeamFeld::StBlock);
    stated.WriteText(Teiln::StBez, TeamFeld::StBez);
    for (int i = 0; i < 3; ++i) {
        stated.WriteNumber(TeamExtraFields[i], TeamFeld::Num1 + i);
        stated.WriteText(TeamExtraFields[3 + i], TeamFeld::Text1 + i);
    }
    stated.WriteYesOrNo(Teiln::AKKen, TeamFeld::AKKen);
    if (line.IsYes(TeamFeld::Bezahlt)) teilnDB.FieldByName(Teiln::Bezahlt).SetValue(true);
}

// --- Runners ---

TRunnerFields::TRunnerFields(const TImportLine& line, int first) {
    enum { fLeg = 1, fXtraNr, fName, fVorname, fJgg, fSex, fStart, fZiel, fZeit, fNCKen };
    enum { fChip = CardField, fMiet, fDBId, fIOFId };
    const auto number = [&](int field) {
        return line.IsNumberStated(first + field) ? std::optional(line.Int(first + field))
                                                  : std::nullopt;
    };
    const auto text = [&](int field) {
        return line.OverwritesField(first + field) ? std::optional(line.Text(first + field))
                                                   : std::nullopt;
    };
    Leg = line.Int(first + fLeg);
    XtraNr = std::max(line.Int(first + fXtraNr), 1) - 1;
    Name = line.Text(first + fName);
    Vorname = line.Text(first + fVorname);
    IsFromOwnExport = line.IsFromOwnExport();
    DBIdNr = text(fDBId);
    IOFIdNr = text(fIOFId);
    Jgg = number(fJgg);
    ChipNr = number(fChip);
    Maennlich = line.Maennlich(first + fSex);
    MietChip = line.YesOrNo(first + fMiet);
    Start = line.Text(first + fStart);
    Ziel = line.Text(first + fZiel);
    Zeit = line.Text(first + fZeit);
    NCKen = line.Text(first + fNCKen);
    IsMissing = std::ranges::all_of(std::array<int, 5>{fLeg, fName, fVorname, fJgg, fChip},
                                    [&](int field) { return line.Text(first + field).isEmpty(); });
}

std::vector<TRunnerFields> RunnersOf(const TImportLine& line, int firstField) {
    std::vector<TRunnerFields> runners;
    // A line can have more runners than the file's head, but only if none of them is missing.
    for (int i = 0; i < CSVRunnersPerTeam || i == std::ssize(runners); ++i) {
        TRunnerFields runner(line, firstField + i * CSVColumnsPerRunner);
        if (!runner.IsMissing) {
            runners.push_back(std::move(runner));
        } else if (!line.IsFromOwnExport()) {
            break;
        }
    }
    return runners;
}

QString NameAndChipNr(const TRunnerFields& runner, std::optional<int> chipNr) {
    QStringList parts{(runner.Name + ' ' + runner.Vorname).trimmed()};
    if (chipNr > 0) parts += MLText("Chipnr") + ' ' + QString::number(*chipNr);
    parts.removeAll(QString());
    return parts.join(", ");
}

QString LastAndFirstName(const TDataSet& teilnStDB) {
    return (teilnStDB.FieldByName(TeilnSt::Name).AsString() + ' ' +
            teilnStDB.FieldByName(TeilnSt::Vorname).AsString())
        .trimmed();
}

void LogKeptChip(const TDataSet& teilnStDB, int rejectedChipNr, const char* reason,
                 IImportProtokoll& protokoll) {
    protokoll.WriteErrorLine(LastAndFirstName(teilnStDB) + ": " +
                                 teilnStDB.FieldByName(TeilnSt::ChipNr).AsString() + " (" +
                                 QString::number(rejectedChipNr) + ')',
                             reason);
}

void UpdateChipNr(TKarteiTable& chipDB, const TKarteiTable& teilnStDB) {
    const int runner = teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const int chipNr = teilnStDB.FieldByName(TeilnSt::ChipNr).AsInteger();
    if (chipNr <= 0) return;
    const QString failure = CatchRejection("Fehlerhafte Chipnr.", [&] {
        if (!chipDB.Locate(Chip::IdNr, runner)) return;
        for (; !chipDB.Eof() && chipDB.FieldByName(Chip::IdNr).AsInteger() == runner;
             chipDB.Next()) {
            if (chipDB.FieldByName(Chip::ChipNr).Value() == chipNr) continue;
            chipDB.Edit();
            chipDB.FieldByName(Chip::ChipNr).SetValue(chipNr);
            chipDB.Post();
        }
        UpdateDuplicateRecord(TPersonKey(teilnStDB), teilnStDB, &chipDB);
    });
    if (!failure.isEmpty()) Reject(failure);
}

// --- Afterwards ---

QStringList Duplicates(std::vector<int> numbers) {
    std::ranges::sort(numbers);
    QStringList duplicates;
    for (std::size_t i = 1; i < numbers.size(); ++i) {
        if (numbers[i] > 0 && numbers[i] == numbers[i - 1])
            duplicates += QString::number(numbers[i]);
    }
    return duplicates;
}

QStringList DuplicateStartNrs(TDataSet& teilnDB) {
    std::vector<int> numbers;
    for (TRecordReader team(teilnDB); team.Next();) {
        if (team[Teiln::ClubNr] != BckClubNr) numbers.push_back(team[Teiln::StartNr].toInt());
    }
    return Duplicates(std::move(numbers));
}

// On a leg with extra runners, one runner has two records with the same card. SortedRunnersByTeam()
// returns only one of them, so this card doesn't count as duplicate.
QStringList DuplicateChipNrs(TDataSet& teilnStDB) {
    std::set<int> listed;
    for (const auto& [team, runners] : SortedRunnersByTeam(teilnStDB)) {
        for (const TTeilnStZeile& runner : runners) listed.insert(runner.IdNr);
    }
    std::vector<int> numbers;
    for (TRecordReader runner(teilnStDB); runner.Next();) {
        if (listed.contains(runner[TeilnSt::IdNr].toInt()))
            numbers.push_back(runner[TeilnSt::ChipNr].toInt());
    }
    return Duplicates(std::move(numbers));
}
