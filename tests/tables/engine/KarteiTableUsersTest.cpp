// Two PCs work on the same table.
#include "EngineTables.h"
#include "support/engine/SecondProcess.h"

namespace {

// The second process simulates another PC with its own engine. Its table keeps its active record
// between two calls.
std::unique_ptr<TKarteiEngine> peerEngine;
// Declared after the engine, so that the table is destroyed first. It is null until "open" has
// run.
std::unique_ptr<TKarteiTable> peerTable;

// Runs an action on the other PC's table, and returns the name in its active record.
struct TPeerCall : TPeerAction {
    // The call is a plain function pointer, so its lambdas cannot capture anything. A missing
    // argument arrives as an empty string. The name is read after the call and shows where the
    // action has left the table.
    TPeerCall(const char* name, void (*call)(TKarteiTable& table, const QString& argument))
        : TPeerAction(name, [call](const TPeerArguments& a) {
              call(*peerTable, a.empty() ? QString() : QString::fromStdString(a[0]));
              return peerTable->FieldByName("Name").AsString().toStdString();
          }) {}
};

// Must be the first call, since the other actions use the table created here. The short waiting
// time keeps refused locks from slowing down the tests.
const TPeerAction openAction("open", [](const TPeerArguments& a) {
    peerEngine = std::make_unique<TKarteiEngine>();
    GetDefaultSession().SetLockWaitTime(1);
    peerTable = std::make_unique<TKarteiTable>(QString::fromStdString(a[0]), "Teiln");
    peerTable->Open();
    return "";
});
// Calls such as "edit" and "lock" leave the record or table locked between two calls; "cancel" and
// "unlock" end that.
const TPeerCall calls[] = {
    {"locate", [](TKarteiTable& t, const QString& nr) { t.Locate("IdNr", nr.toInt()); }},
    {"edit", [](TKarteiTable& t, const QString&) { t.Edit(); }},
    {"rename",
     [](TKarteiTable& t, const QString& name) {
         t.Edit();
         t.FieldByName("Name").SetValue(name);
         t.Post();
     }},
    {"cancel", [](TKarteiTable& t, const QString&) { t.Cancel(); }},
    {"delete", [](TKarteiTable& t, const QString&) { t.Delete(); }},
    {"lock", [](TKarteiTable& t, const QString&) { t.LockTable(); }},
    {"unlock", [](TKarteiTable& t, const QString&) { t.UnlockTable(); }},
    {"refresh", [](TKarteiTable& t, const QString&) { t.Refresh(); }},
    {"add",
     [](TKarteiTable& t, const QString& name) {
         // Three records give the new one number 4.
         AddRecord(t, {t.RecordCount() + 1, name});
     }},
};

} // namespace

class KarteiTableUsers : public EngineTables {
protected:
    // The table already exists when the other PC opens it, because the members are initialized
    // before this body runs. Both PCs then show record 2, the one they compete for.
    KarteiTableUsers() {
        Session.SetLockWaitTime(1);
        Peer.Call("open", {Folder / ""});
        Peer.Call("locate", {"2"});
        Table.Locate("IdNr", 2);
    }
    // "edit" leaves the table in the editing state, which Names() cleans up. The number 9 of
    // "insert" does not collide with the records 1 to 3.
    void Do(const std::string& action) {
        if (action == "edit") Table.Edit();
        if (action == "delete") Table.Delete();
        if (action == "insert") AddRecord(Table, {9, "Neu"});
        if (action == "rename") {
            Table.Edit();
            Table.FieldByName("Name").SetValue("Hier");
            Table.Post();
        }
    }
    // Gives up a pending edit first, then refreshes to include the other PC's changes.
    std::string Names() {
        if (Table.State() != dsBrowse) Table.Cancel();
        Table.Refresh();
        return Column(Table, "Name");
    }

    // Declared before Peer, so it is created first and outlives the connection to the second
    // process.
    TKarteiTable& Table = CreateRunners();
    TSecondProcess Peer;
};

// A list opens a table that another window already has open.
TEST_F(KarteiTableUsers, ANewlyOpenedTableShowsAnotherUsersChanges) {
    // Reads the old records first, so that the table opened below could wrongly get them from this
    // program instead of the file.
    EXPECT_EQ(Column(Table, "Name"), "Meier Müller Zimmermann");
    Peer.Call("rename", {"Dort"});
    Peer.Call("add", {"Neu"});
    TKarteiTable list(Table.DatabaseName(), Table.TableName());
    list.Open();
    EXPECT_EQ(Column(list, "Name"), "Meier Dort Zimmermann Neu");
}

