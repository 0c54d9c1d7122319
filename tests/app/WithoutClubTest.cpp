// Teams may have no club. Each list by club must include them, and people can deselect them.
#include "data/race/ListClub.h"
#include "data/schema/FieldNames.h"
#include "reports/window/BaseReport.h"
#include "shell/MainMenu.h"
#include "support/app/Program.h"

namespace {

// Returns menu entries such as "Startliste nach Vereinen".
QStringList ListsByClub() {
    QStringList lists;
    for (const TMenu& menu : MainMenus()) {
        for (const TMenuColumn& column : menu.Columns) {
            for (const TMenuGroup& group : column) {
                for (const TMenuEntry& entry : group.Entries) {
                    const bool isReport = entry.Action.Opens == TOpens::Report ||
                                          entry.Action.Opens == TOpens::ReportOf;
                    // The hint is compared by its end, so any text may stand before it.
                    // miMldRptStartgeld is taken by name, whatever its hint says.
                    const bool isOfClubs = QString(entry.Hint).endsWith("nach Vereinen") ||
                                           entry.Name == QString("miMldRptStartgeld");
                    const bool isOfArchive = QString(entry.Action.Window).contains("Archiv");
                    if (isReport && isOfClubs && !isOfArchive) lists += entry.Name;
                }
            }
        }
    }
    return lists;
}

class WithoutClub : public ProgramTest {
protected:
    static bool NamesThem(const TBaseReportForm& list) {
        // Searches the text lines of the report itself, not the selection grid, so a row in the
        // grid alone doesn't make this true.
        return std::ranges::any_of(list.ReportWriter.ZeilenListe, [](const TReportZeile& zeile) {
            return zeile.Zeilentext.contains(NoClubGroupText);
        });
    }
};

} // namespace

TEST_F(WithoutClub, TeamsAreInEveryListByClub) {
    Wk.Set("Teiln", 1, {{"ClubNr", {}}});
    Wk.Set("Teiln", 2, {{"ClubNr", 77}}); // there is no such club
    Wk.Set("Kat", 1, {{"RestartZ2", 2 * Zeit::Stunde}});
    // The answer must be queued before the box opens, hence ahead of Start().
    AnswerNextBox("OK"); // reports the missing club
    Start();
    const QStringList lists = ListsByClub();
    // If the filter matched nothing, the loop below would pass without checking a single list.
    EXPECT_GE(lists.size(), 9);
    for (const QString& name : lists) {
        SCOPED_TRACE(name.toStdString());
        auto* const list = Open<TBaseReportForm>(name);
        ASSERT_TRUE(list);
        EXPECT_TRUE(NamesThem(*list));
        const TZNAuswahlView& view = *list->tvReportAuswahl;
        for (int i = 0; i < view.RowCount(); ++i) {
            const TGridRecord row = view.RecordAt(i);
            // The row is found by its club number, so its position in the grid doesn't matter.
            if (view.Value(row, Club::ClubNr) == NoClubGroupNr) {
                list->tvReportAuswahl->SetSelected(row, false);
            }
        }
        // F5 applies the new selection to the report. NamesThem() reads the report's lines, so
        // checking before F5 could still see the old ones.
        Press(list, "F5");
        EXPECT_FALSE(NamesThem(*list));
        list->Close();
        Settle();
    }
}

TEST_F(WithoutClub, TheRowWithoutClubAppearsOnlyIfATeamHasNoClub) {
    Start();
    auto* const list = Open<TBaseReportForm>("miMldRptMeldungenClubs");
    EXPECT_EQ(list->tvReportAuswahl->RowCount(), 3);
    // Team 1 loses its club while the list is open. F5 must pick that up and add one row: 3 + 1 =
    // 4.
    Wk.Set("Teiln", 1, {{"ClubNr", {}}});
    Press(list, "F5");
    EXPECT_EQ(list->tvReportAuswahl->RowCount(), 4);
    EXPECT_TRUE(NamesThem(*list));
}
