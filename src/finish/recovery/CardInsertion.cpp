#include "finish/recovery/CardInsertion.h"

#include "data/race/RaceReader.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardLog.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/ManualDecision.h"
#include "finish/cards/SameCard.h"
#include "framework/tabledb/DBKeys.h"

namespace {

TInsertedCard BuildRejection(const QString& text, int idNr = -1) {
    TInsertedCard refused{text, {}};
    refused.Stored.IdNr = idNr;
    return refused;
}

constexpr char IsThere[] = "!!! Chip ist schon vorhanden";

// Returns why the mode refuses the card, or an empty text.
QString ModeRejection(TInsertMode mode, const std::optional<TChipSatz>& former,
                      const TChipSatz& card) {
    if (mode == TInsertMode::InsertOnly && former) return IsThere;
    if (mode != TInsertMode::UpdateOnly && mode != TInsertMode::UpdateIfNewer) return {};
    if (!former) return "!!! Chip ist noch nicht vorhanden";
    if (mode == TInsertMode::UpdateIfNewer && former->LeseZeit >= card.LeseZeit) {
        return "!!! Vorhandener Chip wurde nicht ueberschrieben";
    }
    return {};
}

// Returns whether a runner with `value` in `field` exists, but his team doesn't.
bool LocateRunnerOfMissingTeam(TCardTables& db, const char* field, int value) {
    return value > 0 && db.TeilnSt.Locate(field, value) && !db.Locate(db.IdNr());
}

// Returns false for reserve runners, whose IdNrs are reused after their cards are assigned.
bool LocateOutsideReserve(TCardTables& db, int idNr) {
    return db.Locate(idNr) && !db.IsReserve();
}

std::pair<int, int> LocateAndReadTeamAndLeg(TCardTables& db, int idNr) {
    if (!db.Locate(idNr)) return {-1, -1};
    return {db.Teiln.FieldByName(Teiln::IdNr).AsInteger(), GetTeilnStLNr(db.TeilnSt)};
}

QVariant LocateAndReadChipNrOrThrow(TCardTables& db, int idNr) {
    db.LocateOrThrow(idNr);
    return db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value();
}

// Returns the teammate who has run with this runner's card, or -1 if nothing suggests that.
int FindMateWhoRanWithCard(TCardTables& db, int idNr, TChipSatz card) {
    const auto hasRun = [&](int runner) {
        const std::optional<TChipSatz> stored = db.LocateAndLoadCard(runner);
        return stored && IsRealRun(db, *stored);
    };
    const int chipNr = LocateAndReadChipNrOrThrow(db, idNr).toInt();
    // If the runner is entered with another card number, `card` isn't his own card.
    const bool isOtherNumber = chipNr > 0 && chipNr != card.ChipNr;
    if (isOtherNumber || hasRun(idNr)) return -1;
    db.Check(card);
    if (!card.IsFehlstempel) return -1;
    const int leg = GetTeilnStLNr(db.TeilnSt);
    const int team = db.Teiln.FieldByName(Teiln::IdNr).AsInteger();
    for (const TTeilnStZeile& mate : RunnersOfTeam(db, team)) {
        const int mateLeg = SplitLNr(mate.LNr).Leg;
        if (mateLeg == leg || hasRun(mate.IdNr)) continue;
        db.LocateOrThrow(mate.IdNr);
        db.Check(card);
        // If the first punch is before the teammate's start, the teammate can't have made it. Then
        // the card's own runner has run with the teammate's map.
        const bool wasSentOff = mateLeg < leg || card.Start <= FirstPunchTime(card);
        const bool isCardOfMate = wasSentOff && !card.IsFehlstempel && !card.Sollposten.isEmpty();
        return isCardOfMate ? mate.IdNr : -1;
    }
    return -1;
}

// Gives the runner `idNr` the mate's card number. The mate gets his new number later, when
// StoreFor() stores the card that was read.
void BeginChipSwapWithMate(TCardTables& db, int mate, int idNr) {
    const std::vector<TField*> fields =
        db.TeilnSt.FieldList(Keys(TeilnSt::ChipNr, TeilnSt::MietChip));
    db.LocateOrThrow(mate);
    const QVariantList mateValues = ValuesOf(fields);
    db.LocateOrThrow(idNr);
    const QVariantList formerValues = ValuesOf(fields);
    db.TeilnSt.StoreValues(fields, mateValues);
    UpdateXtraChip(formerValues[0], db.Teiln, db.TeilnSt, db.Kat, nullptr, false);
    db.LocateOrThrow(mate);
    StoreInBothRecords(db.TeilnSt, TeilnSt::MietChip, formerValues[1]);
}

TInsertedCard InsertIntoNewReserve(TCardTables& db, const TChipSatz& card) {
    int idNr = -1;
    try {
        idNr = CreateReserveRunner(db);
    } catch (const EDatabaseError& error) {
        qWarning() << error.what();
        for (TTableCursor* table : {&db.Teiln, &db.TeilnSt}) table->Cancel();
        return BuildRejection("Reserveplatz konnte nicht angelegt werden");
    }
    return {{}, StoreCard(db, idNr, card)};
}

class TInsertion {
public:
    TInsertion(TCardTables& db, TChipSatz card, const TInsertOptions& options)
        : db_(db),
          card_(std::move(card)),
          options_(options),
          isOfRace_(TRaceDay(db.WK).IsOfRace(card_.LeseZeit)),
          loggedRunner_(options.KeepsAssignment && isOfRace_ && card_.IdNr > 0 ? card_.IdNr : -1) {
        if (card_.IdNr == LogIdNr::Notfall) options_.Mode = TInsertMode::InsertUpdate;
        if (card_.IdNr == LogIdNr::Nobody)
            options_.IsReaderMemory = true; // LogIdNr::Nobody marks cards of a reader's memory
        card_.IdNr = -1;
        card_.CheckDazeZielStempel();
    }

