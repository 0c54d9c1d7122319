/*
 * Groups teams by the start time of their class: the constructor offers the times, and
 * WriteRecord() gets one back as key.
 */
#include "startlists/lists/QVRptStlStartzeiten.h"

TQVRptStlStartzeitenForm::TQVRptStlStartzeitenForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlStartzeitenForm", "Startliste nach Startzeiten", 4090005) {
    DefineZeitAuswahl([](const TRaceKats& kats) {
        // The set holds a time once, even if several classes share it, and sorts the times.
        std::set<int> zeiten;
        for (const TRaceKat& kat : kats) {
            if (kat.HasStart()) zeiten.insert(kat.StartZ1);
        }
        return zeiten;
    });
    InitSubIndexes({ByStartNr, ByKat, ByClub, ByEntry});
}

void TQVRptStlStartzeitenForm::WriteRecord(int zeit, TGridRecord) {
    // A team may have no class, so s.Kat is checked before its time is read.
    const auto staffeln =
        Startliste().Staffeln([&](const TRaceTeam& s) { return s.Kat && s.Kat->StartZ1 == zeit; });
    if (staffeln.empty()) return;
    const QString text = MLText("Startzeit") + ": " + Formats().ZeitText(zeit);
    WriteStaffeln({zeit, {{Feld::Startzeit, TitleWithCount(text, staffeln.size())}}}, staffeln);
}
