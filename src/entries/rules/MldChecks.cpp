#include "entries/rules/MldChecks.h"

#include "data/rules/Inconsistencies.h"
#include "data/rules/TableChanges.h"
#include "data/rules/names/ClubSearch.h"
#include "data/rules/names/VakantClub.h"
#include "data/rules/times/FirstZiel.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/KatLaeufer.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/WKZeit.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/work/ConfirmVerluste.h"
#include "tables/dataset/FilterText.h"

namespace {

// A cursor that also reads the latest changes of other PCs.
class TStoredTable : public TTableCursor {
public:
    explicit TStoredTable(const TKarteiTable& table) : TTableCursor(table) { Refresh(); }
};

int NrOrMinusOne(const QVariant& value) {
    return value.isNull() ? -1 : value.toInt();
}

int FieldValueOrMinusOne(const TDataSet& table, const QString& field) {
    return NrOrMinusOne(table.FieldByName(field).Value());
}

bool HasRecord(const TKarteiTable& table, const QString& field, int nr) {
    return TStoredTable(table).Locate(field, nr);
}

bool HasZusatzChipTeam(const TKarteiTable& teilnDB, int startNr) {
    return TStoredTable(teilnDB).Locate(Keys(Teiln::StartNr, Teiln::KatNr, Teiln::ClubNr),
                                        QVariantList{startNr, ReserveKatNr, BckClubNr});
}

// A team's additional cards are stored in a second team with the same bib number. Ignores this
// second team.
bool IsStartNrTaken(TKarteiTable& teilnDB) {
    TStoredTable teams(teilnDB);
    teams.SetFilter(FilterText(Teiln::StartNr, teilnDB.FieldByName(Teiln::StartNr).Value()));
    teams.SetFiltered(true);
    const int ownRecord = teilnDB.State() == dsInsert ? 0 : teilnDB.RecordID();
    for (; !teams.Eof(); teams.Next()) {
        if (teams.RecordID() != ownRecord && !IsZusatzChipTeam(teams)) return true;
    }
    return false;
}

bool HasZielzeit(const TDataSet& teilnDB) {
    return FirstZielLNr([&](int lNr) { return teilnDB.FieldByName(Teiln::Ziel(lNr)).Value(); }) > 0;
}

// Returns whether the team has a forking on a leg where other teams run another variant.
bool HasGabelung(const TQVWKDaten& wk, int katNr, int teamIdNr) {
    const TWKSnapshot stand = ReadWKSnapshot(wk, katNr);
    const TRaceTeam* const team = stand.Race.Team(teamIdNr);
    return team && std::ranges::any_of(team->Runners, [&](const TRaceRunner& runner) {
               const auto* const bahn = stand.BahnOf(*team->Kat, runner.Leg());
               return bahn && !bahn->HasSingleKombi() && bahn->HasKombi(runner);
           });
}

bool HasKatBesidesReserve(const TKarteiTable& katDB) {
    TStoredTable kats(katDB);
    kats.SetFilter(FilterText(Kat::KatNr, ReserveKatNr, "<>"));
    kats.SetFiltered(true);
    return !kats.IsEmpty();
}

const char* const KatCaption = "Kategorien";

} // namespace

int FormerNr(const TDataSet& table, const QString& field) {
    return NrOrMinusOne(table.FieldByName(field).OldValue());
}

// --- Teams ---

bool IsZusatzChipTeam(const TDataSet& teilnDB) {
    return FieldValueOrMinusOne(teilnDB, Teiln::ClubNr) == BckClubNr &&
           FieldValueOrMinusOne(teilnDB, Teiln::KatNr) == ReserveKatNr;
}

void RejectEditOfZusatzChipTeam(IEingabeCheck& check, TKarteiTable& teilnDB) {
    if (FormerNr(teilnDB, Teiln::ClubNr) == BckClubNr) {
        check.RejectAndAbort(
            "Das ist ein Team fuer Zusatz-Chips.\\\\nDieses Team darf nicht geaendert "
            "werden.");
    }
    if (FieldValueOrMinusOne(teilnDB, Teiln::ClubNr) == BckClubNr)
        check.SetFehler(Teiln::ClubNr, "Club-Nr. unzulaessig");
    const int startNr = FormerNr(teilnDB, Teiln::StartNr);
    if (startNr > 0 && FieldValueOrMinusOne(teilnDB, Teiln::StartNr) != startNr &&
        HasZusatzChipTeam(teilnDB, startNr)) {
        check.RejectAndAbort(
            "Dieses Team hat Zusatz-Chips.\\\\nDie Startnummer darf nicht geaendert "
            "werden.");
    }
}

