#include "courses/rules/BahnChecks.h"

#include "courses/rules/PrintedMaps.h"
#include "data/rules/TableChanges.h"
#include "data/rules/Verluste.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/work/ConfirmVerluste.h"
#include "tables/dataset/RecordReader.h"

namespace {

constexpr int MaxStartCodeNr = 9;
constexpr int MaxCodeNr = 9999;
constexpr char BahnInUse[] = "Bahn wird noch verwendet";
constexpr char CodeNrInUse[] = "Code-Nr. wird noch in einer Bahn verwendet";

QStringList NumberedFieldNames(TNumberedField field, int count) {
    QStringList names;
    for (int i = 1; i <= count; ++i) names += field(i);
    return names;
}

bool IsInAnyRecord(TDataSet& table, const QStringList& fields, int number) {
    for (TRecordReader record(table, fields); record.Next();) {
        for (int i = 0; i < fields.size(); ++i) {
            const QVariant value = record.Value(i);
            if (!value.isNull() && value.toInt() == number) return true;
        }
    }
    return false;
}

void CheckRange(IEingabeCheck& check, const TField& field, int max) {
    if (field.AsInteger() >= 1 && field.AsInteger() <= max) return;
    check.SetFehler(field.FieldName(), GetErlaubteWerteText(1, max));
}

std::optional<int> OldValueIfChanged(const TField& field) {
    const QVariant former = field.OldValue();
    if (former.isNull() || former.toInt() == field.AsInteger()) return {};
    return former.toInt();
}

bool IsPostenDefined(const TField& codeNr, TDataSet& posBesDB) {
    return !posBesDB.Lookup(PosBes::CodeNr, codeNr.Value(), PosBes::CodeNr).isNull();
}

TBahnSnapshot ReadBahnSnapshot(const TUrWKDaten& wk) {
    TTableCursor kats(wk.CreateWKTable(Kat::Table)), teams(wk.CreateWKTable(Teiln::Table)),
        runners(wk.CreateWKTable(TeilnSt::Table)), bahnen(wk.CreateWKTable(Bahnen::Table)),
        teile(wk.CreateWKTable(BahnTeil::Table));
    return TBahnSnapshot({kats, teams, runners, bahnen, teile});
}

} // namespace

// --- Courses and controls ---

bool IsBahnUnused(int bahnNr, TDataSet& katDB) {
    katDB.Refresh();
    return !IsInAnyRecord(katDB, NumberedFieldNames(Kat::BahnNr, MaxLegs), bahnNr);
}

bool IsCodeNrUnused(int codeNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB) {
    if (codeNr <= MaxStartCodeNr) {
        bahnenDB.Refresh();
        return !IsInAnyRecord(bahnenDB, {Bahnen::StartCodeNr}, codeNr);
    }
    bahnTeilDB.Refresh();
    return !IsInAnyRecord(bahnTeilDB, NumberedFieldNames(BahnTeil::CodeNr, MaxTeilPosten), codeNr);
}

void CheckAndCompleteBahn(IEingabeCheck& check, TKarteiTable& bahnenDB, TDataSet& katDB) {
    check.CheckEingabe(bahnenDB, Keys(Bahnen::BahnNr, Bahnen::Bez, Bahnen::AnzVar, Bahnen::AnzTb));
    check.CheckFehler();

    const TField& bahnNr = bahnenDB.FieldByName(Bahnen::BahnNr);
    if (!IsFieldUnique(bahnNr)) check.SetFehler(Bahnen::BahnNr, "Bahn-Nr. schon vorhanden");
    if (!IsFieldUnique(bahnenDB.FieldByName(Bahnen::Bez))) {
        check.SetFehler(Bahnen::Bez, "Bezeichnung schon vorhanden");
    }
    check.CheckFehler();

    if (const auto former = OldValueIfChanged(bahnNr); former && !IsBahnUnused(*former, katDB)) {
        check.SetFehler(Bahnen::BahnNr, BahnInUse);
    }
    check.CheckFehler();

    TField& anzTb = bahnenDB.FieldByName(Bahnen::AnzTb);
    if (bahnenDB.FieldByName(Bahnen::SimpleModus).AsBoolean()) return anzTb.SetValue(1);
    CheckRange(check, bahnenDB.FieldByName(Bahnen::AnzVar), MaxVarianten);
    CheckRange(check, anzTb, MaxTeile);
    check.CheckFehler();
}

