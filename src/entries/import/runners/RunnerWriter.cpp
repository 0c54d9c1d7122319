#include "entries/import/runners/RunnerWriter.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/rules/ClubDetails.h"
#include "entries/rules/XtraLaeufer.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

static constexpr int NotFound = -1;

TRunnerIdentity RunnerIdentityOf(const TRunnerFields& runner, const TDataSet& teilnStDB) {
    return TRunnerIdentity({AsStored(teilnStDB.FieldByName(TeilnSt::Name), runner.Name),
                            AsStored(teilnStDB.FieldByName(TeilnSt::Vorname), runner.Vorname),
                            runner.ChipNr.value_or(0)},
                           runner.LNr(), runner.DBIdNr.value_or(QString()),
                           runner.IOFIdNr.value_or(QString()));
}

TRunnerWriter::TRunnerWriter(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB,
                             TStaffelTables& staffeln, IImportProtokoll& protokoll,
                             const QString& team, std::span<const TRunnerFields> runners)
    : katDB_(katDB),
      teilnStDB_(teilnStDB),
      staffeln_(staffeln),
      protokoll_(protokoll),
      teamIdNr_(teilnDB.FieldByName(Teiln::IdNr).AsInteger()),
      teamText_(team),
      runners_(runners) {
    for (const TRunnerFields& runner : runners) {
        if (!RejectionReason(runner)) listedRunners_.push_back(RunnerIdentityOf(runner, teilnStDB));
    }
    teilnStDB_.SetRange({teamIdNr_}, {teamIdNr_});
}

TRunnerWriter::~TRunnerWriter() {
    TryChanges(teilnStDB_, [this] {
        teilnStDB_.Cancel();
        teilnStDB_.CancelRange();
    });
}

void TRunnerWriter::SetFormerRunners(std::vector<TRunnerFields> former) {
    formerRunners_ = std::move(former);
    for (const TRunnerFields& runner : formerRunners_) {
        formerIdentities_.push_back(RunnerIdentityOf(runner, teilnStDB_));
    }
    hasFormer_ = true;
}

int TRunnerWriter::LastLeg() const {
    return std::min(katDB_.FieldByName(Kat::AnzL).AsInteger(), MaxLegs);
}

bool TRunnerWriter::HasXtras(int leg) const {
    return IsInRange(leg, 1, LastLeg()) && katDB_.FieldByName(Kat::Xtra(leg)).AsBoolean();
}

const char* TRunnerWriter::RejectionReason(const TRunnerFields& runner) const {
    if (!IsInRange(runner.Leg, 1, LastLeg())) return "Strecke des Laeufers fehlt oder ist falsch";
    const bool isXtra = runner.XtraNr > 0;
    if (isXtra && (!HasXtras(runner.Leg) || runner.XtraNr >= LNrsPerLeg))
        return "Fehler Xtra-Laeufer";
    return nullptr;
}

// --- Who is who ---

TRunnerWriter::TRunners TRunnerWriter::StoredRunners() {
    TRunners here;
    for (TRecordReader record(teilnStDB_, TRunnerIdentity::Fields); record.Next();) {
        here.emplace_back(record);
    }
    return here;
}

// Namesakes are told by id or card, and somebody who runs twice by his legs.
static std::tuple<TLikeness, bool, bool> MatchScore(const TRunnerIdentity& a,
                                                    const TRunnerIdentity& b) {
    const TLikeness likeness = Compare(a, b);
    const bool isName = likeness == lkSameName;
    return {likeness, isName && HaveSameIdOrChip(a, b), isName && a.LNr == b.LNr};
}

// Which of them he is: not one whom somebody else of the list fits better.
int TRunnerWriter::Find(const TRunnerIdentity& he, const TRunners& others) const {
    int found = NotFound;
    std::tuple<TLikeness, bool, bool> surest;
    for (int i = 0; i < std::ssize(others); ++i) {
        const auto its = MatchScore(he, others[i]);
        const auto fitsBetter = [&](const TRunnerIdentity& mate) {
            return MatchScore(mate, others[i]) > its;
        };
        if (std::get<TLikeness>(its) == lkNone || its <= surest ||
            std::ranges::any_of(listedRunners_, fitsBetter)) {
            continue;
        }
        surest = its;
        found = i;
    }
    return found;
}