// A field that is empty in a stored team, as after an import, may stay empty.
static bool IsValueRequired(const TDataSet& teilnDB, const char* name) {
    return teilnDB.State() == dsInsert || !teilnDB.FieldByName(name).OldValue().isNull();
}

void CheckAndConfirmMissingStartNr(IEingabeCheck& check, const TDataSet& teilnDB) {
    const TField& startNr = teilnDB.FieldByName(Teiln::StartNr);
    if (!startNr.IsNull() || !IsValueRequired(teilnDB, Teiln::StartNr)) return;
    if (!check.Confirm("Keine Startnummer eingetragen",
                       "Soll die Staffel ohne Startnummer gespeichert werden?")) {
        check.SetFehler(Teiln::StartNr, "Eingabe fehlt");
    }
}

void CheckTeilnAndClearVakantFee(IEingabeCheck& check, TKarteiTable& teilnDB,
                                 const TKarteiTable& katDB, const TKarteiTable& clubDB,
                                 bool checksStartNr, bool isClubNeu) {
    if (teilnDB.FieldByName(Teiln::KatNr).IsNull() && !HasKatBesidesReserve(katDB)) {
        check.SetFehler(Teiln::KatNr, "Legen Sie zuerst eine Kategorie an: Esc, dann der Reiter "
                                      "Kategorien");
        check.CheckFehler();
    }
    check.CheckEingabe(teilnDB, Teiln::KatNr);
    if (IsValueRequired(teilnDB, Teiln::ClubNr)) check.CheckEingabe(teilnDB, Teiln::ClubNr);
    const bool isZusatz = IsZusatzChipTeam(teilnDB);
    const bool isVakant = FieldValueOrMinusOne(teilnDB, Teiln::ClubNr) == VakantClubNr;
    if (!isZusatz && !isVakant) check.CheckEingabe(teilnDB, Teiln::IstStartgeld);
    check.CheckFehler();

    const bool hasStartNr = checksStartNr && !teilnDB.FieldByName(Teiln::StartNr).IsNull();
    if (hasStartNr && !isZusatz && IsStartNrTaken(teilnDB)) {
        check.SetFehler(Teiln::StartNr, "Startnummer schon vorhanden");
    }
    check.CheckFehler();
    if (!HasRecord(katDB, Kat::KatNr, FieldValueOrMinusOne(teilnDB, Teiln::KatNr))) {
        check.SetFehler(Teiln::KatNr, "Kategorie unbekannt");
    }
    check.CheckFehler();
    if (!isClubNeu) CheckClubExists(check, teilnDB, clubDB);
    if (isVakant) teilnDB.FieldByName(Teiln::IstStartgeld).Clear();
}

void ReplaceTakenStartNr(TKarteiTable& teilnDB) {
    TField& startNr = teilnDB.FieldByName(Teiln::StartNr);
    if (startNr.IsNull() || !IsStartNrTaken(teilnDB)) return;
    startNr.SetValue(GetNextIdNr(teilnDB, Teiln::StartNr, 1));
}

void CheckClubExists(IEingabeCheck& check, const TDataSet& teilnDB, const TKarteiTable& clubDB) {
    const TField& clubNr = teilnDB.FieldByName(Teiln::ClubNr);
    if (!clubNr.IsNull() && !HasRecord(clubDB, Club::ClubNr, clubNr.AsInteger())) {
        check.SetFehler(Teiln::ClubNr, "Verein unbekannt");
    }
    check.CheckFehler();
}

