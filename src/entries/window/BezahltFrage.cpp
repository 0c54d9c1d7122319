#include "entries/window/BezahltFrage.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/Zahlungen.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/ReportValues.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/files/Files.h"

#include <numeric>

namespace {

constexpr char Caption[] = "Bezahlte Staffeln";
constexpr std::size_t MostNames = 5;

QString Betrag(TCents cents) {
    return BetragFeldToRptStr(FromCents(cents));
}

// "12  OLG Altdorf 1  H21", or the first of many.
QString NamesOf(const TUnterschiede& teams) {
    QStringList lines;
    for (std::size_t i = 0; i < std::min(teams.size(), MostNames); ++i) lines += teams[i].Name;
    if (teams.size() > MostNames) {
        lines += MLText("und %1 weitere Staffeln").arg(teams.size() - MostNames);
    }
    return lines.join('\n');
}

QString QuestionText(const TUnterschiede& teams) {
    TCents before = 0, now = 0;
    for (const TUnterschied& team : teams) {
        before += team.Vorher;
        now += team.Jetzt;
    }
    return NamesOf(teams) + "\n\n" +
           MLText("Statt %1 sind jetzt %2 zu bezahlen.").arg(Betrag(before), Betrag(now)) + '\n' +
           MLText(now < before ? "Ist der Unterschied zurueckgezahlt?"
                               : "Ist der Unterschied bezahlt?") +
           "\n\n" +
           MLText("Bei \"Nein\" kommen %1 in die Spalte \"Bezahlt\" der Vereine.")
               .arg(Betrag(before - now));
}

TUnterschiede Buche(const TUnterschiede& teams) {
    TKarteiTable clubDB = AktWK()->CreateWKTable(Club::Table);
    clubDB.Open();
    TTableTransaction transaction(clubDB);
    TUnterschiede without = BucheOffen(clubDB, teams);
    transaction.Commit();
    return without;
}

// The bill is right without it; but a portal that hears of it later would be booked once more.
void Note(const TUnterschiede& teams, bool isPaid) try {
    const TLastLinesTurn turn(AktWK()->aktWKVerz);
    TLastLines zahlungen = ReadZahlungen(*AktWK());
    NoteUnterschiede(zahlungen, teams, isPaid);
    zahlungen.Save();
} catch (const EFileError& error) {
    qWarning().noquote() << error.what();
}

} // namespace

void FrageBezahlt(QWidget* owner, const TUnterschiede& unterschiede) {
    if (unterschiede.empty()) return;
    const QString question = QuestionText(unterschiede);
    while (!FrageNein(owner, Caption, question)) {
        try {
            const TUnterschiede without = Buche(unterschiede);
            Note(unterschiede, false);
            if (without.empty()) return;
            QStringList lines{MLText("Ohne Verein ist kein Platz dafuer. Offen bleiben:")};
            for (const TUnterschied& team : without)
                lines += team.Name + ": " + Betrag(team.Mehr());
            return ShowMeldung(owner, Caption, lines.join('\n'));
        } catch (const EDatabaseError& error) {
            // Another PC has the club in hand: nobody's money may get lost by that.
            ShowDatabaseError(owner, error, Club::Table);
        }
    }
    Note(unterschiede, true);
}
