#include "entries/import/TeamImport.h"

#include "data/competition/ExtraFelder.h"
#include "data/rules/StaffelTexte.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/import/RunnerPlaces.h"
#include "entries/import/TeamSigns.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "imports/StatedFields.h"
#include "tables/dataset/RecordReader.h"

#include <set>

// --- Teams ---

void EditTeam(TKarteiTable& teilnDB, bool isNew) {
    if (!isNew) return teilnDB.Edit();
    teilnDB.Append();
    InitTeilnRec(teilnDB);
}

void PostTeam(TKarteiTable& teilnDB) {
    if (teilnDB.State() == dsInsert) return PostNumbered(teilnDB);
    teilnDB.Post();
}

QString TeamText(TDataSet& teilnDB, TDataSet& clubDB) {
    return GetStaffelText(teilnDB, clubDB).simplified();
}

void SetTeamFields(TDataSet& teilnDB, const TImportLine& line) {
    const TStatedFields stated(teilnDB, line);
    stated.Int(Teiln::StartNr, TeamFeld::StartNr);
    stated.Int(Teiln::EntryIdNr, TeamFeld::EntryIdNr);
    stated.Int(Teiln::StBlock, TeamFeld::StBlock);
    stated.Text(Teiln::StBez, TeamFeld::StBez);
    for (int i = 0; i < 3; ++i) {
        stated.Int(TeamExtraFields[i], TeamFeld::Num1 + i);
        stated.Text(TeamExtraFields[3 + i], TeamFeld::Text1 + i);
    }
    stated.IsX(Teiln::AKKen, TeamFeld::AKKen);
    if (line.IsX(TeamFeld::Bezahlt)) teilnDB.FieldByName(Teiln::Bezahlt).SetValue(true);
}

// --- Runners ---

TRunnerFields::TRunnerFields(const TImportLine& line, int first) {
    enum { fLeg = 1, fXtraNr, fName, fVorname, fJgg, fSex, fStart, fZiel, fZeit, fNCKen };
    enum { fChip = 11, fMiet, fDBId, fIOFId };
    const auto number = [&](int field) {
        return line.States(first + field) ? std::optional(line.Int(first + field)) : std::nullopt;
    };
    const auto text = [&](int field) {
        return line.States(first + field) ? std::optional(line.Text(first + field)) : std::nullopt;
    };
    Leg = line.Int(first + fLeg);
    XtraNr = std::max(line.Int(first + fXtraNr), 1) - 1;
    Name = line.Text(first + fName);
    Vorname = line.Text(first + fVorname);
    IsOwn = line.IsOwn();
    DBIdNr = text(fDBId);
    IOFIdNr = text(fIOFId);
    Jgg = number(fJgg);
    ChipNr = number(fChip);
    if (!line.Text(first + fSex).isEmpty()) Maennlich = !line.IsF(first + fSex);
    if (!line.Text(first + fMiet).isEmpty()) MietChip = line.IsX(first + fMiet);
    Start = line.Text(first + fStart);
    Ziel = line.Text(first + fZiel);
    Zeit = line.Text(first + fZeit);
    NCKen = line.Text(first + fNCKen);
    IsEnd = std::ranges::all_of(std::array<int, 5>{fLeg, fName, fVorname, fJgg, fChip},
                                [&](int field) { return line.Text(first + field).isEmpty(); });
}

std::vector<TRunnerFields> RunnersOf(const TImportLine& line, int first) {
    std::vector<TRunnerFields> runners;
    for (int field = first;; field += TRunnerFields::Count) {
        TRunnerFields runner(line, field);
        if (runner.IsEnd) return runners;
        runners.push_back(std::move(runner));
    }
}

static QString RunnerKey(const TRunnerFields& runner) {
    return RunnerKey(runner.Name, runner.Vorname);
}

