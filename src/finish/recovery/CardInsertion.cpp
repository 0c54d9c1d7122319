#include "finish/recovery/CardInsertion.h"

#include "data/race/RaceReader.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardLog.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/Decision.h"
#include "finish/cards/SameCard.h"
#include "framework/tabledb/DBKeys.h"

namespace {

TInsertedCard Refused(const QString& text, int idNr = -1) {
    TInsertedCard refused{text, {}};
    refused.Stored.IdNr = idNr;
    return refused;
}

constexpr char IsThere[] = "!!! Chip ist schon vorhanden";

// Empty when the mode lets the card take the place of the former, or of none.
QString ModeRefusal(TInsertMode mode, const std::optional<TChipSatz>& former,
                    const TChipSatz& card) {
    if (mode == TInsertMode::InsertOnly && former) return IsThere;
    if (mode != TInsertMode::UpdateOnly && mode != TInsertMode::UpdateNeuer) return {};
    if (!former) return "!!! Chip ist noch nicht vorhanden";
    if (mode == TInsertMode::UpdateNeuer && former->LeseZeit >= card.LeseZeit) {
        return "!!! Vorhandener Chip wurde nicht ueberschrieben";
    }
    return {};
}

// The runner with that value has lost his team.
bool IsOrphan(TCardTables& db, const char* field, int value) {
    return value > 0 && db.TeilnSt.Locate(field, value) && !db.Locate(db.IdNr());
}

// Reserve teams go when their cards are assigned, and their numbers come again.
bool IsEntered(TCardTables& db, int idNr) {
    return db.Locate(idNr) && !db.IsReserve();
}

std::pair<int, int> TeamAndLeg(TCardTables& db, int idNr) {
    if (!db.Locate(idNr)) return {-1, -1};
    return {db.Teiln.FieldByName(Teiln::IdNr).AsInteger(), GetTeilnStLNr(db.TeilnSt)};
}

QVariant ChipNrOf(TCardTables& db, int idNr) {
    db.GoTo(idNr);
    return db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value();
}

// The team mate who has run with the card of that runner; -1 when there is no sign of that.
int FindMateByCourse(TCardTables& db, int idNr, TChipSatz card) {
    const auto hasRun = [&](int runner) {
        const std::optional<TChipSatz> stored = db.LoadCard(runner);
        return stored && IsRun(db, *stored);
    };
    const int chipNr = ChipNrOf(db, idNr).toInt();
    const bool isOtherNumber = chipNr > 0 && chipNr != card.ChipNr; // no chips to exchange
    if (isOtherNumber || hasRun(idNr)) return -1;
    db.Check(card);
    if (!card.IsFehlstempel) return -1;
    const int leg = GetTeilnStLNr(db.TeilnSt);
    const int team = db.Teiln.FieldByName(Teiln::IdNr).AsInteger();
    for (const TTeilnStZeile& mate : RunnersOfTeam(db, team)) {
        const int mateLeg = SplitLNr(mate.LNr).Leg;
        if (mateLeg == leg || hasRun(mate.IdNr)) continue;
        db.GoTo(mate.IdNr);
        db.Check(card);
        // Who has taken his mate's map is back before that one goes.
        const bool wasSentOff = mateLeg < leg || card.Start <= FirstPunch(card);
        const bool isHis = wasSentOff && !card.IsFehlstempel && !card.Sollposten.isEmpty();
        return isHis ? mate.IdNr : -1;
    }
    return -1;
}

// The mate who has run with his card gets its number from the reading, and he that one's.
void ExchangeChipNr(TCardTables& db, int mate, int idNr) {
    const std::vector<TField*> fields =
        db.TeilnSt.FieldList(Keys(TeilnSt::ChipNr, TeilnSt::MietChip));
    db.GoTo(mate);
    const QVariantList ofMate = ValuesOf(fields);
    db.GoTo(idNr);
    const QVariantList former = ValuesOf(fields);
    db.TeilnSt.SetValues(fields, ofMate);
    UpdateXtraChip(former[0], db.Teiln, db.TeilnSt, db.Kat, nullptr, false);
    db.GoTo(mate);
    SetInBoth(db.TeilnSt, TeilnSt::MietChip, former[1]);
}

TInsertedCard InsertIntoNewReserve(TCardTables& db, const TChipSatz& card) {
    int idNr = -1;
    try {
        idNr = CreateReserveRunner(db);
    } catch (const EDatabaseError& error) {
        qWarning() << error.what();
        for (TOwnTable* table : {&db.Teiln, &db.TeilnSt}) table->Cancel();
        return Refused("Reserveplatz konnte nicht angelegt werden");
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
          kept_(options.KeepsAssignment && isOfRace_ && card_.IdNr > 0 ? card_.IdNr : -1) {
        if (card_.IdNr == LogIdNr::Notfall) options_.Mode = TInsertMode::InsertUpdate;
        if (card_.IdNr == LogIdNr::Nobody) options_.IsMemory = true; // the log has it from there
        card_.IdNr = -1;
        card_.CheckDazeZielStempel();
    }

    TInsertedCard Run() {
        if (options_.Mode == TInsertMode::AllToReserve) return InsertIntoNewReserve(db_, card_);
        if (IsOrphan(db_, TeilnSt::IdNr, kept_)) return Refused(Inconsistent);
        TCardOwner owner = FindCardOwner(db_, card_, options_.ByDazetag);
        holder_ = FindReserveHolder(db_, card_);
        isInReserve_ = holder_ >= 0 && IsSameRun(db_.LoadCard(holder_).value(), card_);
        if (IsOthersNow(owner)) given_ = std::exchange(kept_, -1);
        if (!owner.HasRun && !owner.IsSecondCard) KeepOwner(owner);
        if (!owner.HasRun && owner.IdNr >= 0 && WasTrialOf(owner.IdNr)) {
            return Refused(TriedOnly, owner.IdNr);
        }
        if (owner.IdNr >= 0)
            return owner.IsSecondCard ? InsertSecondCard(owner.IdNr) : InsertFor(owner);
        if (!isInReserve_ && owner.OtherIdNr >= 0 && WasTriedBy(owner.OtherIdNr)) {
            return Refused(IsThere, owner.OtherIdNr);
        }
        if (!isInReserve_ && IsEntered(db_, kept_) && WasTrialOf(kept_)) {
            return Refused(TriedOnly, kept_); // with a number that he has no more
        }
        TInsertedCard inserted = InsertUnknown();
        inserted.Stored.OtherIdNr = owner.OtherIdNr;
        inserted.Stored.LoggedIdNr = given_;
        return inserted;
    }

private:
    static constexpr char Inconsistent[] = "Datenbank inkonsistent";
    static constexpr char TriedOnly[] = "!!! Vor dem Lauf gelesen";

    // Nobody who is entered has the run. The log names who has read it, but what people have done
    // with it since counts more.
    void KeepOwner(TCardOwner& owner) {
        const bool isNamed = kept_ > 0 && IsEntered(db_, kept_);
        // Those of one leg have changed their records if an extra runner has taken it over.
        const bool isHe = isNamed && TeamAndLeg(db_, owner.IdNr) == TeamAndLeg(db_, kept_);
        if (isInReserve_) {
            // It was taken away from him, as far as can be told. Others are entered with it since.
            if (isHe || options_.IsMemory) owner = {};
        } else if (isHe) {
            owner.IsMoved = false;
        } else if (isNamed) {
            const std::optional<TChipSatz> stored = db_.LoadCard(kept_);
            if (!stored || !IsRun(db_, *stored)) owner = {.IdNr = kept_};
        }
    }

    bool IsEnteredWithCard(int idNr) {
        if (!IsEntered(db_, idNr)) return false;
        std::vector fields{TeilnSt::ChipNr, TeilnSt::ChipNrBck};
        if (options_.ByDazetag) fields.push_back(TeilnSt::Num2);
        return std::ranges::any_of(fields, [&](const char* field) {
            return db_.TeilnSt.FieldByName(field).Value() == card_.ChipNr;
        });
    }

    // Somebody else is entered with the card, and the runner whom the log names isn't. In a log of
    // another PC, or from before a backup was restored, his number may be another person's.
    bool IsOthersNow(const TCardOwner& owner) {
        const int entered = owner.IdNr >= 0 ? owner.IdNr : owner.OtherIdNr;
        return kept_ > 0 && IsEntered(db_, kept_) && !owner.HasRun && !owner.IsSecondCard &&
               TeamAndLeg(db_, entered) != TeamAndLeg(db_, kept_) && IsEnteredWithCard(entered) &&
               !IsEnteredWithCard(kept_);
    }

    TChipSatz SeenAt(int idNr) {
        db_.GoTo(idNr);
        TChipSatz seen = AsSeen();
        db_.Check(seen);
        return seen;
    }
    // Before his run or after clearing it: that is nobody's run.
    bool WasTriedBy(int idNr) { return !IsRun(db_, SeenAt(idNr)); }
    bool WasTrialOf(int idNr) {
        return (options_.IsMemory && IsEmptyCard(card_)) || WasOnlyTried(db_, SeenAt(idNr));
    }

    // A memory doesn't tell when a card was read. Without a finish it was soon after the last
    // punch.
    TChipSatz AsSeen() const {
        TChipSatz seen = card_;
        if (!options_.IsMemory || card_.ZielStempel.CodeZeit < Zeit::Keine) return seen;
        const std::vector<QDateTime> moments = MomentsOf(card_);
        if (!moments.empty()) seen.LeseZeit = std::ranges::max(moments);
        return seen;
    }

    QString RefusalAt(int idNr, bool hasRun) {
        std::optional<TChipSatz> former;
        if (idNr >= 0) former = db_.LoadCard(idNr);
        if (former && !hasRun && !IsRun(db_, *former)) former.reset();
        const bool hasResult = former || (idNr >= 0 && db_.Ziel().Wert < Zeit::Keine);
        if (hasResult && !isOfRace_) return "!!! Von einem anderen Tag, ueberschreibt nichts";
        return ModeRefusal(options_.Mode, former, card_);
    }

    TStoredCard Put(int idNr) {
        const std::optional<TChipSatz> former = db_.LoadCard(idNr);
        const bool isKnown = former && IsSameRun(*former, card_);
        if (options_.IsMemory && isKnown) card_.LeseZeit = former->LeseZeit; // it knows that better
        return StoreReading(db_, idNr, card_, false);
    }

    TInsertedCard InsertUnknown() {
        if (holder_ < 0) {
            if (IsOrphan(db_, TeilnSt::ChipNr, card_.ChipNr)) return Refused(Inconsistent);
            if (options_.IgnoresUnknown) return Refused("!!! Eigentuemer nicht gefunden");
        }
        const QString text = RefusalAt(holder_, isInReserve_);
        if (!text.isEmpty()) return Refused(text, holder_);
        if (holder_ < 0) return InsertIntoNewReserve(db_, card_);
        return {{}, Put(holder_)};
    }

    // It never takes the place of his first one. It is there when the reserve class has it.
    TInsertedCard InsertSecondCard(int idNr) {
        const QString text = RefusalAt(holder_, isInReserve_);
        if (!text.isEmpty()) return Refused(text, idNr);
        card_.IdNr = holder_;
        return {{}, MergeCard(db_, idNr, card_)};
    }

    TInsertedCard InsertFor(const TCardOwner& owner) {
        const bool guesses = options_.Guesses && kept_ < 0;
        const int mate = guesses ? FindMateByCourse(db_, owner.IdNr, card_) : -1;
        const int idNr = mate >= 0 ? mate : owner.IdNr;
        const QString text = RefusalAt(idNr, owner.HasRun);
        if (!text.isEmpty()) return Refused(text, idNr);

        const bool takesFreeLeg = owner.IsMoved && ChipNrOf(db_, idNr).toInt() <= 0;
        if (mate >= 0) ExchangeChipNr(db_, mate, owner.IdNr);
        if (holder_ >= 0) ReleaseReserve(db_, holder_); // its number has been entered meanwhile
        TStoredCard stored = Put(idNr);
        stored.IsMoved = owner.IsMoved;
        stored.LoggedIdNr = given_;
        stored.IsGuessed = options_.Guesses && (mate >= 0 || takesFreeLeg);
        return {{}, stored};
    }

    TCardTables& db_;
    TChipSatz card_;
    TInsertOptions options_;
    const bool isOfRace_;
    int kept_;                 // the runner whom the log names, if that counts
    int given_ = -1;           // the same, if it doesn't since somebody else has the card
    int holder_ = -1;          // who has this card in the reserve class
    bool isInReserve_ = false; // and this run
};

} // namespace

TInsertedCard InsertLoggedCard(TCardTables& db, TChipSatz card, const TInsertOptions& options) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    const TInsertedCard inserted = TInsertion(db, std::move(card), options).Run();
    if (inserted.Refusal.isEmpty()) transaction.Commit();
    return inserted;
}