void ConfirmKatChange(IEingabeCheck& check, const TKarteiTable& teilnDB, const TKarteiTable& katDB,
                      const TQVWKDaten& wk, const TDataSet* edited) {
    const int katNr = FieldValueOrMinusOne(teilnDB, Teiln::KatNr),
              former = FormerNr(teilnDB, Teiln::KatNr);
    TStoredTable kat(katDB);
    if (former == -1 || katNr == former || !kat.Locate(Kat::KatNr, katNr)) return;
    const auto isThisTeam = [idNr = FieldValueOrMinusOne(teilnDB, Teiln::IdNr)](int team) {
        return team == idNr;
    };
    const TVerluste verluste = VerlusteIfAdjustedToKat(wk, kat, isThisTeam, edited);
    QStringList texts{ChangedResultsWarning(HasZielzeit(teilnDB) ? 1 : 0, former, katNr, katDB),
                      WrongMapsWarning(wk, former, katNr, isThisTeam)};
    texts.removeAll(QString());
    if (verluste.IsEmpty() && texts.isEmpty()) return;
    const char* const question =
        verluste.IsEmpty() ? "Soll die Staffel die Kategorie trotzdem wechseln?"
                           : "Die neue Kategorie hat weniger Laeufer.\\\\nSoll die Staffel die "
                             "Kategorie trotzdem wechseln?";
    texts += VerlusteQuestionText(question, verluste.Text());
    if (!check.FrageNein({}, texts.join('\n'))) check.FocusFieldAndAbort(Teiln::KatNr);
}

void ConfirmClubChange(IEingabeCheck& check, const QString& teamData) {
    if (teamData.isEmpty()) return;
    const QString question = MLText("Diese Staffel hat schon: %1").arg(teamData) + '\n' +
                             MLText("Soll sie damit den Verein wechseln?");
    if (!check.FrageNein({}, question)) check.FocusFieldAndAbort(Teiln::ClubNr);
}

void ConfirmDuplicateTeamName(IEingabeCheck& check, const TKarteiTable& teilnDB) {
    const QString name = Keys(Teiln::KatNr, Teiln::ClubNr, Teiln::StBez);
    QVariantList values;
    bool isNameChanged = teilnDB.State() == dsInsert;
    for (const TField* field : teilnDB.FieldList(name)) {
        values += field->Value();
        isNameChanged |= field->Value() != field->OldValue();
    }
    const bool hasName = FieldValueOrMinusOne(teilnDB, Teiln::ClubNr) > VakantClubNr &&
                         !values[2].toString().isEmpty();
    if (!isNameChanged || !hasName || !TStoredTable(teilnDB).Locate(name, values)) return;
    constexpr char question[] = "In der Kategorie hat dieser Verein schon eine Staffel mit diesem "
                                "Namen.\\\\nTrotzdem speichern?";
    if (!check.FrageNein({}, question)) check.FocusFieldAndAbort(Teiln::StBez);
}

void ConfirmStartNrChange(IEingabeCheck& check, const TDataSet& teilnDB, const TQVWKDaten& wk) {
    const int startNr = FieldValueOrMinusOne(teilnDB, Teiln::StartNr),
              former = FormerNr(teilnDB, Teiln::StartNr);
    if (former < 1 || startNr < 1 || startNr == former ||
        !HasGabelung(wk, FormerNr(teilnDB, Teiln::KatNr),
                     FieldValueOrMinusOne(teilnDB, Teiln::IdNr))) {
        return;
    }
    constexpr char question[] =
        "Die Gabelungen gehen mit der Staffel auf die neue Startnummer, gedruckte Karten "
        "nicht.\\\\nZwei Staffeln tauschen Sie in \"Startliste erstellen\": Ziehen Sie jede auf "
        "die Nummer der anderen. Wo das nicht geht, korrigieren Sie danach die "
        "\"Bahnverteilung\".\\\\nTrotzdem speichern?";
    if (!check.FrageNein({}, question)) check.FocusFieldAndAbort(Teiln::StartNr);
}

void CheckDeleteTeiln(IEingabeCheck& check, TKarteiTable& teilnDB) {
    const int startNr = FieldValueOrMinusOne(teilnDB, Teiln::StartNr);
    if (startNr == -1) return;
    if (FieldValueOrMinusOne(teilnDB, Teiln::ClubNr) == BckClubNr) {
        check.RejectAndAbort(
            "Das ist ein Team fuer Zusatz-Chips.\\\\nDieses Team darf nicht geloescht "
            "werden.");
    }
    if (HasZusatzChipTeam(teilnDB, startNr)) {
        check.RejectAndAbort("Dieses Team hat Zusatz-Chips.\\\\nEs darf nicht geloescht werden.");
    }
}