int TRunnerWriter::FindInFormerList(const TRunnerIdentity& he) const {
    if (!he.HasNoName()) return Find(he, formerIdentities_);
    const auto isSame = [&](const TRunnerIdentity& its) {
        return its.HasNoName() && its.LNr == he.LNr;
    };
    const auto its = std::ranges::find_if(formerIdentities_, isSame);
    return its == formerIdentities_.end() ? NotFound
                                          : static_cast<int>(its - formerIdentities_.begin());
}

// Returns the place of a new runner in `here`, or None. The first of these that is there counts:
// the place of the runner who had this leg in the former list, the leg itself if it is free, the
// place of another runner who has gone from the list. Runners whom the desk has entered stay.
int TRunnerWriter::FindReplacedRunner(const TRunnerIdentity& he, const TRunners& here) const {
    const auto isOwn = [&](const TRunnerIdentity& one) { return one.LNr == he.LNr; };
    int found = NotFound;
    std::tuple<bool, bool, bool> best;
    for (int i = 0; i < std::ssize(here); ++i) {
        const TRunnerIdentity& one = here[i];
        // Extra runners are replaced on their leg.
        const bool isLeg = one.Leg() == he.Leg();
        if (!isLeg && (one.LNr != one.Leg() || he.LNr != he.Leg())) continue;
        const int former = Find(one, formerIdentities_);
        const bool isGone = former != NotFound,
                   hadLeg = isGone && formerIdentities_[former].LNr == he.LNr;
        const bool isFree = isOwn(one) && (one.HasNoName() || !hasFormer_);
        const auto isHe = [&](const TRunnerIdentity& its) { return Find(its, here) == i; };
        if (!(isGone || isFree) || std::ranges::any_of(listedRunners_, isHe)) continue;
        const std::tuple its(hadLeg, isOwn(one), isLeg);
        if (found != NotFound && its <= best) continue;
        best = its;
        found = i;
    }
    return found;
}

// --- Their places ---

bool TRunnerWriter::NeedsReordering(const TRunners& here) const {
    return !hasFormer_ || std::ranges::any_of(listedRunners_, [&](const TRunnerIdentity& he) {
        const int former = Find(he, formerIdentities_), place = Find(he, here);
        return (former != NotFound && formerIdentities_[former].Leg() != he.Leg()) ||
               (place != NotFound && here[place].Leg() > LastLeg());
    });
}

void TRunnerWriter::ApplyListOrder() {
    const TRunners before = StoredRunners();
    if (!NeedsReordering(before)) return;
    TRunners here = before;
    for (const TRunnerIdentity& he : listedRunners_) {
        const int place = Find(he, here);
        if (place == NotFound || here[place].Leg() == he.Leg()) continue;
        if (!teilnStDB_.FindKey({teamIdNr_, here[place].LNr})) continue;
        SwapLaeufer(staffeln_, teilnStDB_.FieldByName(TeilnSt::IdNr).AsInteger(), he.LNr);
        teilnStDB_.Refresh();
        here = StoredRunners();
    }
    for (std::size_t i = 0; i < std::min(here.size(), before.size()); ++i) {
        const auto text = [](const TRunnerIdentity& one) {
            return (one.Name + ' ' + one.Vorname).trimmed();
        };
        if (here[i].Key == before[i].Key) continue;
        LogChange(here[i].LNr, "Laeufers", "Geaendert", text(before[i]) + " -> " + text(here[i]));
    }
}