TEST_F(KarteiTableUsers, ConflictingEditsOfTwoUsersAreRejected) {
    struct TUsersCase {
        const char* There; // done first, on the record that both PCs show
        const char* Here;
        int Code;
        const char* Names; // in the end
    };
    // A record changed elsewhere gives the same error as a deleted one, because the version shown
    // here no longer exists. A record being edited elsewhere is locked, but that lock does not
    // hinder a new record. A table lock stops the rename already at Edit.
    const TUsersCase cases[] = {
        {"rename", "edit", kartei::KARTEI_KEYORRECDELETED, "Meier Dort Zimmermann"},
        {"rename", "delete", kartei::KARTEI_KEYORRECDELETED, "Meier Dort Zimmermann"},
        {"edit", "edit", kartei::KARTEI_RECLOCKFAILED, "Meier Müller Zimmermann"},
        {"edit", "delete", kartei::KARTEI_RECLOCKFAILED, "Meier Müller Zimmermann"},
        {"edit", "insert", 0, "Meier Müller Zimmermann Neu"},
        {"lock", "rename", kartei::KARTEI_RECLOCKFAILED, "Meier Müller Zimmermann"},
        {"delete", "edit", kartei::KARTEI_KEYORRECDELETED, "Meier Zimmermann"},
        {"delete", "delete", kartei::KARTEI_KEYORRECDELETED, "Meier Zimmermann"},
    };
    for (const TUsersCase& c : cases) {
        SCOPED_TRACE(std::string(c.There) + ", " + c.Here);
        Peer.Call(c.There, {"Dort"});
        EXPECT_EQ(CodeOf([&] { Do(c.Here); }), c.Code);
        // Releases the record lock of "edit"; after the other actions there is nothing to cancel.
        Peer.Call("cancel");
        // The conversion to std::string compares the texts and not the pointers.
        if (c.There == std::string("lock")) Peer.Call("unlock");
        EXPECT_EQ(Names(), c.Names);

        // Restores the three records for the next case. The other PC must refresh before it can
        // find the new record 2.
        for (Table.First(); !Table.IsEmpty();) Table.Delete();
        Add(Table, {{1, "Meier"}, {2, "Müller"}, {3, "Zimmermann"}});
        Table.Locate("IdNr", 2);
        Peer.Call("refresh");
        Peer.Call("locate", {"2"});
    }
}

// Without locks, the first post wins.
TEST_F(KarteiTableUsers, WithoutLocksTheFirstPostWins) {
    Session.SetLockProtocol(lpOptimistic);
    Table.Edit();
    // Succeeds although the record is being edited here, because the optimistic Edit took no lock.
    Peer.Call("rename", {"Dort"});
    Table.FieldByName("Name").SetValue("Hier");
    EXPECT_EQ(CodeOf([&] { Table.Post(); }), kartei::KARTEI_KEYORRECDELETED);
    // The failed post keeps the edit open, so the entered name is not lost until Names() cancels
    // it.
    EXPECT_EQ(Table.State(), dsEdit);
    EXPECT_EQ(Names(), "Meier Dort Zimmermann");
    Do("rename");
    EXPECT_EQ(Peer.Call("refresh"), "Hier");
}

// All tables of the program do this: refresh and try again.
TEST_F(KarteiTableUsers, ARefreshedRecordCanBeEdited) {
    // One handler serves both events. The refresh fetches the current version of the record, so
    // the repeated attempt succeeds.
    Table.OnEditError =
        Table.OnDeleteError = [](TDataSet& t, const EDatabaseError&, TDataAction& action) {
            t.Refresh();
            action = daRetry;
        };
    Peer.Call("rename", {"Huber"});
    Table.Edit();
    EXPECT_EQ(Table.FieldByName("Name").AsString(), "Huber");
    Table.FieldByName("Name").SetValue("Huber-Frei");
    Table.Post();
    EXPECT_EQ(Peer.Call("refresh"), "Huber-Frei");
    Peer.Call("rename", {"Huber"});
    Table.Delete();
    EXPECT_EQ(Names(), "Meier Zimmermann");
}

TEST_F(KarteiTableUsers, ARefreshShowsOthersChanges) {
    Table.SetIndexName("Name");
    Peer.Call("rename", {"Zzz"});
    Peer.Call("add", {"Aab"});
    Table.Refresh();
    // The refresh follows the record and not the position: renamed to Zzz, it moves to the end in
    // the order of names.
    EXPECT_EQ(Table.FieldByName("Name").AsString(), "Zzz");
    EXPECT_EQ(Column(Table, "Name"), "Aab Meier Zimmermann Zzz");
    EXPECT_EQ(Table.RecNo(), 4);
    // "add" has moved the other PC to its new record, so it must go back to record 2.
    Peer.Call("locate", {"2"});
    Peer.Call("delete");
    Table.Refresh();
    // The deleted record was the last one, so the one before it becomes active.
    EXPECT_EQ(Table.FieldByName("Name").AsString(), "Zimmermann");
}

TEST_F(KarteiTableUsers, ALockEndsWithTheProgramThatHeldIt) {
    Peer.Call("edit");
    EXPECT_EQ(CodeOf([&] { Table.Edit(); }), kartei::KARTEI_RECLOCKFAILED);
    // Ends the process without giving it a chance to unlock. The lock must disappear anyway.
    Peer.Kill();
    Table.Edit();
    EXPECT_TRUE(Table.RecordIsLocked());
    // Calls Edit once more on the record already being edited, which must do no harm.
    Do("rename");
    EXPECT_EQ(Names(), "Meier Hier Zimmermann");
}