// --- Classes ---

void CheckKatFelder(IEingabeCheck& check, TKarteiTable& katDB, const TKarteiTable& teilnDB) {
    const TField* const anzL = katDB.FindField(Kat::AnzL);
    check.CheckEingabe(katDB, Keys(Kat::KatNr, Kat::KatKurz, Kat::KatLang));
    if (anzL) check.CheckEingabe(katDB, Kat::AnzL);
    check.CheckEingabe(katDB, Kat::Startgeld);
    check.CheckFehler();
    if (anzL && !IsInRange(anzL->AsInteger(), 1, MaxLegs)) {
        check.SetFehler(Kat::AnzL, "Eine Staffel hat 1 bis 10 Laeufer");
    }
    if (!IsFieldUnique(katDB.FieldByName(Kat::KatNr))) {
        check.SetFehler(Kat::KatNr, "Kategoriennummer schon vorhanden");
    }
    if (!IsFieldUnique(katDB.FieldByName(Kat::KatKurz))) {
        check.SetFehler(Kat::KatKurz, "Kurzbezeichnung schon vorhanden");
    }
    check.CheckFehler();
    const int former = FormerNr(katDB, Kat::KatNr);
    if (former != -1 && FieldValueOrMinusOne(katDB, Kat::KatNr) != former &&
        HasRecord(teilnDB, Teiln::KatNr, former)) {
        check.SetFehler(Kat::KatNr, "Kategorie wird noch verwendet");
    }
    check.CheckFehler();
}

void CheckConfirmAndCompleteXtra(IEingabeCheck& check, TDataSet& katDB) {
    const int anzL = katDB.FieldByName(Kat::AnzL).AsInteger();
    bool hasXtra = false;
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        TField& xtra = katDB.FieldByName(Kat::Xtra(lNr));
        if (lNr > anzL) xtra.SetValue(false);
        hasXtra = hasXtra || xtra.AsBoolean();
    }
    // If the class has no fee, its extra runners pay nothing.
    const bool isFrei = katDB.FieldByName(Kat::Startgeld).AsFloat() == 0;
    TField& startgeldXtra = katDB.FieldByName(Kat::StartgeldXtra);
    if (hasXtra && isFrei && startgeldXtra.IsNull()) startgeldXtra.SetValue(0);
    if (!hasXtra || isFrei) return;
    check.CheckEingabe(katDB, Kat::StartgeldXtra);
    check.CheckFehler();
    if (startgeldXtra.AsFloat() == 0 &&
        !check.Confirm(KatCaption, "Xtra-Laeufer zahlen kein Startgeld?")) {
        check.FocusFieldAndAbort(Kat::StartgeldXtra);
    }
}

bool MustAdjustTeams(const TDataSet& katDB, const TKarteiTable& teilnDB) {
    bool isChanged = FieldValueOrMinusOne(katDB, Kat::AnzL) != FormerNr(katDB, Kat::AnzL);
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        const TField& xtra = katDB.FieldByName(Kat::Xtra(lNr));
        isChanged |= xtra.OldValue().toBool() != xtra.AsBoolean();
    }
    const bool isNew = FormerNr(katDB, Kat::KatNr) == -1;
    return !isNew && isChanged &&
           HasRecord(teilnDB, Teiln::KatNr, FieldValueOrMinusOne(katDB, Kat::KatNr));
}

void ConfirmAdjustTeams(IEingabeCheck& check, const TDataSet& katDB, const TKarteiTable& teilnDB,
                        const TUrWKDaten& wk) {
    bool isLess = FieldValueOrMinusOne(katDB, Kat::AnzL) < FormerNr(katDB, Kat::AnzL);
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        const TField& xtra = katDB.FieldByName(Kat::Xtra(lNr));
        isLess |= xtra.OldValue().toBool() && !xtra.AsBoolean();
    }
    const char* const question =
        isLess ? "Sie wollen die Anzahl Runden/Laeufer fuer diese Kategorie veraendern.\\\\nDamit "
                 "werden bei allen Staffeln dieser Kategorie Laeufer geloescht oder ergaenzt."
               : "Alle Staffeln dieser Kategorie bekommen weitere Laeufer. Geloescht wird niemand.";
    const QString verluste =
        VerlusteIfAdjustedToKat(wk, katDB,
                                TeamFilterForKat(teilnDB, FieldValueOrMinusOne(katDB, Kat::KatNr)))
            .Text();
    const bool isAgreed = verluste.isEmpty()
                              ? check.Confirm({}, question)
                              : check.FrageNein({}, VerlusteQuestionText(question, verluste));
    if (!isAgreed) check.FocusFieldAndAbort(Kat::AnzL);
}

