#include "entries/import/runners/RunnerWriter.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/rules/ClubDetails.h"
#include "entries/rules/XtraLaeufer.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

TRunnerWriter::TRunnerWriter(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB,
                             TStaffelTables& staffeln, TAdressWechsel& adressen,
                             IImportProtokoll& protokoll, const QString& team,
                             std::span<const TRunnerFields> runners)
    : katDB_(katDB),
      teilnStDB_(teilnStDB),
      staffeln_(staffeln),
      adressen_(adressen),
      protokoll_(protokoll),
      team_(teilnDB.FieldByName(Teiln::IdNr).AsInteger()),
      teamText_(team),
      runners_(runners),
      signs_(SignsOf(runners, teilnStDB)) {
    teilnStDB_.SetRange({team_}, {team_});
}

TRunnerWriter::~TRunnerWriter() {
    TryChanges(teilnStDB_, [this] {
        teilnStDB_.Cancel();
        teilnStDB_.CancelRange();
    });
}

int TRunnerWriter::LastLeg() const {
    return std::min(katDB_.FieldByName(Kat::AnzL).AsInteger(), MaxLegs);
}

bool TRunnerWriter::HasXtras(int leg) const {
    return IsInRange(leg, 1, LastLeg()) && katDB_.FieldByName(Kat::Xtra(leg)).AsBoolean();
}

// --- Their places ---

// Nobody was on the legs that the last line doesn't have.
static void AddNobody(std::vector<TRunnerFields>& former, int lastLeg) {
    for (int leg = 1; leg <= lastLeg; ++leg) {
        if (std::ranges::find(former, leg, &TRunnerFields::Leg) != former.end()) continue;
        former.emplace_back().Leg = leg;
    }
}

std::vector<TPlacedRunner> TRunnerWriter::Place(std::optional<std::vector<TRunnerFields>> former) {
    if (former) {
        AddNobody(*former, LastLeg());
        for (const TRunnerFields& its : *former) saidChips_.insert(its.ChipNr.value_or(-1));
    }
    std::optional<std::vector<TRunnerSigns>> last;
    if (former) last = SignsOf(*former, teilnStDB_);
    if (last) NoteLeaving(*last);
    PutInOrder(last); // whoever stays must not be on a leg that goes
    AdjustLaeufer();
    const TTeamPlaces places = PutInOrder(last); // also on the legs that have come
    std::vector<TPlacedRunner> placed;
    for (std::size_t i = 0; i < runners_.size(); ++i) {
        const auto& [lNr, its] = places.Runners[i];
        TPlacedRunner& runner = placed.emplace_back(runners_[i], runners_[i].LNr());
        if (lNr != runner.ListLNr) {
            runner.Fields.Leg = SplitLNr(lNr).Leg;
            runner.Fields.XtraNr = SplitLNr(lNr).XtraNr;
        }
        if (its >= 0) runner.Former = (*former)[its];
    }
    if (last && !placed.empty()) TellMissing(*last, placed);
    return placed;
}

// A read card stays in its place.
void TRunnerWriter::NoteLeaving(const std::vector<TRunnerSigns>& former) {
    TRecordReader record(teilnStDB_,
                         TRunnerSigns::Fields + QStringList{TeilnSt::IdNr, TeilnSt::MietChip});
    const int idNr = static_cast<int>(TRunnerSigns::Fields.size());
    while (record.Next()) {
        const TRunnerSigns here(record);
        const auto likeness = [&](const TRunnerSigns& its) { return Compare(its, here); };
        const auto said = std::ranges::max_element(former, {}, likeness);
        if (said == former.end() || !likeness(*said)) continue;
        const auto isHe = [&](const TRunnerSigns& its) { return Compare(its, *said) >= lkKnown; };
        const int place = record.Value(idNr).toInt();
        const bool staysHere =
            std::ranges::any_of(signs_, isHe) || staffeln_.Chip.Locate(Chip::IdNr, place);
        if (!staysHere) {
            adressen_.Leave({*said, here.ChipNr, record.Value(idNr + 1).toBool(), place});
        }
    }
}

// Only the desk takes a runner out without another one.
void TRunnerWriter::TellMissing(const std::vector<TRunnerSigns>& former,
                                const std::vector<TPlacedRunner>& placed) {
    for (TRecordReader record(teilnStDB_, TRunnerSigns::Fields); record.Next();) {
        const TRunnerSigns here(record);
        const auto isHe = [&](const TRunnerSigns& its) { return Compare(its, here) != lkNone; };
        const auto isHis = [&](const TPlacedRunner& its) { return its.Fields.LNr() == here.LNr; };
        // On a leg with extra runners he may have two records.
        const bool isListed =
            std::ranges::any_of(placed, isHis) || std::ranges::any_of(signs_, isHe);
        if (!isListed && std::ranges::any_of(former, isHe)) {
            Tell(here.LNr, "Laeufers", "nicht mehr in der Liste, bleibt",
                 (here.Name + ' ' + here.Vorname).trimmed());
        }
    }
}