// Him, or somebody with whom he shares a name or an id: names are corrected. Another id is another
// person.
static bool IsSame(const TRunnerFields& a, const TRunnerFields& b) {
    const auto ids = [&](auto TRunnerFields::*id) {
        return std::pair((a.*id).value_or(QString()), (b.*id).value_or(QString()));
    };
    for (const auto& [id, other] : {ids(&TRunnerFields::DBIdNr), ids(&TRunnerFields::IOFIdNr)}) {
        if (!id.isEmpty() && !other.isEmpty()) return id == other;
    }
    return (!a.Name.isEmpty() && a.Name == b.Name) ||
           (!a.Vorname.isEmpty() && a.Vorname == b.Vorname);
}

std::optional<TRunnerFields> NewsOf(const TRunnerFields& runner,
                                    std::span<const TRunnerFields> former) {
    const TRunnerFields* before = nullptr;
    for (const TRunnerFields& other : former) {
        if (other.Leg != runner.Leg) continue;
        if (RunnerKey(other) == RunnerKey(runner)) {
            before = &other;
            break;
        }
        if (!before && other.XtraNr == runner.XtraNr && IsSame(other, runner)) before = &other;
    }
    if (!before) return runner;
    TRunnerFields news = runner;
    news.IsNews = true;
    bool isAny = false;
    const auto keepNews = [&](auto TRunnerFields::*field) {
        using TValue = std::remove_cvref_t<decltype(news.*field)>;
        if (news.*field == before->*field) news.*field = TValue();
        isAny = isAny || news.*field != TValue();
    };
    keepNews(&TRunnerFields::Name);
    keepNews(&TRunnerFields::Vorname);
    keepNews(&TRunnerFields::DBIdNr);
    keepNews(&TRunnerFields::IOFIdNr);
    keepNews(&TRunnerFields::Jgg);
    keepNews(&TRunnerFields::Maennlich);
    keepNews(&TRunnerFields::ChipNr);
    keepNews(&TRunnerFields::MietChip);
    return isAny ? std::optional(news) : std::nullopt;
}

QString PersonText(const TDataSet& teilnStDB) {
    return (teilnStDB.FieldByName(TeilnSt::Name).AsString() + ' ' +
            teilnStDB.FieldByName(TeilnSt::Vorname).AsString())
        .trimmed();
}

TRunnerWriter::TRunnerWriter(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB,
                             TStaffelTables& staffeln, IImportProtokoll& protokoll,
                             const QString& team)
    : katDB_(katDB),
      teilnStDB_(teilnStDB),
      chipDB_(staffeln.Chip),
      protokoll_(protokoll),
      team_(teilnDB.FieldByName(Teiln::IdNr).AsInteger()),
      teamText_(team) {
    teilnStDB_.SetRange({team_}, {team_});
    AdjustLaeufer(staffeln);
}

void TRunnerWriter::AdjustLaeufer(TStaffelTables& staffeln) {
    const int anzL = katDB_.FieldByName(Kat::AnzL).AsInteger();
    const auto hasPlace = [&](int lNr) {
        const auto [leg, xtraNr] = SplitLNr(lNr);
        return leg <= anzL && (xtraNr == 0 || katDB_.FieldByName(Kat::Xtra(leg)).AsBoolean());
    };
    for (; !teilnStDB_.Eof(); teilnStDB_.Next()) {
        const int lNr = teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger();
        if (!hasPlace(lNr) && !TeilnStLeer(teilnStDB_)) {
            protokoll_.TellLoss("Laeufers", PersonText(teilnStDB_));
        }
    }
    if (!staffeln.Teiln.Locate(Teiln::IdNr, team_)) return;
    staffeln.AdjustLaeufer(katDB_);
    teilnStDB_.Refresh();
}

TRunnerWriter::~TRunnerWriter() {
    TryChanges(teilnStDB_, [this] {
        teilnStDB_.Cancel();
        for (const auto& [leg, lNr] : highestXtra_) CheckXtras(teilnStDB_, leg, lNr);
        teilnStDB_.CancelRange();
    });
}