    TInsertedCard Run() {
        if (options_.Mode == TInsertMode::AllToReserve) return InsertIntoNewReserve(db_, card_);
        if (LocateRunnerOfMissingTeam(db_, TeilnSt::IdNr, loggedRunner_))
            return BuildRejection(Inconsistent);
        TCardOwner owner = FindCardOwner(db_, card_, options_.IsDazetag);
        reserveHolder_ = FindReserveRunnerForCard(db_, card_);
        isRunInReserve_ =
            reserveHolder_ >= 0 && IsSameRun(db_.LocateAndLoadCard(reserveHolder_).value(), card_);
        if (IsLoggedRunnerReplaced(owner)) replacedRunner_ = std::exchange(loggedRunner_, -1);
        if (!owner.IsRunStored && !owner.IsSecondCard) PreferLoggedRunner(owner);
        if (!owner.IsRunStored && owner.IdNr >= 0 && IsTrialReadingOf(owner.IdNr)) {
            return BuildRejection(TriedOnly, owner.IdNr);
        }
        if (owner.IdNr >= 0)
            return owner.IsSecondCard ? InsertSecondCard(owner.IdNr) : InsertForOwner(owner);
        if (!isRunInReserve_ && owner.OtherRunnerIdNr >= 0 &&
            HasNoRealRunFor(owner.OtherRunnerIdNr)) {
            return BuildRejection(IsThere, owner.OtherRunnerIdNr);
        }
        if (!isRunInReserve_ && LocateOutsideReserve(db_, loggedRunner_) &&
            IsTrialReadingOf(loggedRunner_)) {
            return BuildRejection(TriedOnly, loggedRunner_);
        }
        TInsertedCard inserted = InsertUnknown();
        inserted.Stored.OtherRunnerIdNr = owner.OtherRunnerIdNr;
        inserted.Stored.LoggedRunnerIdNr = replacedRunner_;
        return inserted;
    }

private:
    static constexpr char Inconsistent[] = "Datenbank inkonsistent";
    static constexpr char TriedOnly[] = "!!! Vor dem Lauf gelesen";

    // Changes `owner` to the runner whom the chip log names, unless he has another run. Call it
    // only if `owner` doesn't have the card's run yet.
    void PreferLoggedRunner(TCardOwner& owner) {
        const bool isNamed = loggedRunner_ > 0 && LocateOutsideReserve(db_, loggedRunner_);
        // Compares team and leg, since the runners of a leg may have exchanged their records.
        const bool isOwnerNamed = isNamed && LocateAndReadTeamAndLeg(db_, owner.IdNr) ==
                                                 LocateAndReadTeamAndLeg(db_, loggedRunner_);
        if (isRunInReserve_) {
            // A user has probably taken the run away from the runner whom the log names. So this
            // runner doesn't get the run again, but another owner of the card does.
            if (isOwnerNamed || options_.IsReaderMemory) owner = {};
        } else if (isOwnerNamed) {
            owner.IsReusedInTeam = false;
        } else if (isNamed) {
            const std::optional<TChipSatz> stored = db_.LocateAndLoadCard(loggedRunner_);
            if (!stored || !IsRealRun(db_, *stored)) owner = {.IdNr = loggedRunner_};
        }
    }

    bool IsEnteredWithCard(int idNr) {
        if (!LocateOutsideReserve(db_, idNr)) return false;
        std::vector fields{TeilnSt::ChipNr, TeilnSt::ChipNrBck};
        if (options_.IsDazetag) fields.push_back(TeilnSt::Num2);
        return std::ranges::any_of(fields, [&](const char* field) {
            return db_.TeilnSt.FieldByName(field).Value() == card_.ChipNr;
        });
    }

    // Returns whether the card is now entered for another runner than the one in the log.
    bool IsLoggedRunnerReplaced(const TCardOwner& owner) {
        const int entered = owner.IdNr >= 0 ? owner.IdNr : owner.OtherRunnerIdNr;
        return loggedRunner_ > 0 && LocateOutsideReserve(db_, loggedRunner_) &&
               !owner.IsRunStored && !owner.IsSecondCard &&
               LocateAndReadTeamAndLeg(db_, entered) !=
                   LocateAndReadTeamAndLeg(db_, loggedRunner_) &&
               IsEnteredWithCard(entered) && !IsEnteredWithCard(loggedRunner_);
    }