void TRunnerWriter::MatchTeamToKat() {
    for (teilnStDB_.First(); !teilnStDB_.Eof(); teilnStDB_.Next()) {
        const auto [leg, xtraNr] = SplitLNr(teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger());
        const bool hasPlace = leg <= LastLeg() && (xtraNr == 0 || HasXtras(leg));
        if (!hasPlace && !TeilnStLeer(teilnStDB_)) {
            protokoll_.LogLoss("Laeufers", PersonText(teilnStDB_));
        }
    }
    if (!staffeln_.Teiln.Locate(Teiln::IdNr, teamIdNr_)) return;
    staffeln_.MatchTeamToKat(katDB_);
    teilnStDB_.Refresh();
}

void TRunnerWriter::PrepareTeam() {
    ApplyListOrder(); // whoever stays must not be on a leg that goes
    MatchTeamToKat();
    ApplyListOrder(); // also on the legs that have come
}

void TRunnerWriter::LogChange(int lNr, const char* kind, const char* what, const QString& item) {
    if (teamText_.isEmpty()) return;
    protokoll_.LogChange(kind, what, teamText_ + " / " + LegText(lNr) + ": " + item);
}

// --- What belongs to one of them ---

static std::optional<TRunnerFields> ChangedFields(const TRunnerFields& runner,
                                                  const TRunnerFields& former) {
    TRunnerFields news = runner;
    news.HasOnlyChanges = true;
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

bool TRunnerWriter::Write(const TRunnerFields& runner) {
    // Refuses a substitute even if the desk has entered him in the team. The desk's data stay.
    if (const char* const reason = RejectionReason(runner)) Reject(reason);
    const TRunnerIdentity he = RunnerIdentityOf(runner, teilnStDB_);
    const int former = FindInFormerList(he);
    std::optional<TRunnerFields> news = runner;
    if (former != NotFound) news = ChangedFields(runner, formerRunners_[former]);
    if (!news) return false;
    const TRunners here = StoredRunners();
    int place = Find(he, here);
    if (place == NotFound)
        place = former != NotFound ? Find(formerIdentities_[former], here)
                                   : FindReplacedRunner(he, here);
    if (place != NotFound) {
        news->Leg = here[place].Leg();
        news->XtraNr = SplitLNr(here[place].LNr).XtraNr;
    } else if (const bool isLeg = teilnStDB_.FindKey({teamIdNr_, he.LNr});
               isLeg || former != NotFound) {
        QString item = (runner.Name + ' ' + runner.Vorname).trimmed();
        if (news->ChipNr.value_or(0) > 0)
            item += ", " + MLText("Chipnr") + ' ' + QString::number(*news->ChipNr);
        const QString here = isLeg ? PersonText(teilnStDB_) + ' ' : QString();
        if (!he.HasNoName())
            LogChange(he.LNr, "Laeufers", KeptDeskChangeText, here + '(' + item + ')');
        return false;
    }
    WriteFields(*news);
    return true;
}

bool TRunnerWriter::IsCurrentRunner(const TRunnerFields& runner) const {
    const TRunnerIdentity here(teilnStDB_), signs = RunnerIdentityOf(runner, teilnStDB_);
    return Compare(signs, here) || (signs.HasNoName() && here.IsNobody());
}

void TRunnerWriter::WriteFields(const TRunnerFields& runner) {
    const bool isXtra = runner.XtraNr > 0;
    const int lNr = runner.LNr();
    if (isXtra) CheckXtras(teilnStDB_, runner.Leg, lNr); // with those that are missing below him
    if (!teilnStDB_.FindKey({teamIdNr_, lNr})) Reject("Laeufer wurde nicht importiert");
    const TPersonKey former(teilnStDB_);
    const QString formerText = PersonText(teilnStDB_);
    const bool isHe = runner.HasOnlyChanges || runner.Name.isEmpty() || IsCurrentRunner(runner);
    // One that stands with nobody was entered for whoever comes.
    const QVariant adresse = teilnStDB_.FieldByName(TeilnSt::AdressIdNr).Value();
    const bool isLeft = !isHe && !adresse.isNull() && !TRunnerIdentity(teilnStDB_).HasNoName();
    const bool isShared = isLeft && IsAdresseShared(teilnStDB_);
    teilnStDB_.Edit();
    if (isLeft) teilnStDB_.FieldByName(TeilnSt::AdressIdNr).Clear();
    SetFields(runner, isHe);
    // Without a name of its own the place would count as free.
    if (isXtra && TeilnStLeer(teilnStDB_)) {
        teilnStDB_.FieldByName(TeilnSt::Name).SetValue("N.N. - " + MLText("Xtra"));
    }
    RenameAdresse(staffeln_.Adress, teilnStDB_);
    teilnStDB_.Post();
    if (isLeft && !isShared && staffeln_.Adress.Locate(Adress::IdNr, adresse)) {
        staffeln_.Adress.Delete();
        protokoll_.LogLoss("Teilnehmer-Adressen", formerText);
    }
    if (HasXtras(runner.Leg) && UpdateDuplicateRecord(former, teilnStDB_, nullptr)) {
        teilnStDB_.Refresh();
    }
    const QString now = PersonText(teilnStDB_);
    if (now != formerText) LogChange(lNr, "Laeufers", "Geaendert", formerText + " -> " + now);
    const int chipNr = TPersonKey(teilnStDB_).ChipNr;
    if (chipNr == former.ChipNr) return;
    const auto text = [](int number) { return number > 0 ? QString::number(number) : "-"; };
    LogChange(lNr, "Chips", "Geaendert", now + ": " + text(former.ChipNr) + " -> " + text(chipNr));
}

// What a file leaves out stays as it is. But somebody new doesn't inherit it from the former one.
void TRunnerWriter::SetFields(const TRunnerFields& runner, bool isHe) {
    const auto field = [this](const char* name) -> TField& { return teilnStDB_.FieldByName(name); };
    // Nor has anybody of our own lists another first name than they say.
    const TField& name = field(TeilnSt::Name);
    const bool isRenamed = runner.IsFromOwnExport && !runner.Name.isEmpty() &&
                           AsStored(name, runner.Name) != name.AsString();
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
    SetChip(runner, isHe);
}

// A rented card stays with its place, unless our own list says that another one is rented there, or
// has it with somebody else of the team. Nor does another program know with which card somebody has
// run.
void TRunnerWriter::SetChip(const TRunnerFields& runner, bool isHe) {
    TField& chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr);
    TField& mietChip = teilnStDB_.FieldByName(TeilnSt::MietChip);
    const int own = chipNr.AsInteger();
    const bool hasNumber = runner.ChipNr.value_or(-1) > 0;
    const bool isOther = hasNumber && runner.ChipNr != own;
    const auto hasOwn = [&](const TRunnerFields& mate) { return mate.ChipNr == own; };
    const bool isGivenUp =
        runner.IsFromOwnExport && runner.ChipNr && runner.ChipNr != own &&
        ((isOther && runner.MietChip == true) || std::ranges::any_of(runners_, hasOwn));
    if (mietChip.AsBoolean() && own > 0 && !isGivenUp) {
        if (isOther) LogKeptChip(teilnStDB_, *runner.ChipNr, KeptRentedChipText, protokoll_);
        return;
    }
    const bool isChanged = own > 0 && (isOther || !isHe) && !runner.IsFromOwnExport;
    if (isChanged &&
        staffeln_.Chip.Locate(Chip::IdNr, teilnStDB_.FieldByName(TeilnSt::IdNr).Value())) {
        if (isOther) LogKeptChip(teilnStDB_, *runner.ChipNr, KeptReadChipText, protokoll_);
        return;
    }
    if (!isHe || runner.ChipNr || (runner.MietChip == true && !mietChip.AsBoolean())) {
        chipNr.SetValue(IntToVar(runner.ChipNr.value_or(-1)));
    }
    if (!isHe || runner.MietChip || (hasNumber && !runner.IsFromOwnExport)) {
        mietChip.SetValue(runner.MietChip.value_or(false));
    }
}
