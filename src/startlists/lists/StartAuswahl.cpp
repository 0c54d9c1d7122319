/*
 * Builds the selections from which report windows take their keys: start times, classes, or the
 * restart legs of classes. Each Define method sets up fields and grid columns, names the time
 * column in ZeitColumn and stores a function in OnFillMemAuswahl, which FillMemAuswahl() runs
 * later to append the rows. A window that sets up its own selection must override FillMemAuswahl()
 * or set that function, since calling an empty std::function throws.
 */
#include "startlists/lists/StartAuswahl.h"

#include "data/rules/XtraLNr.h"
#include "data/rules/names/LookupTexts.h"
#include "framework/grid/GridCells.h"

// Columns of the selections.
static constexpr auto RowKey = "RowKey";
static constexpr auto RestartZ = "RestartZ";
static constexpr auto KatTypName = "KatTypName";

TStartAuswahlForm::TStartAuswahlForm(QWidget* owner, const char* name, const TListInfo& info)
    : TListForm(owner, name, info) {
    gb_ZeitFormat->show();
    HasPlannedTimes = true;
}

TZNGridColumn* TStartAuswahlForm::GetZeitColumn() {
    return ZeitColumn.isEmpty() ? nullptr : &tvReportAuswahl->Column(ZeitColumn);
}

// --- Times ---

void TStartAuswahlForm::DefineZeitAuswahl(std::function<std::set<int>(const TRaceKats&)> zeiten) {
    DefineMemAuswahl({{Kat::StartZ1, ftInteger}}, {.Key = Kat::StartZ1, .SortBy = {Kat::StartZ1}},
                     {{Kat::StartZ1, "Startzeit", 120, cvShown, ZeitCells()}});
    ZeitColumn = Kat::StartZ1;
    // ZeitColumn must be set first, because GetZeitColumn() returns null while it is empty.
    GetZeitColumn()->Customizing = false;
    // The function is moved into the lambda because it runs after this method has returned.
    OnFillMemAuswahl = [this, zeiten = std::move(zeiten)] {
        for (const int zeit : zeiten(ReadKats(KatDB))) {
            AppendAuswahlRow({}, {{Kat::StartZ1, zeit}});
        }
    };
}

void TStartAuswahlForm::DefineZeitAuswahl(TZeitByLeg TRaceKat::*zeiten) {
    DefineZeitAuswahl([zeiten](const auto& kats) { return DistinctZeiten(kats, zeiten); });
}

// --- Classes ---

void TStartAuswahlForm::DefineKatAuswahl() {
    DefineKatOrRestartLegAuswahl(Kat::StartZ1, false);
}

void TStartAuswahlForm::DefineRestartLegAuswahl() {
    DefineKatOrRestartLegAuswahl(RestartZ, true);
}

void TStartAuswahlForm::DefineKatOrRestartLegAuswahl(const QString& zeitField, bool byRestartLeg) {
    // The key must differ in each row. A class can have several restart legs, so their rows use
    // RowKey, while KatNr is enough for one row per class.
    DefineMemAuswahl({{RowKey, ftInteger},
                      {Kat::KatNr, ftInteger},
                      {Kat::KatKurz, ftString},
                      {Kat::KatLang, ftString},
                      {TeilnSt::LNr, ftInteger},
                      {zeitField, ftInteger},
                      {Kat::KatTyp1, ftInteger},
                      {KatTypName, ftString}},
                     {.Key = byRestartLeg ? RowKey : Kat::KatNr, .SortBy = {Kat::KatNr}},
                     {{Kat::KatNr, "Nr", 60},
                      {Kat::KatKurz, "Kurz", 100},
                      {Kat::KatLang, "Lang", 200},
                      {TeilnSt::LNr, "QV_Strecke", 70, byRestartLeg ? cvShown : cvInternal},
                      {zeitField, "Start", 90, cvShown, ZeitCells()},
                      {KatTypName, "Cat_type", 120},
                      {Kat::KatTyp1, "", 60, cvInternal}});
    ZeitColumn = zeitField;
    mp_KatTyp->show();
    // AddTable() runs once, when the lambda is created, and not at each fill.
    OnFillMemAuswahl = [this, byRestartLeg, &katTypDB = AddTable(KatTyp::Table)] {
        for (const TRaceKat& kat : ReadKats(KatDB)) {
            for (int lNr = 1; lNr <= kat.AnzL; ++lNr) {
                // Without byRestartLeg only leg 1 passes, so a class with three legs gives one row
                // and a class with no legs gives none.
                if (byRestartLeg ? !kat.IsRestartLeg(lNr) : lNr > 1) continue;
                // Class and leg form one number: class 12 and leg 3 give 12 * LNrsPerLeg + 3. The
                // keys stay distinct while leg numbers are below LNrsPerLeg.
                AppendAuswahlRow({}, {{RowKey, kat.KatNr * LNrsPerLeg + lNr},
                                      {Kat::KatNr, kat.KatNr},
                                      {Kat::KatKurz, kat.KatKurz},
                                      {Kat::KatLang, kat.KatLang},
                                      {TeilnSt::LNr, lNr},
                                      {ZeitColumn, byRestartLeg ? kat.RestartZ[lNr] : kat.StartZ1},
                                      {Kat::KatTyp1, kat.KatTyp1},
                                      {KatTypName, GetKatTypName(kat.KatTyp1, katTypDB)}});
            }
        }
    };
}

TStartAuswahlForm::TKatLeg TStartAuswahlForm::RestartLegOf(TGridRecord row) const {
    return {tvReportAuswahl->Value(row, Kat::KatNr).toInt(),
            tvReportAuswahl->Value(row, TeilnSt::LNr).toInt()};
}
