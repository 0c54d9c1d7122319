#include "data/dialogs/ConfirmNullzeit.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceKat.h"
#include "data/rules/TableChanges.h"
#include "data/rules/Verluste.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"

static bool ConfirmShiftedStarts(QWidget* owner, const TQVWKDaten& wk, int nullzeit) {
    TTableCursor kats(wk.CreateWKTable(Kat::Table));
    const TRaceKats all = ReadKats(kats);
    const auto kat = std::ranges::find_if(all, &TRaceKat::HasStart);
    if (kat == all.end()) return true;
    const auto text = [&](int zeroTime) {
        return TWKZeit().Init(kat->StartZ1, SSMMSS, zeroTime, true).RptText();
    };
    return FrageJaNein(
        owner, "Nullzeit",
        MLText("Die geplanten Startzeiten verschieben sich mit der Nullzeit. %1 "
               "startet dann um %2 statt um %3.\\\\nWollen Sie die Nullzeit aendern?")
            .arg(kat->KatKurz, text(nullzeit), text(wk.NullZeit)));
}

bool ConfirmNullzeitChange(QWidget* owner, const TQVWKDaten& wk, int nullzeit) {
    if (nullzeit == wk.NullZeit || !wk.NzDatum.isValid()) return true; // no stored time changes
    const int count = CountStaffelnWithZiel(
        wk, [](int) { return true; }, 1);
    if (count == 0) return ConfirmShiftedStarts(owner, wk, nullzeit);
    return FrageNein(
        owner, "Nullzeit",
        MLText("%1 Staffeln haben bereits Zielzeiten. Diese behalten ihre Uhrzeit, die "
               "geplanten Startzeiten verschieben sich mit der Nullzeit: die "
               "Ergebnisse aendern sich.\\\\nWollen Sie die Nullzeit wirklich aendern?")
            .arg(count));
}

// Asks for confirmation if the competition has results or read cards. Doesn't ask if the date
// changes by one day, which may be a correction for a night race.
bool ConfirmDateChange(QWidget* owner, const TQVWKDaten& wk, QDate date) {
    const QDate former = wk.NzDatum.date();
    if (!former.isValid() || std::abs(former.daysTo(date)) <= 1) return true;
    const TVerluste all = VerzVerluste(wk.aktWKVerz, false);
    if (all[TVerluste::CardReadouts] + all[TVerluste::Ergebnisse] == 0) return true;
    TVerluste stays;
    for (const auto art : {TVerluste::MietChips, TVerluste::CardReadouts, TVerluste::Ergebnisse,
                           TVerluste::Payments}) {
        stays[art] = all[art];
    }
    return FrageNein(
        owner, "Datum",
        MLText("Es bleiben: %1.\\\\nFuer einen neuen Wettkampf nehmen Sie \"Kopieren\": dort "
               "waehlen Sie, was mitkommt. Wer hier \"N Ang\" oder \"Aufg\" ist, wird auch am "
               "neuen Datum nicht vermisst.\\\\nWollen Sie das Datum trotzdem aendern?")
            .arg(stays.Text()));
}