// Names are corrected, and people marry: somebody else has both names of his own, and another id.
bool TRunnerWriter::IsSamePerson(const TRunnerFields& runner) const {
    const auto isStored = [&](const char* name, const QString& text) {
        const TField& field = teilnStDB_.FieldByName(name);
        return text.isEmpty() ||
               field.AsString().compare(AsStored(field, text), Qt::CaseInsensitive) == 0;
    };
    const auto hasId = [&](const char* name, const std::optional<QString>& id) {
        return id && !id->isEmpty() && isStored(name, *id);
    };
    return isStored(TeilnSt::Name, runner.Name) || isStored(TeilnSt::Vorname, runner.Vorname) ||
           hasId(TeilnSt::DBIdNr, runner.DBIdNr) || hasId(TeilnSt::IOFIdNr, runner.IOFIdNr);
}

void TRunnerWriter::KeepPlaces(std::span<TRunnerFields> runners) const {
    std::vector<TRunnerHere> here;
    TRecordReader record(teilnStDB_, TRunnerHere::Fields);
    while (record.Next()) {
        here.push_back(TRunnerHere::Of([&](int field) { return record.Value(field); }));
    }
    std::vector<TRunnerFields> stored(runners.begin(), runners.end());
    for (TRunnerFields& runner : stored) {
        runner.Name = AsStored(teilnStDB_.FieldByName(TeilnSt::Name), runner.Name);
        runner.Vorname = AsStored(teilnStDB_.FieldByName(TeilnSt::Vorname), runner.Vorname);
    }
    ::KeepPlaces(stored, std::move(here));
    for (std::size_t i = 0; i < runners.size(); ++i) runners[i].XtraNr = stored[i].XtraNr;
}

void TellKeptChip(const TDataSet& teilnStDB, int chipNr, const char* reason,
                  IImportProtokoll& protokoll) {
    protokoll.WriteErrorLine(PersonText(teilnStDB) + ": " +
                                 teilnStDB.FieldByName(TeilnSt::ChipNr).AsString() + " (" +
                                 QString::number(chipNr) + ')',
                             reason);
}

// The program's own files say all that there is to say, and what they leave out stays. Another file
// may put somebody else into the place: he doesn't inherit what it doesn't know of him.
void TRunnerWriter::SetFields(const TRunnerFields& runner) {
    const auto field = [this](const char* name) -> TField& { return teilnStDB_.FieldByName(name); };
    const bool keeps = runner.IsOwn || runner.IsNews || IsSamePerson(runner);
    const QString former = PersonText(teilnStDB_);
    const int formerChip = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
    // Nobody has a first name, nor has anybody of our own lists another one than they say.
    const TField& name = field(TeilnSt::Name);
    const bool isOther = !runner.Name.isEmpty() && AsStored(name, runner.Name) != name.AsString() &&
                         (runner.IsOwn || (!runner.IsNews && RunnerKey(runner).isEmpty()));
    if (!runner.Name.isEmpty()) field(TeilnSt::Name).SetValue(runner.Name);
    if (isOther || !runner.Vorname.isEmpty()) field(TeilnSt::Vorname).SetValue(runner.Vorname);
    if (!keeps || runner.DBIdNr) field(TeilnSt::DBIdNr).SetValue(runner.DBIdNr.value_or(QString()));
    if (!keeps || runner.IOFIdNr) {
        field(TeilnSt::IOFIdNr).SetValue(runner.IOFIdNr.value_or(QString()));
    }
    if (!keeps || runner.Jgg) {
        const int jgg = runner.Jgg.value_or(-1);
        field(TeilnSt::Jgg).SetValue(jgg < 0 ? QVariant() : ExpandYear2(jgg));
    }
    if (runner.Maennlich) field(TeilnSt::Maennlich).SetValue(*runner.Maennlich);
    SetChip(runner, keeps);
    if (former != PersonText(teilnStDB_)) {
        Tell("Laeufers", "Geaendert", former + " -> " + PersonText(teilnStDB_));
    }
    const int chip = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
    if (chip == formerChip) return;
    const auto text = [](int chipNr) { return chipNr > 0 ? QString::number(chipNr) : "-"; };
    Tell("Chips", "Geaendert",
         PersonText(teilnStDB_) + ": " + text(formerChip) + " -> " + text(chip));
}

