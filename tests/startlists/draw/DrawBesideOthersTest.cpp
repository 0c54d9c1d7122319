#include "framework/tabledb/DBEngine.h"
#include "startlists/rules/StartNrDraw.h"
#include "support/engine/SecondProcess.h"
#include "support/startlists/Boards.h"

namespace {

std::unique_ptr<TKarteiEngine> peerEngine;
std::unique_ptr<TKarteiTable> peerTeams;

// Another PC edits this team's record.
const TPeerAction editAction("edit", [](const TPeerArguments& a) {
    QCoreApplication::setApplicationName("QV12");
    peerEngine = std::make_unique<TKarteiEngine>();
    InitDBEngine();
    peerTeams = std::make_unique<TKarteiTable>(QString::fromStdString(a[0]), Teiln::Table);
    peerTeams->Open();
    peerTeams->Locate(Teiln::IdNr, std::stoi(a[1]));
    peerTeams->Edit();
    return "";
});
const TPeerAction leaveAction("leave", [](const TPeerArguments&) {
    peerTeams->Cancel();
    return "";
});

class DrawBesideOthers : public StartTest {};

TEST_F(DrawBesideOthers, ALockedTeamKeepsAllClassesUnchanged) {
    const int h = AddKat("H", {{Kat::StartNr1, 1}}), d = AddKat("D", {{Kat::StartNr1, 3}});
    AddTeams(h, "1 2");
    const std::vector<int> last = AddTeams(d, "3 4");
    TSecondProcess peer;
    peer.Call("edit", {wk.Verz().toStdString(), std::to_string(last[1])});
    const std::function<void(TStartNrDraw&)> commands[]{
        [](TStartNrDraw& draw) { draw.DrawAllKats(50); },
        [](TStartNrDraw& draw) { draw.NumberByClub(50, true); },
    };
    for (const auto& command : commands) {
        TStartNrDraw draw(wk.Daten(), vpBack);
        EXPECT_THROW(command(draw), EKarteiEngineError);
        EXPECT_EQ(Numbers(h) + ", " + Numbers(d), "1 2, 3 4");
    }
    peer.Call("leave");
    TStartNrDraw(wk.Daten(), vpBack).DrawAllKats(50);
    EXPECT_EQ(SortedNumbers(h) + ", " + SortedNumbers(d), "50 51, 52 53");
}

} // namespace
