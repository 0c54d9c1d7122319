#include "data/dialogs/NullzeitFrage.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/Verluste.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"

bool FrageNullzeit(QWidget* owner, const TQVWKDaten& wk, int nullzeit) {
    const int count = nullzeit == wk.NullZeit ? 0
                                              : StaffelnMitZiel(
                                                    wk, [](int) { return true; }, 1);
    if (count == 0) return true;
    return FrageNein(
        owner, "Nullzeit",
        MLText("%1 Staffeln haben bereits Zielzeiten. Diese behalten ihre Uhrzeit, die "
               "geplanten Startzeiten verschieben sich mit der Nullzeit: die "
               "Ergebnisse aendern sich.\\\\nWollen Sie die Nullzeit wirklich aendern?")
            .arg(count));
}
