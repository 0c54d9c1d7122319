#include "entries/rules/LaeuferCheck.h"

#include "data/race/ReadCard.h"
#include "data/rules/ReserveTeiln.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/rules/Runners.h"
#include "finish/cards/ManualDecision.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/FilterText.h"

namespace {

constexpr int FirstJgg = 1900;
constexpr int LastJgg = 2100;

const char* const Geaendert = "Die Chipnummer wird geaendert.";

bool IsInReserve(const TDataSet& teilnDB) {
    return teilnDB.FieldByName(Teiln::KatNr).AsInteger() == ReserveKatNr;
}

int LegOf(const TDataSet& runner) {
    return SplitLNr(runner.FieldByName(TeilnSt::LNr).AsInteger()).Leg;
}

// Returns another runner who is entered with this card, unless both may use it. Teammates may share
// a card. But if a teammate on the previous or next leg has the card and it was just read, returns
// him: he has probably inserted it a second time.
std::optional<QString> FindConflictingChipHolder(const TKarteiTable& teilnStDB, int chipNr,
                                                 int lastReadChipNr, bool chipMovesWithRunner) {
    TTableCursor runners(teilnStDB), teams(TKarteiTable(teilnStDB.DatabaseName(), Teiln::Table));
    runners.SetIndexName(TeilnSt::ByStLNr);
    runners.SetFilter(FilterText(TeilnSt::ChipNr, chipNr));
    runners.SetFiltered(true);
    for (; !runners.Eof(); runners.Next()) {
        const QVariant team = runners.FieldByName(TeilnSt::StIdNr).Value();
        const bool isOwn = runners.FieldByName(TeilnSt::IdNr).Value() ==
                           teilnStDB.FieldByName(TeilnSt::IdNr).Value();
        if (isOwn || (teams.Locate(Teiln::IdNr, team) && IsInReserve(teams))) continue;
        const bool isMate = team == teilnStDB.FieldByName(TeilnSt::StIdNr).Value();
        const TRunnerIdentity holder(runners);
        const bool isSamePerson =
            !holder.HasNoName() && holder.Key == TRunnerIdentity(teilnStDB).Key;
        const int apart = std::abs(LegOf(runners) - LegOf(teilnStDB));
        const bool isShared = isSamePerson || apart > 1 || (apart == 1 && chipNr != lastReadChipNr);
        if (!(isSamePerson && chipMovesWithRunner) && (!isMate || !isShared))
            return RunnerAndTeamText(runners);
    }
    return {};
}

// Returns whether the card that was read for the runner contains a run. Half of the expected
// punches are enough: a teammate may have run with this card on another forking. In the reserve
// class, which has no courses, every card counts unless it was read before the race.
bool HasRunOnCard(int runner) {
    TCardTables db(*AktWK());
    const std::optional<TChipSatz> card = db.LocateAndLoadCard(runner);
    if (!card) return false;
    if (!db.IsReserve()) {
        if (!IsTrialReading(db, *card)) return true;
        const auto punches =
            std::ranges::count(card->Stempel, false, &TTeilnStempel::IsFromEarlierRun);
        if (2 * punches < card->Sollposten.size()) return false;
    }
    return !CountsAsReadBeforeRace(db, *card);
}

// If another runner has a run with this card, returns a warning that the run stays his. Ignores
// teammates on earlier legs, who have handed on the card.
QString OtherRunWithChipWarning(const TKarteiTable& teilnStDB, const TKarteiTable& chipDB,
                                int chipNr) {
    TTableCursor cards(chipDB), runners(teilnStDB),
        teams(TKarteiTable(teilnStDB.DatabaseName(), Teiln::Table));
    cards.SetFilter(FilterText(Chip::ChipNr, chipNr));
    cards.SetFiltered(true);
    QString text;
    for (; !cards.Eof(); cards.Next()) {
        if (!WasCardRead(cards.FieldByName(Chip::ChipCnt).AsInteger(), chipNr) ||
            !runners.Locate(TeilnSt::IdNr, cards.FieldByName(Chip::IdNr).Value()) ||
            !teams.Locate(Teiln::IdNr, runners.FieldByName(TeilnSt::StIdNr).Value()) ||
            !HasRunOnCard(runners.FieldByName(TeilnSt::IdNr).AsInteger())) {
            continue;
        }
        if (IsReserveTeam(teams)) {
            return MLText("Ein Lauf mit diesem Chip bleibt auf seinem Reserveplatz, bis \"Chips "
                          "zuordnen\" ihn verschiebt.");
        }
        const auto isOf = [&](const char* field) {
            return runners.FieldByName(field).Value() == teilnStDB.FieldByName(field).Value();
        };
        const bool isMate = isOf(TeilnSt::StIdNr);
        const bool isFormer = isMate && LegOf(runners) < LegOf(teilnStDB);
        if (isOf(TeilnSt::IdNr) || IsInReserve(teams) || isFormer) continue;
        text = MLText("Ein Lauf mit diesem Chip bleibt bei %1, bis \"Chips zuordnen\" ihn "
                      "verschiebt.")
                   .arg(RunnerAndTeamText(runners));
    }
    return text;
}

bool LocateChipRecord(TDataSet& cards, const TDataSet& teilnStDB) {
    return cards.Locate(Keys(Chip::IdNr, Chip::TbNr),
                        QVariantList{teilnStDB.FieldByName(TeilnSt::IdNr).Value(), 1});
}

// If the runner whose name was typed has a card (`personalData`), asks whether to enter this card
// in the edited record. Doesn't ask if the record's card number was just changed, or if the
// record's card has been read.
bool CopyPersonsChipIfConfirmed(IEingabeCheck& check, const TKarteiTable& teilnStDB,
                                const TKarteiTable& chipDB,
                                const std::optional<TPersonalData>& personalData) {
    TField& chipNr = teilnStDB.FieldByName(TeilnSt::ChipNr);
    const bool isOther = personalData && personalData->ChipNr.toInt() > 0 &&
                         personalData->ChipNr != chipNr.Value() &&
                         chipNr.Value() == chipNr.OldValue();
    TTableCursor cards(chipDB);
    if (!isOther || LocateChipRecord(cards, teilnStDB)) return false;
    const TPersonKey runner(teilnStDB);
    const QString text =
        MLText("%1 hatte bisher den Chip %2. Kommt der Chip mit?")
            .arg((runner.Vorname + ' ' + runner.Name).trimmed(), personalData->ChipNr.toString());
    if (!check.Confirm({}, text, false)) return false;
    chipNr.SetValue(personalData->ChipNr);
    teilnStDB.FieldByName(TeilnSt::MietChip).SetValue(personalData->MietChip);
    return true;
}

void CheckAndConfirmChipNr(IEingabeCheck& check, const TKarteiTable& teilnStDB,
                           const TKarteiTable& chipDB, const TChipReading& lesung,
                           bool chipMovesWithRunner) {
    TField& field = teilnStDB.FieldByName(TeilnSt::ChipNr);
    if (field.IsNull()) return;
    const int chipNr = field.AsInteger();
    if (chipNr < 1) check.SetFehler(TeilnSt::ChipNr, "Fehlerhafte Chipnr.");
    check.CheckFehler();

    QStringList lines;
    std::optional<QString> holder;
    // If only the runner's name was corrected, his card isn't checked.
    const bool isChipNew = field.Value() != field.OldValue() || IsPersonReplaced(teilnStDB);
    if (isChipNew)
        holder =
            FindConflictingChipHolder(teilnStDB, chipNr, lesung.LetzteChipNr, chipMovesWithRunner);
    if (holder) lines += MLText("Diese Chipnummer hat schon:") + ' ' + *holder;
    if (field.Value() != field.OldValue())
        lines += OtherRunWithChipWarning(teilnStDB, chipDB, chipNr);
    lines.removeAll(QString());
    const auto isAgreed = [&] {
        const QString text =
            lines.join('\n') + '\n' +
            MLText("Soll diese Chipnummer trotzdem fuer diesen Teilnehmer eingetragen werden?");
        const QString number = ' ' + QString::number(chipNr);
        return holder ? check.FrageNein(MLText("Doppelte Chipnummer:") + number, text)
                      : check.Confirm(MLText("Chipnr") + number, text, false);
    };
    if (!lines.isEmpty() && !isAgreed()) {
        field.SetValue(field.OldValue());
        check.SetFehler(TeilnSt::ChipNr, "Chip schon vorhanden");
    }
    check.CheckFehler();

    const auto mayReplace = [&] {
        QString text = MLText(Geaendert) + '\n' + RunnerAndTeamText(teilnStDB) + ": " +
                       lesung.OrgChipNr.toString() + " -> " + QString::number(chipNr);
        const TField& mietChip = teilnStDB.FieldByName(TeilnSt::MietChip);
        if (mietChip.OldValue().toBool() && !mietChip.AsBoolean()) {
            text += '\n' + MLText("Der neue Chip gilt nicht als gemietet.");
        }
        return check.FrageNein({}, text);
    };
    if (!lesung.OrgChipNr.isNull() && chipNr == lesung.LetzteChipNr && !mayReplace()) {
        field.SetValue(lesung.OrgChipNr);
        check.SetFehler(TeilnSt::ChipNr, Geaendert);
    }
    check.CheckFehler();
}

TChipRecordAction ConfirmChipRecordAction(IEingabeCheck& check, const TDataSet& teilnStDB,
                                          const TKarteiTable& chipDB) {
    TTableCursor cards(chipDB);
    if (!LocateChipRecord(cards, teilnStDB)) return caKeep;
    TField& chipNr = teilnStDB.FieldByName(TeilnSt::ChipNr);
    const bool isRead = WasCardRead(cards.FieldByName(Chip::ChipCnt).AsInteger(),
                                    cards.FieldByName(Chip::ChipNr).AsInteger());
    if (chipNr.IsNull()) {
        if (isRead &&
            !check.Confirm(
                {},
                "Dieser Teilnehmer hatte den Chip bereits ausgelesen.\\\\nDie zugehoerigen "
                "Stempeldaten werden jetzt geloescht.",
                false)) {
            check.FocusFieldAndAbort(TeilnSt::ChipNr);
        }
        return caDelete;
    }
    if (!isRead) return caDelete;
    const QVariant cardNr = cards.FieldByName(Chip::ChipNr).Value();
    if (cardNr == chipNr.Value() || chipNr.Value() == chipNr.OldValue()) return caKeep;
    if (!HasRunOnCard(teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger())) return caUpdateChipNr;
    const QString text = MLText(Geaendert) + '\n' +
                         MLText("Sein Lauf bleibt bei ihm, bis \"Chips zuordnen\" ihn verschiebt.");
    if (!check.Confirm({}, text, false)) {
        chipNr.SetValue(chipNr.OldValue());
        check.SetFehler(TeilnSt::ChipNr, Geaendert);
    }
    check.CheckFehler();
    return caKeep; // the run keeps the number of its card; the typed one may be a teammate's
}

} // namespace

