#include "finish/cards/CardQueue.h"

#include "finish/cards/CardCorrections.h"
#include "support/engine/FileCalls.h"
#include "support/engine/SecondProcess.h"
#include "support/finish/Relay.h"

#include <csignal>
#include <thread>

namespace {

std::unique_ptr<TKarteiEngine> peerEngine;
std::unique_ptr<TKarteiTable> peerTable;

void StartPeer() {
    QCoreApplication::setApplicationName("QV12");
    peerEngine = std::make_unique<TKarteiEngine>();
    InitDBEngine();
}

const TPeerAction holdAction("hold", [](const TPeerArguments& a) {
    StartPeer();
    peerTable = std::make_unique<TKarteiTable>(QString::fromStdString(a[0]), "Teiln");
    peerTable->Open();
    a[1] == "table" ? peerTable->LockTable() : peerTable->Edit();
    return "";
});
const TPeerAction releaseAction("release", [](const TPeerArguments&) {
    peerTable.reset();
    peerEngine.reset();
    return "";
});
// Logs a card, and then hangs at the given file change.
const TPeerAction readAction("read", [](const TPeerArguments& a) {
    StartPeer();
    AppCfg().AppSettingsVerz = QString::fromStdString(a[1]);
    TQVWKDaten wk;
    wk.Create(QString::fromStdString(a[0]));
    TCardQueue queue(wk);
    std::vector cards{SimCard("8000011 day=0 31=10:21 32=10:22 33=10:23 finish=10:30")};
    cards[0].LeseZeit = QDateTime::currentDateTime();
    if (!queue.MoveToLogAndQueue(cards)) return "not logged";
    const TFileCalls calls([&a, left = std::stoi(a[2])](const TFileCall&) mutable {
        if (left-- > 0) return TFileCalls::Pass;
        symlink("stopped", (a[1] + "stopped" + a[2]).c_str());
        while (true) pause();
    });
    queue.StoreWaitingCards(false);
    return "stored";
});

// The journal is flushed once, and later flushes fail. So the data are written, but not confirmed.
auto UnconfirmedCommits() {
    return [flushes = 0](const TFileCall& call) mutable {
        const bool isJournal = call.Kind == TFileCall::Flush && call.FileName.ends_with(".jnl");
        return isJournal && ++flushes > 1 ? TFileCalls::Fail : TFileCalls::Pass;
    };
}

class Queue : public RelayTest {
protected:
    Queue() {
        Cards.OnWaiting = [this](const TBaseControlCard& card, const QString& error) {
            Told += QString("%1 %2").arg(card.ChipNr).arg(error);
        };
    }
    void Read(const QString& text) {
        std::vector cards{Card(text)};
        EXPECT_TRUE(Cards.MoveToLogAndQueue(cards));
        Cards.StoreWaitingCards(false);
    }
    bool StoresAll() {
        return Eventually(
            [&] { return Cards.StoreWaitingCards(true), Cards.WaitingChipNrs().isEmpty(); });
    }

    TCardQueue Cards{Wk.Daten()};
    QStringList Told;
};

} // namespace

TEST_F(Queue, CardsWaitInOrderWhileATableIsLocked) {
    Wk.Set("TeilnSt", 3, {{"ChipNr", 8000011}});
    TSecondProcess peer;
    peer.Call("hold", {Wk.Verz().toStdString(), "table"});
    Read("11 31 32 33 @30");
    EXPECT_TRUE(Cards.HasBrieflyLockedCard());
    Read("11 31 32 33 @90");
    EXPECT_EQ(LogEntries(), "8000011>-2 8000011>-2");
    ASSERT_EQ(Told.size(), 2);
    EXPECT_THAT(Told[0].toStdString(), testing::StartsWith("8000011 Zugriffskonflikt"));
    EXPECT_EQ(Wk.Count("Chip"), 0);
    EXPECT_FALSE(Cards.HasBrieflyLockedCard());

    peer.Call("release");
    Read("21 31 32 33 @31");
    EXPECT_EQ(Legs(B, 1), "31");
    EXPECT_TRUE(StoresAll());
    EXPECT_EQ(Legs(A, 3), "30 - 90");
    EXPECT_EQ(LogEntries(), "8000011>1 8000011>3 8000021>4");
    EXPECT_EQ(Told.size(), 2);
}

