#include "chips/card/MergeChips.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/ReserveTeiln.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"

namespace {

bool LocateRunnerAndTeam(TStaffelTables& db, const QString& fields, const QVariant& values) {
    return db.TeilnSt.Locate(fields, values) &&
           db.Teiln.Locate(Teiln::IdNr, db.TeilnSt.FieldByName(TeilnSt::StIdNr).Value());
}

void SetMergeText(TDataSet& teilnStDB, const QString& text) {
    TField& field = teilnStDB.FieldByName(TeilnSt::MergeText);
    field.SetValue(text.left(field.Size()));
}

// Also stores secondChipNr in ChipNrBck, unless this field has the number of a stored card.
void StoreMainCard(TStaffelTables& db, const TChipSatz& chip, int secondChipNr,
                   const QString& mergeText) {
    chip.WriteToDB(db.Chip, false);
    const TField& chipNrBck = db.TeilnSt.FieldByName(TeilnSt::ChipNrBck);
    const bool hasSecond =
        !chipNrBck.IsNull() &&
        db.Chip.Locate(Keys(Chip::ChipNr, Chip::TbNr), QVariantList{chipNrBck.Value(), 1});
    const QString former = db.TeilnSt.FieldByName(TeilnSt::MergeText).AsString();
    db.TeilnSt.Edit();
    if (!hasSecond) db.TeilnSt.FieldByName(TeilnSt::ChipNrBck).SetValue(IntToVar(secondChipNr));
    if (!former.contains(mergeText))
        SetMergeText(db.TeilnSt, (former + '\n' + mergeText).trimmed());
    db.TeilnSt.Post();
}

// The current runner must belong to a team for additional cards.
void AssignChipNrInZusatzChipTeam(TStaffelTables& db, int lNr, int chipNr, int mergedIntoChipNr) {
    db.TeilnSt.Edit();
    if (mergedIntoChipNr > 0) {
        SetMergeText(db.TeilnSt,
                     MLText("Gemischt mit Chipnr") + ' ' + QString::number(mergedIntoChipNr));
    }
    db.TeilnSt.FieldByName(TeilnSt::ChipNr).SetValue(chipNr);
    db.TeilnSt.FieldByName(TeilnSt::ChipNrBck).Clear();
    db.TeilnSt.Post();
    db.Teiln.StoreValues({&db.Teiln.FieldByName(Teiln::NCKen(lNr))}, {0});
}

// Deletes the runner's card and card number or, in a reserve team, the whole team. If the runner
// has another card by now, does nothing.
void DeleteCardAndChipNrOrReserve(TStaffelTables& db, const TChipSatz& chip) {
    if (IsChipRead(chip.IdNr, db.Chip) &&
        db.Chip.FieldByName(Chip::ChipNr).AsInteger() != chip.ChipNr) {
        return;
    }
    DeleteChipOfLaeufer(chip.IdNr, db.Chip);
    if (!LocateRunnerAndTeam(db, TeilnSt::IdNr, chip.IdNr)) return;
    if (IsReserveTeam(db.Teiln)) {
        db.DeleteStaffel();
    } else {
        db.TeilnSt.StoreValues({&db.TeilnSt.FieldByName(TeilnSt::ChipNr)}, {QVariant()});
    }
}

// Ignores errors, since cards can be merged without the club for additional cards.
void TryEnsureBckClub(const TQVWKDaten& wk) {
    TKarteiTable clubDB = wk.CreateWKTable(Club::Table);
    TryChanges(clubDB, [&] {
        clubDB.Open();
        CheckBckClub(clubDB);
    });
}

} // namespace

bool DoMergeChips(const TQVWKDaten& wk, bool doSave, int mergedStIdNr, TChipSatz& chip1,
                  TChipSatz& chip2) {
    TChipSatz main = chip1, second = chip2;
    second.ReservePosten = main.ReservePosten;
    second.Check({main.Sollposten, main.Start, main.Ziel});
    main.CheckCode();
    main.InsertFehlendeCodes();
    const QString taken = main.Merge(second);
    if (taken.isEmpty() && !doSave) return false;
    main.RemoveFehlendeCodes();
    second.RemoveFehlendeCodes();
    main.CheckCode();

    TryEnsureBckClub(wk);
    TStaffelTables db(wk);
    TTableTransaction transaction = db.Begin();
    if (!LocateRunnerAndTeam(db, TeilnSt::IdNr, main.IdNr)) return false;
    const int lNr = GetTeilnStLNr(db.TeilnSt);
    StoreMainCard(db, main, second.ChipNr, taken);

    if (LocateRunnerAndTeam(db, Keys(TeilnSt::StIdNr, TeilnSt::LNr),
                            QVariantList{mergedStIdNr, lNr})) {
        const int parkedIdNr = db.TeilnSt.FieldByName(TeilnSt::IdNr).AsInteger();
        AssignChipNrInZusatzChipTeam(db, lNr, second.ChipNr, taken.isEmpty() ? 0 : main.ChipNr);
        if (parkedIdNr != second.IdNr) {
            if (second.IdNr != main.IdNr) DeleteCardAndChipNrOrReserve(db, second);
            second.IdNr = parkedIdNr;
            second.WriteToDB(db.Chip, false);
        }
    }
    transaction.Commit();
    chip1 = main;
    chip2 = second;
    return !taken.isEmpty();
}
