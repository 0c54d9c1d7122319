// Lists stay open all day. After a refresh they must show teams entered since, also the list for
// printing maps.
#include "reports/window/BaseReport.h"
#include "shell/MainMenu.h"
#include "support/app/Program.h"

namespace {

std::vector<std::string> Lists() {
    std::vector<std::string> names;
    for (const TMenu& menu : MainMenus()) {
        for (const TMenuColumn& column : menu.Columns) {
            for (const TMenuGroup& group : column) {
                for (const TMenuEntry& entry : group.Entries) {
                    const bool isList =
                        entry.Action.Opens == TOpens::Report && entry.OnlyFor != TOnlyFor::Daze;
                    if (isList && entry.Action.Guard == TGuard::None)
                        names.emplace_back(entry.Name);
                }
            }
        }
    }
    return names;
}

class NewTeams : public ProgramTest {};

TEST_F(NewTeams, AreInEachListOfTeamsAfterItsRefresh) {
    WindowsDetail::Modals::Instance().Unexpected = [](TZNForm* box) { Press(box, "Enter"); };
    Start();
    int lists = 0;
    for (const std::string& name : Lists()) {
        if (!Main->MenuItem(name.c_str())->isEnabled()) continue; // belongs to the archive
        const int teams = Wk.Count("Teiln");
        auto* const list = Open<TBaseReportForm>(name.c_str());
        if (!list) continue;
        auto* const rows = FindPart<TZNGridView>(list, "tvReportAuswahl");
        const int before = rows->RowCount();
        const int team = Wk.AddTeam("D21", "Neu", {"Kim", "Toni"});
        Wk.Set("Teiln", team, {{"StartNr", 200 + team}, {"ClubNr", 1}});
        Press(list, "F5");
        if (before >= teams) { // has a row for each team
            ++lists;
            EXPECT_GT(rows->RowCount(), before) << name;
        }
        FreeForm(list);
        Settle();
    }
    EXPECT_GT(lists, 10);
}

} // namespace