// Of the runner whom the table stands on: "12 OLG Altdorf 1 / 2: Meier Anna -> Huber Eva".
void TRunnerWriter::Tell(const char* kind, const char* what, const QString& item) {
    if (teamText_.isEmpty()) return;
    const int lNr = teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger();
    protokoll_.TellChange(kind, what, teamText_ + " / " + LegText(lNr) + ": " + item);
}

// --- Only the news ---

// Him or, where the desk has corrected his name, whoever shares one with him in his place.
bool TRunnerWriter::FindHim(const TRunnerFields& runner) {
    const QString key = RunnerKey(runner);
    std::optional<int> place;
    TRecordReader record(teilnStDB_, QStringList{TeilnSt::LNr, TeilnSt::Name, TeilnSt::Vorname});
    while (record.Next()) {
        const QString its = RunnerKey(record.Value(1).toString(), record.Value(2).toString());
        if (key.isEmpty() || its != key) continue;
        const int lNr = record.Value(0).toInt();
        // He may have an extra runner's record too, which comes first.
        if (!place || SplitLNr(lNr).Leg == runner.Leg) place = lNr;
    }
    if (place) return teilnStDB_.FindKey({team_, *place});
    return teilnStDB_.FindKey({team_, runner.LNr()}) && !TeilnStLeer(teilnStDB_) &&
           IsSamePerson(runner);
}

void TRunnerWriter::TellKept(const TRunnerFields& runner) {
    const QString his = (runner.Name + ' ' + runner.Vorname).trimmed();
    if (!FindHim(runner)) {
        if (!RunnerKey(runner).isEmpty() && teilnStDB_.FindKey({team_, runner.LNr()})) {
            Tell("Laeufers", StaysHere, PersonText(teilnStDB_) + " (" + his + ')');
        }
        return;
    }
    if (SplitLNr(teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger()).Leg != runner.Leg) {
        Tell("Laeufers", StaysHere, PersonText(teilnStDB_) + " (" + LegText(runner.Leg) + ')');
    }
    const int chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
    if (runner.ChipNr.value_or(-1) <= 0 || runner.ChipNr == chipNr) return;
    Tell("Chips", StaysHere,
         PersonText(teilnStDB_) + ": " + (chipNr > 0 ? QString::number(chipNr) : "-") + " (" +
             QString::number(*runner.ChipNr) + ')');
}

std::optional<bool> TRunnerWriter::WriteNews(const TRunnerFields& runner,
                                             std::span<const TRunnerFields> former) {
    std::optional<TRunnerFields> news = NewsOf(runner, former);
    if (news && !news->IsNews) return Write(*news);
    if (!news || !FindHim(runner)) {
        TellKept(runner);
        return {};
    }
    const auto [leg, xtraNr] = SplitLNr(teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger());
    news->Leg = leg;
    news->XtraNr = xtraNr;
    return Write(*news);
}

// A card that was handed out at the desk is one that no file knows of, unless the program itself
// has written there that another one is rented. Nor does another program know with which card
// somebody has run. Both stay when somebody else takes the place.
void TRunnerWriter::SetChip(const TRunnerFields& runner, bool isSame) {
    TField& chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr);
    TField& mietChip = teilnStDB_.FieldByName(TeilnSt::MietChip);
    const bool isRented = mietChip.AsBoolean() && chipNr.AsInteger() > 0;
    const bool hasNumber = runner.ChipNr.value_or(-1) > 0;
    const bool isOther = hasNumber && runner.ChipNr != chipNr.AsInteger();
    if (isRented && !(runner.IsOwn && runner.MietChip == true && isOther)) {
        if (isOther) TellKeptChip(teilnStDB_, *runner.ChipNr, RentedChipStays, protokoll_);
        return;
    }
    const bool isChanged = chipNr.AsInteger() > 0 && (isOther || !isSame) && !runner.IsOwn;
    if (isChanged && chipDB_.Locate(Chip::IdNr, teilnStDB_.FieldByName(TeilnSt::IdNr).Value())) {
        if (isOther) TellKeptChip(teilnStDB_, *runner.ChipNr, ReadChipStays, protokoll_);
        return;
    }
    if (!isSame || runner.ChipNr || (runner.MietChip == true && !mietChip.AsBoolean())) {
        chipNr.SetValue(IntToVar(runner.ChipNr.value_or(-1)));
    }
    if (!isSame || runner.MietChip || (hasNumber && !runner.IsOwn)) {
        mietChip.SetValue(runner.MietChip.value_or(false));
    }
}