    TChipSatz CardCheckedFor(int idNr) {
        db_.LocateOrThrow(idNr);
        TChipSatz seen = CardWithEstimatedLeseZeit();
        db_.Check(seen);
        return seen;
    }
    // A card contains no run if it was read before the run, or after clearing.
    bool HasNoRealRunFor(int idNr) { return !IsRealRun(db_, CardCheckedFor(idNr)); }
    bool IsTrialReadingOf(int idNr) {
        return (options_.IsReaderMemory && IsEmptyCard(card_)) ||
               IsTrialReading(db_, CardCheckedFor(idNr));
    }

    // A reader's memory has no reading times. A card without a finish was probably read soon after
    // the last punch.
    TChipSatz CardWithEstimatedLeseZeit() const {
        TChipSatz seen = card_;
        if (!options_.IsReaderMemory || card_.ZielStempel.CodeZeit < Zeit::Keine) return seen;
        const std::vector<QDateTime> moments = PunchMomentsOf(card_);
        if (!moments.empty()) seen.LeseZeit = std::ranges::max(moments);
        return seen;
    }

    QString FindRejection(int idNr, bool hasRun) {
        std::optional<TChipSatz> former;
        if (idNr >= 0) former = db_.LocateAndLoadCard(idNr);
        if (former && !hasRun && !IsRealRun(db_, *former)) former.reset();
        const bool hasResult = former || (idNr >= 0 && db_.Ziel().Wert < Zeit::Keine);
        if (hasResult && !isOfRace_) return "!!! Von einem anderen Tag, ueberschreibt nichts";
        return ModeRejection(options_.Mode, former, card_);
    }

    TStoredCard StoreFor(int idNr) {
        const std::optional<TChipSatz> former = db_.LocateAndLoadCard(idNr);
        const bool isKnown = former && IsSameRun(*former, card_);
        if (options_.IsReaderMemory && isKnown)
            card_.LeseZeit = former->LeseZeit; // the stored card has the real time
        return StoreReading(db_, idNr, card_, false);
    }

    TInsertedCard InsertUnknown() {
        if (reserveHolder_ < 0) {
            if (LocateRunnerOfMissingTeam(db_, TeilnSt::ChipNr, card_.ChipNr))
                return BuildRejection(Inconsistent);
            if (options_.IgnoresUnknown) return BuildRejection("!!! Eigentuemer nicht gefunden");
        }
        const QString text = FindRejection(reserveHolder_, isRunInReserve_);
        if (!text.isEmpty()) return BuildRejection(text, reserveHolder_);
        if (reserveHolder_ < 0) return InsertIntoNewReserve(db_, card_);
        return {{}, StoreFor(reserveHolder_)};
    }

    // Fills gaps of the runner's first card from his second card, which may already be stored in
    // the reserve class.
    TInsertedCard InsertSecondCard(int idNr) {
        const QString text = FindRejection(reserveHolder_, isRunInReserve_);
        if (!text.isEmpty()) return BuildRejection(text, idNr);
        card_.IdNr = reserveHolder_;
        return {{}, MergeSecondCard(db_, idNr, card_)};
    }

    TInsertedCard InsertForOwner(const TCardOwner& owner) {
        const bool guesses = options_.GuessesRunner && loggedRunner_ < 0;
        const int mate = guesses ? FindMateWhoRanWithCard(db_, owner.IdNr, card_) : -1;
        const int idNr = mate >= 0 ? mate : owner.IdNr;
        const QString text = FindRejection(idNr, owner.IsRunStored);
        if (!text.isEmpty()) return BuildRejection(text, idNr);

        const bool takesFreeLeg =
            owner.IsReusedInTeam && LocateAndReadChipNrOrThrow(db_, idNr).toInt() <= 0;
        if (mate >= 0) BeginChipSwapWithMate(db_, mate, owner.IdNr);
        if (reserveHolder_ >= 0)
            DeleteCardAndReserveTeam(db_,
                                     reserveHolder_); // the card's runner has been entered since
        TStoredCard stored = StoreFor(idNr);
        stored.IsReusedInTeam = owner.IsReusedInTeam;
        stored.LoggedRunnerIdNr = replacedRunner_;
        stored.IsRunnerGuessed = options_.GuessesRunner && (mate >= 0 || takesFreeLeg);
        return {{}, stored};
    }

    TCardTables& db_;
    TChipSatz card_;
    TInsertOptions options_;
    const bool isOfRace_;
    int loggedRunner_;            // the runner whom the log names, if he may get the card
    int replacedRunner_ = -1;     // the runner whom the log names, if another one now has the card
    int reserveHolder_ = -1;      // the runner in the reserve class with this card
    bool isRunInReserve_ = false; // reserveHolder_ also has this run
};

} // namespace

TInsertedCard InsertLoggedCard(TCardTables& db, TChipSatz card, const TInsertOptions& options) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const TInsertedCard inserted = TInsertion(db, std::move(card), options).Run();
    if (inserted.Rejection.isEmpty()) transaction.Commit();
    return inserted;
}