QString RunnerAndTeamText(const TKarteiTable& runners) {
    QString text = (runners.FieldByName(TeilnSt::Vorname).AsString() + ' ' +
                    runners.FieldByName(TeilnSt::Name).AsString())
                       .trimmed();
    const auto open = [&](const char* table) {
        return TTableCursor(TKarteiTable(runners.DatabaseName(), table));
    };
    TTableCursor teams(open(Teiln::Table)), clubs(open(Club::Table));
    if (teams.Locate(Teiln::IdNr, runners.FieldByName(TeilnSt::StIdNr).Value())) {
        text += ", " + GetStartNrAndTeamBez(teams, clubs);
    }
    return text;
}

void CheckPerson(IEingabeCheck& check, const TDataSet& teilnStDB) {
    if (teilnStDB.FieldByName(TeilnSt::Name).AsString().isEmpty()) {
        check.SetFehler(TeilnSt::Name, "Eingabe fehlt. Fuer Unbekannte steht \"N.N.\".");
    }
    check.CheckEingabe(teilnStDB, TeilnSt::Maennlich);
    check.CheckFehler();
    const QVariant jgg = teilnStDB.FieldByName(TeilnSt::Jgg).Value();
    if (!jgg.isNull() && !IsInRange(jgg.toInt(), FirstJgg, LastJgg)) {
        check.SetFehler(TeilnSt::Jgg, "Jahrgang unzulaessig, bitte im Format JJJJ eingeben");
    }
    check.CheckFehler();
}