bool TRunnerWriter::Write(const TRunnerFields& runner) {
    const int anzL = std::min(katDB_.FieldByName(Kat::AnzL).AsInteger(), MaxLegs);
    if (!IsInRange(runner.Leg, 1, anzL)) Reject("Strecke des Laeufers fehlt oder ist falsch");
    const bool isXtra = runner.XtraNr > 0;
    if (isXtra &&
        (!katDB_.FieldByName(Kat::Xtra(runner.Leg)).AsBoolean() || runner.XtraNr >= LNrsPerLeg)) {
        Reject("Fehler Xtra-Laeufer");
    }
    const int lNr = runner.LNr();
    std::optional<TLaeufer> former;
    if (teilnStDB_.FindKey({team_, lNr})) {
        former.emplace(teilnStDB_);
        teilnStDB_.Edit();
    } else if (isXtra) {
        AppendTeilnSt(teilnStDB_, team_, lNr);
    } else {
        Reject("Laeufer wurde nicht importiert");
    }

    SetFields(runner);
    // Without a name of its own the place would count as free.
    if (isXtra && TeilnStLeer(teilnStDB_)) {
        teilnStDB_.FieldByName(TeilnSt::Name).SetValue("N.N. - " + MLText("Xtra"));
    }
    const bool isNew = teilnStDB_.State() == dsInsert;
    if (isNew) {
        PostNumbered(teilnStDB_);
    } else {
        teilnStDB_.Post();
        if (UpdateOtherRecord(*former, teilnStDB_, nullptr)) teilnStDB_.Refresh();
    }
    if (isXtra) highestXtra_[runner.Leg] = std::max(highestXtra_[runner.Leg], lNr);
    return isNew;
}

// A read card is one record or several.
static void RenumberCard(TKarteiTable& chipDB, int runner, int chipNr) {
    if (!chipDB.Locate(Chip::IdNr, runner)) return;
    for (; !chipDB.Eof() && chipDB.FieldByName(Chip::IdNr).AsInteger() == runner; chipDB.Next()) {
        if (chipDB.FieldByName(Chip::ChipNr).Value() == chipNr) continue;
        chipDB.Edit();
        chipDB.FieldByName(Chip::ChipNr).SetValue(chipNr);
        chipDB.Post();
    }
}

void UpdateChipNr(TKarteiTable& chipDB, const TKarteiTable& teilnStDB) {
    const int chipNr = teilnStDB.FieldByName(TeilnSt::ChipNr).AsInteger();
    if (chipNr <= 0) return;
    const QString failure = TryImport("Fehlerhafte Chipnr.", [&] {
        RenumberCard(chipDB, teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger(), chipNr);
        UpdateOtherRecord(TLaeufer(teilnStDB), teilnStDB, &chipDB);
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
    for (TRecordReader team(teilnDB, QStringList{Teiln::StartNr, Teiln::ClubNr}); team.Next();) {
        if (team.Value(1) != BckClubNr) numbers.push_back(team.Value(0).toInt());
    }
    return Duplicates(std::move(numbers));
}

// Who counts on a leg with extra runners has two records, and one card.
QStringList DuplicateChipNrs(TDataSet& teilnStDB) {
    std::set<int> listed;
    for (const auto& [team, runners] : SortAllTeilnSt(teilnStDB)) {
        for (const TTeilnStZeile& runner : runners) listed.insert(runner.IdNr);
    }
    std::vector<int> numbers;
    TRecordReader runner(teilnStDB, QStringList{TeilnSt::IdNr, TeilnSt::ChipNr});
    while (runner.Next()) {
        if (listed.contains(runner.Value(0).toInt())) numbers.push_back(runner.Value(1).toInt());
    }
    return Duplicates(std::move(numbers));
}