void ConfirmTeilLoss(IEingabeCheck& check, const TDataSet& bahnenDB, const TUrWKDaten& wk) {
    const QVariant former = bahnenDB.FieldByName(Bahnen::BahnNr).OldValue();
    if (bahnenDB.State() != dsEdit || former.isNull()) return;
    const auto isLost = [&](int bahnNr, int tbNr, const QString& var) {
        return bahnNr == former.toInt() && !HasBahnTeil(bahnenDB, tbNr, var);
    };
    const TVerluste verluste = PostenlistenVerluste(wk, isLost);
    if (verluste.IsEmpty()) return;
    const TBahnSnapshot currentState = ReadBahnSnapshot(wk);
    TBahnSnapshot changedState = currentState;
    changedState.Bahnen[former.toInt()].SimpleModus =
        bahnenDB.FieldByName(Bahnen::SimpleModus).AsBoolean();
    std::erase_if(changedState.Teile,
                  [&](const auto& teil) { return std::apply(isLost, teil.first); });
    QStringList texts{WrongMapsText(currentState, changedState)};
    texts.removeAll(QString());
    constexpr char question[] = "Die Bahn hat danach weniger Varianten oder Teile.\\\\nTrotzdem "
                                "speichern?";
    texts += VerlusteQuestionText(question, verluste.Text());
    if (!check.FrageNein({}, texts.join('\n'))) check.FocusFieldAndAbort(Bahnen::AnzVar);
}

bool NeedsChipRecheck(const TDataSet& table) {
    static const QStringList harmless =
        Keys(Bahnen::Bez, BahnTeil::ImportVar, BahnTeil::BahnKm, BahnTeil::BahnHm).split(';');
    for (int i = 0; i < table.FieldCount(); ++i) {
        const TField& field = table.Fields(i);
        if (field.FieldKind() != fkData || harmless.contains(field.FieldName())) continue;
        if (field.Value() != field.OldValue()) return true;
    }
    return false;
}

void CheckDeleteBahn(IEingabeCheck& check, int bahnNr, TDataSet& katDB) {
    if (!IsBahnUnused(bahnNr, katDB)) check.RejectAndAbort(BahnInUse);
}

void CheckPosten(IEingabeCheck& check, TKarteiTable& posBesDB, TDataSet& bahnenDB,
                 TDataSet& bahnTeilDB) {
    check.CheckEingabe(posBesDB, Keys(PosBes::CodeNr, PosBes::PBes));
    check.CheckFehler();
    const TField& codeNr = posBesDB.FieldByName(PosBes::CodeNr);
    CheckRange(check, codeNr, MaxCodeNr);
    check.CheckFehler();
    if (!IsFieldUnique(codeNr)) check.SetFehler(PosBes::CodeNr, "Code-Nr. schon vorhanden");
    check.CheckFehler();
    const auto former = OldValueIfChanged(codeNr);
    if (former && !IsCodeNrUnused(*former, bahnenDB, bahnTeilDB)) {
        check.SetFehler(PosBes::CodeNr, CodeNrInUse);
    }
    check.CheckFehler();
}

void CheckDeletePosten(IEingabeCheck& check, int codeNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB) {
    if (!IsCodeNrUnused(codeNr, bahnenDB, bahnTeilDB)) check.RejectAndAbort(CodeNrInUse);
}

// --- The courses of a class ---

QList<int> BahnNrsAfterFirstLegChange(QList<int> bahnNrs, const TBahnDef& chosen) {
    const int former = bahnNrs.value(0, KeineBahn);
    const bool hadOne = former != KeineBahn && bahnNrs.count(former) == bahnNrs.size();
    const bool isForAll = chosen.AnzVar == bahnNrs.size() || hadOne;
    for (qsizetype i = 0; i < bahnNrs.size(); ++i) {
        const bool isOpen = chosen.SimpleModus && bahnNrs[i] == KeineBahn;
        if (i == 0 || isForAll || isOpen) bahnNrs[i] = chosen.BahnNr;
    }
    return bahnNrs;
}

void CheckAndConfirmKatBahnen(IEingabeCheck& check, const TDataSet& katDB,
                              const TBahnDefs& bahnen) {
    const TKatBahnen kat = GetKatBahnen(katDB);
    const QList<int> missing = kat.LegsOn(KeineBahn);
    if (missing.size() == kat.AnzL()) return;
    for (const int leg : missing.contains(1) ? QList{1} : missing) {
        check.SetFehler(Kat::BahnNr(leg), "Eingabe fehlt");
    }
    check.CheckFehler();

    for (int leg = 1; leg <= kat.AnzL(); ++leg) {
        const auto bahn = bahnen.find(kat.BahnNr(leg));
        if (bahn == bahnen.end() || bahn->SimpleModus || bahn->HasSingleKombi()) continue;
        const auto legs = kat.LegsOn(bahn->BahnNr).size();
        if (bahn->AnzVar == legs) continue;
        const QString text =
            MLText("Anzahl Varianten dieser Bahn:") + ' ' + QString::number(bahn->AnzVar);
        const QString onLegs =
            MLText("Strecken der Kategorie mit dieser Bahn:") + ' ' + QString::number(legs);
        if (check.Confirm({}, text + '\n' + onLegs + '\n' + MLText("Trotzdem speichern?"))) return;
        check.SetFehler(Kat::BahnNr(leg), text);
        check.CheckFehler();
    }
}