TTeamPlaces TRunnerWriter::PutInOrder(const std::optional<std::vector<TRunnerSigns>>& former) {
    std::vector<TRunnerSigns> here;
    TRecordReader record(teilnStDB_, TRunnerSigns::Fields);
    while (record.Next()) here.emplace_back(record);
    TTeamPlaces places = FindPlaces(signs_, former, here, stoodOn_);
    // The order of the desk doesn't fit into a class with fewer legs.
    for (std::size_t i = 0; i < runners_.size(); ++i) {
        const bool isGoing = SplitLNr(places.Runners[i].LNr).Leg > LastLeg();
        places.HasNewOrder = places.HasNewOrder || (isGoing && runners_[i].Leg <= LastLeg());
    }
    if (places.HasNewOrder) Reorder(places, here);
    return places;
}

void TRunnerWriter::Reorder(TTeamPlaces& places, const std::vector<TRunnerSigns>& here) {
    std::map<int, QString> names; // by LNr
    for (const TRunnerSigns& one : here) names[one.LNr] = (one.Name + ' ' + one.Vorname).trimmed();
    const std::map<int, QString> before = names;
    for (const auto& [lNr, other] : TakeLegsOfList(signs_, here, places)) {
        if (!names.contains(other)) CheckXtras(teilnStDB_, SplitLNr(other).Leg, other);
        Swap(lNr, other);
        for (const int its : {lNr, other}) stoodOn_.try_emplace(its, its);
        std::swap(stoodOn_[lNr], stoodOn_[other]);
        std::swap(names[lNr], names[other]);
    }
    if (names == before) return;
    teilnStDB_.Refresh();
    for (const auto& [lNr, former] : before) {
        if (names[lNr] == former) continue;
        Tell(lNr, "Laeufers", "Geaendert", former + " -> " + names[lNr]);
    }
}

// An extra runner's record has a result of its own, which stays where it is.
void TRunnerWriter::Swap(int lNr, int other) {
    TOwnTable& runners = staffeln_.TeilnSt;
    const auto find = [&](int its) {
        return runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team_, its});
    };
    const std::vector<TField*> result =
        runners.FieldList(Keys(TeilnSt::Ziel, TeilnSt::Zeit, TeilnSt::NCKen, TeilnSt::Gesagt));
    std::map<int, QVariantList> results;
    for (const int its : {other, lNr}) {
        if (!find(its)) return;
        results[its] = ValuesOf(result);
    }
    SwapLaeufer(staffeln_, runners.FieldByName(TeilnSt::IdNr).AsInteger(), other);
    for (const auto& [its, values] : results) {
        if (find(its) && ValuesOf(result) != values) runners.SetValues(result, values);
    }
}

void TRunnerWriter::AdjustLaeufer() {
    for (teilnStDB_.First(); !teilnStDB_.Eof(); teilnStDB_.Next()) {
        const auto [leg, xtraNr] = SplitLNr(teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger());
        const bool hasPlace = leg <= LastLeg() && (xtraNr == 0 || HasXtras(leg));
        if (!hasPlace && !TeilnStLeer(teilnStDB_)) {
            protokoll_.TellLoss("Laeufers", PersonText(teilnStDB_));
        }
    }
    if (!staffeln_.Teiln.Locate(Teiln::IdNr, team_)) return;
    staffeln_.AdjustLaeufer(katDB_);
    teilnStDB_.Refresh();
}

// --- Only the news ---