TChipRecordAction CheckAndConfirmLaeufer(IEingabeCheck& check, TKarteiTable& teilnStDB,
                                         const TKarteiTable& chipDB, const TLaeuferSpalten& spalten,
                                         const TChipReading& lesung,
                                         const std::optional<TPersonalData>& personalData) {
    CheckPerson(check, teilnStDB);
    if (spalten.ChipNrBck && teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean() &&
        !teilnStDB.FieldByName(TeilnSt::ChipNrBck).IsNull()) {
        check.SetFehler(TeilnSt::ChipNrBck, "Zusatz-Chips fuer Xtra-Strecken sind nicht moeglich.");
    }
    check.CheckFehler();
    TChipRecordAction action = caKeep;
    if (spalten.ChipNr) {
        const bool chipMovesWithRunner =
            CopyPersonsChipIfConfirmed(check, teilnStDB, chipDB, personalData);
        CheckAndConfirmChipNr(check, teilnStDB, chipDB, lesung, chipMovesWithRunner);
        action = ConfirmChipRecordAction(check, teilnStDB, chipDB);
    }
    return action;
}

void SetMietChipIfConfirmed(IEingabeCheck& check, TDataSet& teilnStDB, const TKarteiTable& chipDB,
                            const std::function<bool(int chipNr)>& isLeihchip) {
    const TField& chipNr = teilnStDB.FieldByName(TeilnSt::ChipNr);
    TField& mietChip = teilnStDB.FieldByName(TeilnSt::MietChip);
    if (chipNr.IsNull() || mietChip.AsBoolean() || !isLeihchip(chipNr.AsInteger())) return;
    TTableCursor cards(chipDB);
    if (LocateChipRecord(cards, teilnStDB)) return;
    mietChip.SetValue(
        check.Confirm("Dieser Chip ist im Archiv als Leihchip definiert.",
                      "Soll der Chip auch im Wettkampf als gemietet markiert werden?"));
}

void ApplyChipRecordAction(TChipRecordAction action, const TDataSet& teilnStDB,
                           TTableCursor& chipDB) {
    const QVariant runner = teilnStDB.FieldByName(TeilnSt::IdNr).Value();
    if (action == caDelete) {
        while (chipDB.Locate(Chip::IdNr, runner)) chipDB.Delete();
    } else if (action == caUpdateChipNr &&
               chipDB.Locate(Keys(Chip::IdNr, Chip::TbNr), QVariantList{runner, 1})) {
        chipDB.StoreValues(chipDB.FieldList(Chip::ChipNr),
                           {teilnStDB.FieldByName(TeilnSt::ChipNr).Value()});
    }
}