TEST_F(Queue, ALockedTeamDelaysNoOtherTeam) {
    TSecondProcess peer;
    peer.Call("hold", {Wk.Verz().toStdString(), "record"});
    Read("11 31 32 33 @30");
    Read("21 31 32 33 @31");
    EXPECT_EQ(Legs(B, 1), "31");
    peer.Call("release");
    EXPECT_TRUE(StoresAll());
    EXPECT_EQ(Legs(A, 1), "30");
}

TEST_F(Queue, AFolderErrorLosesNoCard) {
    Read("21 31 32 33 @31");
    {
        const TFileCalls calls([](const TFileCall& call) {
            return call.FileName.starts_with("Teiln") ? TFileCalls::Fail : TFileCalls::Pass;
        });
        Read("11 31 32 33 @30");
        EXPECT_EQ(Cards.WaitingChipNrs(), QList{8000011});
    }
    EXPECT_TRUE(StoresAll());
    EXPECT_EQ(Legs(A, 1), "30");
    EXPECT_EQ(CardOf(1), "8000011: 31 32 33");
}

// The card counts already, but a power failure could undo that.
TEST_F(Queue, ACardWaitsUntilTheDiskHasConfirmedIt) {
    QStringList stored;
    Cards.OnStored = [&](const TStoredCard& card, TCardTables&) { stored += card.Text(); };
    Read("21 31 32 33 @31");
    std::vector cards{Card("11 31 32 33 @30")};
    EXPECT_TRUE(Cards.MoveToLogAndQueue(cards));
    {
        const TFileCalls calls(UnconfirmedCommits());
        Cards.StoreWaitingCards(false);
        EXPECT_EQ(Legs(A, 1), "30");
        Cards.StoreWaitingCards(true);
    }
    EXPECT_EQ(Cards.WaitingChipNrs(), QList{8000011});
    EXPECT_EQ(LogEntries(), "8000021>4 8000011>-2");
    EXPECT_EQ(Told.size(), 1);
    EXPECT_EQ(stored.size(), 1);

    EXPECT_TRUE(StoresAll());
    EXPECT_EQ(LogEntries(), "8000021>4 8000011>1");
    EXPECT_EQ(stored, QStringList({"neu eingetragen", "neu eingetragen"}));
    EXPECT_EQ(Wk.Count("Chip"), 2);
    EXPECT_EQ(Told.size(), 1);
}

// The extra runner is faster than the regular one. So he counts for the team and has two records,
// as regular and as extra runner.
TEST_F(Queue, AnExtraRunnerIsReportedOnceTheDiskHasConfirmed) {
    Wk.Set("Kat", 1, {{"Xtra1", true}});
    Wk.Set("TeilnSt", AddXtra(A, 101, "X", 8000051), {{"Var", "A"}});
    Read("11 31 32 33 @40");
    QStringList stored;
    Cards.OnStored = [&](const TStoredCard& card, TCardTables&) { stored += card.Text(); };
    std::vector cards{Card("51 31 32 33 @30")};
    EXPECT_TRUE(Cards.MoveToLogAndQueue(cards));
    {
        const TFileCalls calls(UnconfirmedCommits());
        Cards.StoreWaitingCards(false);
    }
    EXPECT_EQ(Legs(A, 1), "30");
    EXPECT_TRUE(stored.isEmpty());
    EXPECT_TRUE(StoresAll());
    EXPECT_EQ(stored, QStringList("neu eingetragen"));
}

// If a network share hangs, each file call takes ten seconds. Trying to store the next card would
// take that long again.
TEST_F(Queue, AfterAHangingFileCallTheOtherCardsAreOnlyLogged) {
    Read("21 31 32 33 @31");
    std::vector cards{Card("11 31 32 33 @30"), Card("22 31 42 33 @61"), Card("12 31 42 33 @65")};
    EXPECT_TRUE(Cards.MoveToLogAndQueue(cards));
    {
        const TFileCalls calls([hangs = true](const TFileCall& call) mutable {
            if (call.FileName.starts_with("Teiln") && std::exchange(hangs, false)) {
                std::this_thread::sleep_for(std::chrono::milliseconds(4100));
            }
            return TFileCalls::Pass;
        });
        Cards.StoreWaitingCards(false);
    }
    EXPECT_EQ(Cards.WaitingChipNrs(), (QList<int>{8000022, 8000012}));
    EXPECT_TRUE(LogEntries().endsWith("8000022>-2 8000012>-2"));
    EXPECT_TRUE(StoresAll());
    EXPECT_EQ(Legs(A, 2) + ", " + Legs(B, 2), "30 65, 31 61");
}

