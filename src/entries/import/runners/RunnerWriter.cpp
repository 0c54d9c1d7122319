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

TRunnerIdentity IdentityInStoredForm(const TRunnerFields& runner, const TDataSet& teilnStDB) {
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
        if (!RejectionReason(runner))
            listedRunners_.push_back(IdentityInStoredForm(runner, teilnStDB));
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
        formerIdentities_.push_back(IdentityInStoredForm(runner, teilnStDB_));
    }
    hasFormer_ = true;
}

int TRunnerWriter::LastLeg() const {
    return std::min(katDB_.FieldByName(Kat::AnzL).AsInteger(), MaxLegs);
}

bool TRunnerWriter::AllowsXtras(int leg) const {
    return IsInRange(leg, 1, LastLeg()) && katDB_.FieldByName(Kat::Xtra(leg)).AsBoolean();
}

const char* TRunnerWriter::RejectionReason(const TRunnerFields& runner) const {
    if (!IsInRange(runner.Leg, 1, LastLeg())) return "Strecke des Laeufers fehlt oder ist falsch";
    const bool isXtra = runner.XtraNr > 0;
    if (isXtra && (!AllowsXtras(runner.Leg) || runner.XtraNr >= LNrsPerLeg))
        return "Fehler Xtra-Laeufer";
    return nullptr;
}

bool TRunnerWriter::IsSecondOnLeg(const TRunnerIdentity& runner) const {
    const auto isEntered = [](const TRunnerIdentity& each) {
        return !each.HasNoName() || each.ChipNr > 0;
    };
    const auto first = std::ranges::find_if(listedRunners_, [&](const TRunnerIdentity& listed) {
        return listed.LNr == runner.LNr && isEntered(listed);
    });
    return isEntered(runner) && first != listedRunners_.end() && *first != runner;
}

// --- Who is who ---

TRunnerWriter::TRunners TRunnerWriter::ReadStoredRunners() {
    TRunners stored;
    for (TRecordReader record(teilnStDB_); record.Next();) {
        stored.emplace_back(record);
    }
    return stored;
}

// Persons with the same name are distinguished by id or card. A person who runs twice is matched by
// leg.
static std::tuple<TLikeness, bool, bool> MatchScore(const TRunnerIdentity& a,
                                                    const TRunnerIdentity& b) {
    const TLikeness likeness = LikenessOf(a, b);
    const bool isName = likeness == lkSameName;
    return {likeness, isName && AreSameByIdOrChip(a, b), isName && a.LNr == b.LNr};
}

// Returns the index of the runner in `others` who is most like `runner`, or NotFound. Skips runners
// who are more like another runner of the imported line.
int TRunnerWriter::Find(const TRunnerIdentity& runner, const TRunners& others) const {
    int found = NotFound;
    std::tuple<TLikeness, bool, bool> bestScore;
    for (int i = 0; i < std::ssize(others); ++i) {
        const auto score = MatchScore(runner, others[i]);
        const auto fitsBetter = [&](const TRunnerIdentity& mate) {
            return MatchScore(mate, others[i]) > score;
        };
        if (std::get<TLikeness>(score) == lkNone || score <= bestScore ||
            std::ranges::any_of(listedRunners_, fitsBetter)) {
            continue;
        }
        bestScore = score;
        found = i;
    }
    return found;
}

int TRunnerWriter::FindInFormerList(const TRunnerIdentity& runner) const {
    if (!runner.HasNoName()) return Find(runner, formerIdentities_);
    const auto isSame = [&](const TRunnerIdentity& former) {
        return former.HasNoName() && former.LNr == runner.LNr;
    };
    const auto former = std::ranges::find_if(formerIdentities_, isSame);
    return former == formerIdentities_.end() ? NotFound
                                             : static_cast<int>(former - formerIdentities_.begin());
}