// --- Printed maps ---

void ConfirmWrongMaps(IEingabeCheck& check, const TDataSet& katDB, const TUrWKDaten& wk) {
    const TKatBahnen kat = GetKatBahnen(katDB);
    const QList<int> legs = kat.LegNumbers();
    const auto changed = std::ranges::find_if(legs, [&](int leg) {
        const TField& bahnNr = katDB.FieldByName(Kat::BahnNr(leg));
        return !VarEqual(bahnNr.Value(), bahnNr.OldValue());
    });
    if (changed == legs.end()) return;

    const TBahnSnapshot currentState = ReadBahnSnapshot(wk);
    TBahnSnapshot changedState = currentState;
    changedState.Kats[kat.KatNr] = kat;
    const QString text = WrongMapsText(currentState, changedState);
    if (text.isEmpty() || check.FrageNein({}, text + '\n' + MLText("Trotzdem speichern?"))) return;
    check.FocusFieldAndAbort(Kat::BahnNr(*changed));
}

QString WrongMapsQuestion(const TDataSet& bahnTeilDB, const TUrWKDaten& wk) {
    const TBahnSnapshot currentState = ReadBahnSnapshot(wk);
    TBahnSnapshot changedState = currentState;
    changedState
        .Teile[{bahnTeilDB.FieldByName(BahnTeil::BahnNr).AsInteger(),
                bahnTeilDB.FieldByName(BahnTeil::TbNr).AsInteger(),
                bahnTeilDB.FieldByName(BahnTeil::Var).AsString()}]
        .Posten = ReadQVBahnPostenFromDB(bahnTeilDB);
    const QString text = WrongMapsText(currentState, changedState);
    return text.isEmpty() ? text : text + '\n' + MLText("Trotzdem speichern?");
}

// --- Replacement controls ---

bool ConfirmPosReservAndTestUnique(IEingabeCheck& check, TKarteiTable& posReservDB,
                                   TDataSet& posBesDB) {
    check.CheckEingabe(posReservDB, Keys(PosReserv::CodeNr, PosReserv::ReserveCodeNr));
    check.CheckFehler();
    const TField& codeNr = posReservDB.FieldByName(PosReserv::CodeNr);
    const TField& reserve = posReservDB.FieldByName(PosReserv::ReserveCodeNr);
    posBesDB.Refresh();
    if (!IsPostenDefined(codeNr, posBesDB))
        check.SetFehler(PosReserv::CodeNr, "Code-Nr. unbekannt");
    check.CheckFehler();
    if (codeNr.AsInteger() == reserve.AsInteger()) {
        check.SetFehler(PosReserv::ReserveCodeNr, "Die Codenummern muessen unterschiedlich sein.");
    }
    check.CheckFehler();
    constexpr char question[] = "Ersatzposten sollten nicht im normalen Postennetz definiert "
                                "sein.\\\\nTrotzdem speichern?";
    if (IsPostenDefined(reserve, posBesDB) && !check.FrageNein({}, question)) {
        check.FocusFieldAndAbort(PosReserv::ReserveCodeNr);
    }
    return IsFieldUnique(codeNr) && IsFieldUnique(reserve);
}

QStringList CurrentPosReservFindings(TKarteiTable& posReservDB, TDataSet& posBesDB) {
    const TField& reserve = posReservDB.FieldByName(PosReserv::ReserveCodeNr);
    QStringList findings;
    if (!IsFieldUnique(posReservDB.FieldByName(PosReserv::CodeNr))) {
        findings += "Der Posten hat mehrere verschiedene Ersatz-Codenummern.";
    }
    if (!IsFieldUnique(reserve)) {
        findings += "Die Ersatz-Codenummer ist mehreren verschiedenen Posten zugeordnet.";
    }
    if (IsPostenDefined(reserve, posBesDB))
        findings += "Die Ersatz-Codenummer ist im Postennetz definiert.";
    return findings;
}