TEST_F(Queue, ACardStaysInTheListUntilALogHasIt) {
    EXPECT_EQ(LogEntries() + LogEntries(true), "");
    std::string broken = "ChipLog";
    const TFileCalls calls([&](const TFileCall& call) {
        return call.FileName.starts_with(broken) ? TFileCalls::Fail : TFileCalls::Pass;
    });
    std::vector cards{Card("11 31 32 33 @30")};
    EXPECT_FALSE(Cards.MoveToLogAndQueue(cards));
    EXPECT_EQ(cards.size(), 1u);

    broken = "ChipLog.";
    EXPECT_TRUE(Cards.MoveToLogAndQueue(cards));
    EXPECT_TRUE(cards.empty());
    Cards.StoreWaitingCards(false);
    EXPECT_EQ(LogEntries(true), "8000011>-10");
    EXPECT_EQ(Legs(A, 1), "30");
}

TEST_F(Queue, WaitingCardsOfAnotherRaceAreOnlyLogged) {
    std::vector<TBaseControlCard> cards{Card("11 31 32 33 @30"), Card("21 31 32 33 @32")};
    cards[0].LeseZeit = cards[0].LeseZeit.addDays(-30);
    EXPECT_TRUE(Cards.MoveToLogAndQueue(cards));
    TCardQueue next(Wk.Daten());
    int former = 0;
    next.OnFormerCards = [&](int count, const QDateTime&) { former = count; };
    EXPECT_TRUE(next.RecoverWaitingCards());
    EXPECT_EQ(next.WaitingChipNrs(), QList{8000021});
    EXPECT_EQ(former, 1);
    EXPECT_EQ(LogEntries(), "8000011>-2 8000021>-2");
}

TEST_F(Queue, TheRunnerIsLoggedLaterIfTheLogIsLocked) {
    Read("11 31 32 33 @30");
    {
        TKarteiSession otherPC;
        otherPC.SetSessionName("other");
        TKarteiTable log;
        Wk.Daten().CheckChipLogDB(0, log);
        log.SetSessionName("other");
        log.Open();
        const TTableTransaction writing(log);
        Cards.StoreWaitingCards(true);
        EXPECT_TRUE(Cards.HasRunnersToLog());
    }
    Cards.StoreWaitingCards(true);
    EXPECT_EQ(LogEntries(), "8000011>1");
}

// After the log is emptied, the new entry gets the number of the deleted entry. The runner of the
// deleted entry must not be written to the new one.
TEST_F(Queue, ACardReadAfterEmptyingTheLogIsLoggedAsWaiting) {
    Read("11 31 32 33 @30");
    TKarteiTable log;
    Wk.Daten().CheckChipLogDB(0, log);
    log.EmptyTable();
    std::vector cards{Card("11 31 32 33 @90")};
    EXPECT_TRUE(Cards.MoveToLogAndQueue(cards));
    EXPECT_EQ(LogEntries(), "8000011>-2");
}

class QueueCrash : public Queue, public testing::WithParamInterface<int> {};

TEST_P(QueueCrash, KillingTheProgramAfterLoggingLeavesNoTeamHalfChanged) {
    const std::string settings = AppCfg().AppSettingsVerz.toStdString();
    const std::string change = std::to_string(GetParam());
    Wk.Add("Kat", {{"KatNr", ReserveKatNr}, {"KatKurz", "Res"}, {"AnzL", 1}});
    TSecondProcess peer;
    peer.Start("read", {Wk.Verz().toStdString(), settings, change});
    const QString mark = QString::fromStdString(settings + "stopped" + change);
    ASSERT_TRUE(Eventually([&] { return QFileInfo(mark).isSymLink() || peer.HasResult(); }));
    if (peer.HasResult()) EXPECT_EQ(peer.Result(), "stored");
    peer.Kill();

    const bool isStored = !CardOf(1).isEmpty();
    EXPECT_EQ(Legs(A, 1), isStored ? "30" : "-");
    EXPECT_EQ(StartOf(A, 2), isStored ? "30" : "-");

    EXPECT_TRUE(Cards.RecoverWaitingCards());
    EXPECT_TRUE(StoresAll());
    EXPECT_EQ(CardOf(1), "8000011: 31 32 33");
    EXPECT_EQ(Legs(A, 1), "30");
    EXPECT_EQ(LogEntries(), "8000011>1");
}

INSTANTIATE_TEST_SUITE_P(AtChange, QueueCrash, testing::Values(0, 2, 5, 8, 12, 16, 20, 25));