// Returns the index of the record that a new runner takes over, or NotFound. Never replaces a
// runner whom users have entered in this program. Takes the first that exists of:
// - the record of the runner who had this leg in the last import
// - the record of this leg if nobody is entered there
// - the record of another runner who was in the last import, but not in this one
int TRunnerWriter::FindReplacedRunner(const TRunnerIdentity& runner, const TRunners& stored) const {
    const auto hasSameLNr = [&](const TRunnerIdentity& candidate) {
        return candidate.LNr == runner.LNr;
    };
    int found = NotFound;
    std::tuple<bool, bool, bool> best;
    for (int i = 0; i < std::ssize(stored); ++i) {
        const TRunnerIdentity& candidate = stored[i];
        // The first runner on the leg may have a card, but no name yet.
        if (candidate.HasNoName() && candidate.ChipNr > 0 && IsSecondOnLeg(runner)) continue;
        // Extra runners don't change legs. So skips a record of another leg if its runner or the
        // new one is an extra runner.
        const bool isLeg = candidate.Leg() == runner.Leg();
        if (!isLeg && (candidate.LNr != candidate.Leg() || runner.LNr != runner.Leg())) continue;
        const int former = Find(candidate, formerIdentities_);
        const bool isGone = former != NotFound,
                   hadLeg = isGone && formerIdentities_[former].LNr == runner.LNr;
        const bool isFree = hasSameLNr(candidate) && (candidate.HasNoName() || !hasFormer_);
        const auto keepsRecord = [&](const TRunnerIdentity& listed) {
            return Find(listed, stored) == i;
        };
        if (!(isGone || isFree) || std::ranges::any_of(listedRunners_, keepsRecord)) continue;
        const std::tuple priority(hadLeg, hasSameLNr(candidate), isLeg);
        if (found != NotFound && priority <= best) continue;
        best = priority;
        found = i;
    }
    return found;
}

// --- Their places ---

bool TRunnerWriter::NeedsReordering(const TRunners& stored) const {
    return !hasFormer_ || std::ranges::any_of(listedRunners_, [&](const TRunnerIdentity& runner) {
        const int former = Find(runner, formerIdentities_), place = Find(runner, stored);
        return (former != NotFound && formerIdentities_[former].Leg() != runner.Leg()) ||
               (place != NotFound && stored[place].Leg() > LastLeg());
    });
}

void TRunnerWriter::ApplyListOrder() {
    const TRunners before = ReadStoredRunners();
    if (!NeedsReordering(before)) return;
    TRunners current = before;
    for (const TRunnerIdentity& runner : listedRunners_) {
        const int place = Find(runner, current);
        if (place == NotFound || current[place].Leg() == runner.Leg() || IsSecondOnLeg(runner))
            continue;
        if (!teilnStDB_.FindKey({teamIdNr_, current[place].LNr})) continue;
        SwapLaeuferAndUnusedChips(staffeln_, teilnStDB_.FieldByName(TeilnSt::IdNr).AsInteger(),
                                  runner.LNr);
        teilnStDB_.Refresh();
        current = ReadStoredRunners();
    }
    for (std::size_t i = 0; i < std::min(current.size(), before.size()); ++i) {
        const auto text = [](const TRunnerIdentity& runner) {
            return (runner.Name + ' ' + runner.Vorname).trimmed();
        };
        if (current[i].Key == before[i].Key) continue;
        LogChange(current[i].LNr, "Laeufers", "Geaendert",
                  text(before[i]) + " -> " + text(current[i]));
    }
}

void TRunnerWriter::AdjustTeamToKatAndLogLosses() {
    for (teilnStDB_.First(); !teilnStDB_.Eof(); teilnStDB_.Next()) {
        const auto [leg, xtraNr] = SplitLNr(teilnStDB_.FieldByName(TeilnSt::LNr).AsInteger());
        const bool hasPlace = leg <= LastLeg() && (xtraNr == 0 || AllowsXtras(leg));
        if (!hasPlace && !TeilnStLeer(teilnStDB_)) {
            protokoll_.LogDeletion("Laeufers", LastAndFirstName(teilnStDB_));
        }
    }
    if (!staffeln_.Teiln.Locate(Teiln::IdNr, teamIdNr_)) return;
    staffeln_.AdjustTeamToKat(katDB_);
    teilnStDB_.Refresh();
}

void TRunnerWriter::AdjustTeamToKatAndListOrder() {
    ApplyListOrder(); // first, to free legs that will be deleted
    AdjustTeamToKatAndLogLosses();
    ApplyListOrder(); // again, to use legs that were created
}

void TRunnerWriter::LogChange(int lNr, const char* kind, const char* what, const QString& item) {
    if (teamText_.isEmpty()) return;
    protokoll_.LogChange(kind, what, teamText_ + " / " + LegText(lNr) + ": " + item);
}