TNewStartgelder NewStartgelderIfConfirmed(IEingabeCheck& check, const TDataSet& katDB,
                                          const TKarteiTable& teilnDB, const TZuschlag& zuschlag) {
    TTableCursor teams(teilnDB);
    const TNewStartgelder fees = ComputeStartgelderAfterKatEdit(teams, katDB, zuschlag);
    const bool isForAll =
        !fees.empty() &&
        check.FrageNein("Startgeld", MLText("Soll das neue Startgeld auch fuer die Staffeln "
                                            "gelten, die schon gemeldet sind (%1)?")
                                         .arg(fees.size()));
    return isForAll ? fees : TNewStartgelder();
}

void CheckDeleteKat(IEingabeCheck& check, const TDataSet& katDB, const TKarteiTable& teilnDB) {
    if (HasRecord(teilnDB, Teiln::KatNr, FieldValueOrMinusOne(katDB, Kat::KatNr))) {
        check.RejectAndAbort("Kategorie wird noch verwendet");
    }
}

// --- Clubs ---

void CheckClubNrAndName(IEingabeCheck& check, TKarteiTable& clubDB, const TKarteiTable& teilnDB) {
    check.CheckEingabe(clubDB, Keys(Club::ClubNr, Club::Ort));
    check.CheckFehler();
    const QString ort = clubDB.FieldByName(Club::Ort).AsString();
    if (!IsFieldUnique(clubDB.FieldByName(Club::ClubNr))) {
        check.SetFehler(Club::ClubNr, "Club-Nr. schon vorhanden");
    }
    if (!IsClubFieldUnique(clubDB.FieldByName(Club::Ort), ort,
                           clubDB.FieldByName(Club::Abk).AsString())) {
        check.SetFehler(Club::Ort, "Verein schon vorhanden");
    }
    check.CheckFehler();

    const int altClubNr = FormerNr(clubDB, Club::ClubNr);
    const bool isOtherNr =
        altClubNr != -1 && FieldValueOrMinusOne(clubDB, Club::ClubNr) != altClubNr;
    if (isOtherNr && altClubNr == VakantClubNr) {
        check.SetFehler(Club::ClubNr,
                        "Die Nummer des Vakant-Vereins darf nicht veraendert werden.");
    } else if (isOtherNr && HasRecord(teilnDB, Teiln::ClubNr, altClubNr)) {
        check.SetFehler(Club::ClubNr, "Verein wird noch verwendet");
    }
    check.CheckFehler();
}

void CheckAndConfirmClub(IEingabeCheck& check, TKarteiTable& clubDB, const TKarteiTable& teilnDB) {
    CheckClubNrAndName(check, clubDB, teilnDB);
    if (FormerNr(clubDB, Club::ClubNr) == VakantClubNr &&
        !IsVakantName(clubDB.FieldByName(Club::Ort).AsString()) &&
        !check.Confirm("Vakant-Verein",
                       "Wollen Sie wirklich den Namen des Vakant-Vereins aendern?")) {
        check.FocusFieldAndAbort(Club::Ort);
    }
}

void CheckClubUnused(IEingabeCheck& check, const TDataSet& clubDB, const TKarteiTable& teilnDB) {
    if (HasRecord(teilnDB, Teiln::ClubNr, FieldValueOrMinusOne(clubDB, Club::ClubNr))) {
        check.RejectAndAbort("Verein wird noch verwendet");
    }
}

void CheckDeleteClub(IEingabeCheck& check, const TDataSet& clubDB, const TKarteiTable& teilnDB) {
    if (FieldValueOrMinusOne(clubDB, Club::ClubNr) == VakantClubNr) {
        check.RejectAndAbort("Der Vakant-Verein darf nicht geloescht werden.");
    }
    CheckClubUnused(check, clubDB, teilnDB);
}