static std::optional<TRunnerFields> NewsOf(const TRunnerFields& runner,
                                           const TRunnerFields& former) {
    TRunnerFields news = runner;
    news.IsNews = true;
    bool isAny = false;
    const auto keepNews = [&](auto TRunnerFields::*field) {
        using TValue = std::remove_cvref_t<decltype(news.*field)>;
        if (news.*field == former.*field) news.*field = TValue();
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

std::optional<bool> TRunnerWriter::Write(const TPlacedRunner& runner) {
    if (!runner.Former) {
        const bool isNew = WriteFields(runner.Fields);
        TellLeg(runner);
        return isNew;
    }
    const bool isHe = FindHim(runner);
    const TRunnerSigns here(teilnStDB_);
    const bool isNamedSo = isHe && here.Key == SignsOf(runner.Fields, teilnStDB_).Key;
    // Nobody types ids: whoever was entered anew has none.
    TRunnerFields former = *runner.Former;
    if (isNamedSo && here.DBIdNr.isEmpty()) former.DBIdNr.reset();
    if (isNamedSo && here.IOFIdNr.isEmpty()) former.IOFIdNr.reset();
    const std::optional<TRunnerFields> news = NewsOf(runner.Fields, former);
    if (isHe) TellGoneChip(runner);
    if (news && isHe) return WriteFields(*news);
    TellKept(runner);
    return {};
}

// The desk may have corrected his name, or entered another one in his place.
bool TRunnerWriter::FindHim(const TPlacedRunner& runner) {
    if (!teilnStDB_.FindKey({team_, runner.Fields.LNr()})) return false;
    return IsHere(runner.Fields) || (runner.Former && IsHere(*runner.Former));
}

bool TRunnerWriter::IsHere(const TRunnerFields& runner) const {
    const TRunnerSigns here(teilnStDB_), signs = SignsOf(runner, teilnStDB_);
    return Compare(signs, here) || (signs.IsNobody() && here.IsLeer());
}

// That the list has him on another one.
void TRunnerWriter::TellLeg(const TPlacedRunner& runner) {
    if (SplitLNr(runner.ListLNr).Leg == runner.Fields.Leg) return;
    Tell("Laeufers", StaysHere, PersonText(teilnStDB_) + " (" + LegText(runner.ListLNr) + ')');
}

void TRunnerWriter::TellKept(const TPlacedRunner& runner) {
    const TRunnerFields& fields = runner.Fields;
    if (RunnerKey(fields.Name, fields.Vorname).isEmpty()) return;
    if (!FindHim(runner)) {
        const QString his = (fields.Name + ' ' + fields.Vorname).trimmed();
        if (!teilnStDB_.FindKey({team_, fields.LNr()})) return;
        return Tell("Laeufers", StaysHere, PersonText(teilnStDB_) + " (" + his + ')');
    }
    TellLeg(runner);
    const int chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
    if (fields.ChipNr.value_or(-1) <= 0 || fields.ChipNr == chipNr) return;
    Tell("Chips", StaysHere,
         PersonText(teilnStDB_) + ": " + (chipNr > 0 ? QString::number(chipNr) : "-") + " (" +
             QString::number(*fields.ChipNr) + ')');
}

// Who has taken his number out may want to rent a card. Some lists have no cards at all.
void TRunnerWriter::TellGoneChip(const TPlacedRunner& runner) {
    const int chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
    const auto hasChip = [](const TRunnerFields& its) { return its.ChipNr.has_value(); };
    if (runner.Fields.ChipNr || runner.Former->ChipNr != chipNr ||
        std::ranges::none_of(runners_, hasChip)) {
        return;
    }
    Tell("Chips", "nicht mehr in der Liste, bleibt",
         PersonText(teilnStDB_) + ": " + QString::number(chipNr));
}

void TRunnerWriter::Tell(const char* kind, const char* what, const QString& item) {
    Tell(teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger(), kind, what, item);
}

// "12 OLG Altdorf 1 / 2: Meier Anna -> Huber Eva"
void TRunnerWriter::Tell(int lNr, const char* kind, const char* what, const QString& item) {
    if (teamText_.isEmpty()) return;
    protokoll_.TellChange(kind, what, teamText_ + " / " + LegText(lNr) + ": " + item);
}

// --- What belongs to one of them ---

bool TRunnerWriter::WriteFields(const TRunnerFields& runner) {
    if (!IsInRange(runner.Leg, 1, LastLeg())) Reject("Strecke des Laeufers fehlt oder ist falsch");
    const bool isXtra = runner.XtraNr > 0;
    if (isXtra && (!HasXtras(runner.Leg) || runner.XtraNr >= LNrsPerLeg)) {
        Reject("Fehler Xtra-Laeufer");
    }
    const int lNr = runner.LNr();
    const bool isNew = !teilnStDB_.FindKey({team_, lNr});
    if (isXtra) CheckXtras(teilnStDB_, runner.Leg, lNr); // with those that are missing below him
    if (!teilnStDB_.FindKey({team_, lNr})) Reject("Laeufer wurde nicht importiert");
    const TLaeufer former(teilnStDB_);
    teilnStDB_.Edit();
    SetFields(runner);
    // Without a name of its own the place would count as free.
    if (isXtra && TeilnStLeer(teilnStDB_)) {
        teilnStDB_.FieldByName(TeilnSt::Name).SetValue("N.N. - " + MLText("Xtra"));
    }
    RenameAdresse(staffeln_.Adress, teilnStDB_);
    teilnStDB_.Post();
    if (HasXtras(runner.Leg) && UpdateOtherRecord(former, teilnStDB_, nullptr)) {
        teilnStDB_.Refresh();
    }
    return isNew;
}

// What a file leaves out stays as it is. But somebody new doesn't inherit it from the former one.
void TRunnerWriter::SetFields(const TRunnerFields& runner) {
    const auto field = [this](const char* name) -> TField& { return teilnStDB_.FieldByName(name); };
    const bool isHe = runner.IsNews || runner.Name.isEmpty() || IsHere(runner);
    const TField& name = field(TeilnSt::Name);
    const bool isNamedSo = AsStored(name, runner.Name) == name.AsString();
    // Our own list of teams has no addresses, and "Wim" may only be "Willi" there, as in any list
    // that has him with the same card. Whoever else has that surname lives there too.
    const bool isCorrected =
        runner.IsOwn || HaveSameId(SignsOf(runner, teilnStDB_), TRunnerSigns(teilnStDB_));
    if (!isHe && !(isNamedSo && isCorrected)) adressen_.Replace(teilnStDB_);
    const bool replaces = !isHe && !TRunnerSigns(teilnStDB_).IsNobody();
    const QString former = PersonText(teilnStDB_);
    const int formerChip = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
    // Nor has anybody of our own lists another first name than they say.
    const bool isRenamed = runner.IsOwn && !runner.Name.isEmpty() && !isNamedSo;
    if (!runner.Name.isEmpty()) field(TeilnSt::Name).SetValue(runner.Name);
    if (!isHe || isRenamed || !runner.Vorname.isEmpty()) {
        field(TeilnSt::Vorname).SetValue(runner.Vorname);
    }
    if (!isHe || runner.DBIdNr) field(TeilnSt::DBIdNr).SetValue(runner.DBIdNr.value_or(QString()));
    if (!isHe || runner.IOFIdNr) {
        field(TeilnSt::IOFIdNr).SetValue(runner.IOFIdNr.value_or(QString()));
    }
    if (!isHe || runner.Jgg) {
        const int jgg = runner.Jgg.value_or(-1);
        field(TeilnSt::Jgg).SetValue(jgg < 0 ? QVariant() : ExpandYear2(jgg));
    }
    if (runner.Maennlich) field(TeilnSt::Maennlich).SetValue(*runner.Maennlich);
    SetChip(runner, isHe, replaces);
    if (former != PersonText(teilnStDB_)) {
        Tell("Laeufers", "Geaendert", former + " -> " + PersonText(teilnStDB_));
    }
    const int chip = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
    if (chip == formerChip) return;
    const auto text = [](int chipNr) { return chipNr > 0 ? QString::number(chipNr) : "-"; };
    Tell("Chips", "Geaendert",
         PersonText(teilnStDB_) + ": " + text(formerChip) + " -> " + text(chip));
}

// A card that was handed out at the desk is one that no file knows of, unless the program itself
// has written there that another one is rented, or has this one with somebody else of the team:
// people exchange names, and leave the cards where they are. Nor does another program know with
// which card somebody has run. Both stay when somebody else takes the place, unless he replaces
// whoever had rented it and has one of his own: not one that the list had before in that team.
void TRunnerWriter::SetChip(const TRunnerFields& runner, bool isSame, bool replaces) {
    TField& chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr);
    TField& mietChip = teilnStDB_.FieldByName(TeilnSt::MietChip);
    const int own = chipNr.AsInteger();
    const bool hasNumber = runner.ChipNr.value_or(-1) > 0;
    const bool isOther = hasNumber && runner.ChipNr != own;
    const auto hasOwn = [&](const TRunnerFields& mate) { return mate.ChipNr == own; };
    const bool isElsewhere = runner.ChipNr && runner.ChipNr != own && // with a mate
                             std::ranges::any_of(runners_, hasOwn);
    const bool isGivenUp = (replaces && isOther && !saidChips_.contains(*runner.ChipNr)) ||
                           (runner.IsOwn && (isElsewhere || (isOther && runner.MietChip == true)));
    if (mietChip.AsBoolean() && own > 0 && !isGivenUp) {
        const int place = teilnStDB_.FieldByName(TeilnSt::IdNr).AsInteger();
        const bool mayFollow = adressen_.KeepsRented(place, runner.ChipNr.value_or(-1));
        if (isOther && !mayFollow) {
            TellKeptChip(teilnStDB_, *runner.ChipNr, RentedChipStays, protokoll_);
        }
        return;
    }
    const bool isChanged = own > 0 && (isOther || !isSame) && !runner.IsOwn;
    if (isChanged &&
        staffeln_.Chip.Locate(Chip::IdNr, teilnStDB_.FieldByName(TeilnSt::IdNr).Value())) {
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