// --- The data of a runner ---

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
    // Rejects a runner for whose leg the class has no place, even if he is stored on another leg.
    if (const char* const reason = RejectionReason(runner)) Reject(reason);
    const TRunnerIdentity identity = IdentityInStoredForm(runner, teilnStDB_);
    const int former = FindInFormerList(identity);
    std::optional<TRunnerFields> news = runner;
    if (former != NotFound) news = ChangedFields(runner, formerRunners_[former]);
    if (!news) return false;
    const TRunners stored = ReadStoredRunners();
    int place = Find(identity, stored);
    if (place == NotFound)
        place = former != NotFound ? Find(formerIdentities_[former], stored)
                                   : FindReplacedRunner(identity, stored);
    if (place != NotFound) {
        news->Leg = stored[place].Leg();
        news->XtraNr = SplitLNr(stored[place].LNr).XtraNr;
    } else if (const bool isLeg = teilnStDB_.FindKey({teamIdNr_, identity.LNr});
               isLeg || former != NotFound) {
        // If the line has two runners on this leg, rejects the one who isn't stored yet, even if he
        // is the first.
        const auto isSecond = [&](const TRunnerIdentity& listed) {
            return listed.LNr == identity.LNr && IsSecondOnLeg(listed);
        };
        if (former == NotFound && std::ranges::any_of(listedRunners_, isSecond))
            Reject("Zwei Laeufer auf derselben Strecke");
        const QString item = NameAndChipNr(runner, news->ChipNr);
        const QString storedName = isLeg ? LastAndFirstName(teilnStDB_) + ' ' : QString();
        if (!identity.HasNoName())
            LogChange(identity.LNr, "Laeufers", KeptDeskChangeText, storedName + '(' + item + ')');
        return false;
    }
    StoreRunnerOrReject(*news);
    return true;
}

bool TRunnerWriter::IsCurrentRunner(const TRunnerFields& runner) const {
    const TRunnerIdentity current(teilnStDB_), identity = IdentityInStoredForm(runner, teilnStDB_);
    return LikenessOf(identity, current) || (identity.HasNoName() && current.IsNobody());
}

void TRunnerWriter::StoreRunnerOrReject(const TRunnerFields& runner) {
    const bool isXtra = runner.XtraNr > 0;
    const int lNr = runner.LNr();
    // Creates missing extra runners up to this one.
    if (isXtra) CheckXtras(teilnStDB_, runner.Leg, lNr);
    if (!teilnStDB_.FindKey({teamIdNr_, lNr})) Reject("Laeufer wurde nicht importiert");
    const TPersonKey former(teilnStDB_);
    const QString formerText = LastAndFirstName(teilnStDB_);
    const bool isSameRunner =
        runner.HasOnlyChanges || runner.Name.isEmpty() || IsCurrentRunner(runner);
    // If another runner takes the place, removes the former runner's address. But if the place had
    // no name, the address was entered for the new runner, and stays.
    const QVariant adresse = teilnStDB_.FieldByName(TeilnSt::AdressIdNr).Value();
    const bool isLeft =
        !isSameRunner && !adresse.isNull() && !TRunnerIdentity(teilnStDB_).HasNoName();
    const bool isShared = isLeft && IsAdresseSharedInTeam(teilnStDB_);
    teilnStDB_.Edit();
    if (isLeft) teilnStDB_.FieldByName(TeilnSt::AdressIdNr).Clear();
    SetFields(runner, isSameRunner);
    // Enters "N.N." for an extra runner without data. Otherwise his record would count as unused.
    if (isXtra && TeilnStLeer(teilnStDB_)) {
        teilnStDB_.FieldByName(TeilnSt::Name).SetValue("N.N. - " + MLText("Xtra"));
    }
    RenameAdresse(staffeln_.Adress, teilnStDB_);
    teilnStDB_.Post();
    if (isLeft && !isShared && staffeln_.Adress.Locate(Adress::IdNr, adresse)) {
        staffeln_.Adress.Delete();
        protokoll_.LogDeletion("Teilnehmer-Adressen", formerText);
    }
    if (AllowsXtras(runner.Leg) && UpdateDuplicateRecord(former, teilnStDB_, nullptr)) {
        teilnStDB_.Refresh();
    }
    const QString newText = LastAndFirstName(teilnStDB_);
    if (newText != formerText)
        LogChange(lNr, "Laeufers", "Geaendert", formerText + " -> " + newText);
    const int chipNr = TPersonKey(teilnStDB_).ChipNr;
    if (chipNr == former.ChipNr) return;
    const auto text = [](int number) { return number > 0 ? QString::number(number) : "-"; };
    LogChange(lNr, "Chips", "Geaendert",
              newText + ": " + text(former.ChipNr) + " -> " + text(chipNr));
}

// If isSameRunner, values that the file lacks stay unchanged.
void TRunnerWriter::SetFields(const TRunnerFields& runner, bool isSameRunner) {
    const auto field = [this](const char* name) -> TField& { return teilnStDB_.FieldByName(name); };
    // Lists that this program has exported contain all names. So if the surname changes, the first
    // name is replaced too, even by an empty one.
    const TField& name = field(TeilnSt::Name);
    const bool isRenamed = runner.IsFromOwnExport && !runner.Name.isEmpty() &&
                           AsStored(name, runner.Name) != name.AsString();
    if (!runner.Name.isEmpty()) field(TeilnSt::Name).SetValue(runner.Name);
    if (!isSameRunner || isRenamed || !runner.Vorname.isEmpty()) {
        field(TeilnSt::Vorname).SetValue(runner.Vorname);
    }
    if (!isSameRunner || runner.DBIdNr)
        field(TeilnSt::DBIdNr).SetValue(runner.DBIdNr.value_or(QString()));
    if (!isSameRunner || runner.IOFIdNr) {
        field(TeilnSt::IOFIdNr).SetValue(runner.IOFIdNr.value_or(QString()));
    }
    if (!isSameRunner || runner.Jgg) {
        const int jgg = runner.Jgg.value_or(-1);
        field(TeilnSt::Jgg).SetValue(jgg < 0 ? QVariant() : ExpandYear2(jgg));
    }
    if (runner.Maennlich) field(TeilnSt::Maennlich).SetValue(*runner.Maennlich);
    SetOrKeepChip(runner, isSameRunner);
}

// Stores the runner's card number from the list. Keeps the stored card in two cases:
// - The stored card is rented. Exception: a list exported by this program can give the runner
//   another rented card, or give the stored card to a teammate.
// - The stored card was read, and another program has written the list. The runner may have started
//   with the stored card.
void TRunnerWriter::SetOrKeepChip(const TRunnerFields& runner, bool isSameRunner) {
    TField& chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr);
    TField& mietChip = teilnStDB_.FieldByName(TeilnSt::MietChip);
    const int storedNr = chipNr.AsInteger();
    const bool hasNumber = runner.ChipNr.value_or(-1) > 0;
    const bool isOther = hasNumber && runner.ChipNr != storedNr;
    const auto hasStoredNr = [&](const TRunnerFields& mate) { return mate.ChipNr == storedNr; };
    const bool isGivenUp =
        runner.IsFromOwnExport && runner.ChipNr && runner.ChipNr != storedNr &&
        ((isOther && runner.MietChip == true) || std::ranges::any_of(runners_, hasStoredNr));
    if (mietChip.AsBoolean() && storedNr > 0 && !isGivenUp) {
        if (isOther) LogKeptChip(teilnStDB_, *runner.ChipNr, KeptRentedChipText, protokoll_);
        return;
    }
    const bool isChanged = storedNr > 0 && (isOther || !isSameRunner) && !runner.IsFromOwnExport;
    if (isChanged &&
        staffeln_.Chip.Locate(Chip::IdNr, teilnStDB_.FieldByName(TeilnSt::IdNr).Value())) {
        if (isOther) LogKeptChip(teilnStDB_, *runner.ChipNr, KeptReadChipText, protokoll_);
        return;
    }
    if (!isSameRunner || runner.ChipNr || (runner.MietChip == true && !mietChip.AsBoolean())) {
        chipNr.SetValue(IntToVar(runner.ChipNr.value_or(-1)));
    }
    if (!isSameRunner || runner.MietChip || (hasNumber && !runner.IsFromOwnExport)) {
        mietChip.SetValue(runner.MietChip.value_or(false));
    }
}
