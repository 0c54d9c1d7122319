/*
 * Checks what users notice when tables are opened, edited, emptied, copied or locked, above all
 * the messages shown. The fixture fills a table with two records and sends its edit and post
 * errors to the handler that shows them; MessageOf turns the boxes and a possible abort into one
 * text to compare. Tests that need another PC start a second process and call named actions there.
 * These share one engine and one table, which "open" creates, so it must be called first.
 */
#include "framework/tabledb/DBTables.h"
#include "framework/tabledb/SessionRestart.h"

#include "base/Abort.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBMemTables.h"
#include "framework/tabledb/EditNote.h"
#include "support/engine/SecondProcess.h"
#include "support/framework/Tables.h"
#include "support/framework/Windows.h"

#include <gmock/gmock.h>

namespace {

// Simulates another PC with the same competition.
std::unique_ptr<TKarteiEngine> peerEngine;
// Declared after the engine, so it is destroyed before it: static objects go in reverse order.
std::unique_ptr<TKarteiTable> peerTable;

// Takes the folder as argument; the table name is fixed, since all tests with a peer use the
// fixture's table.
const TPeerAction openAction("open", [](const TPeerArguments& a) {
    peerEngine = std::make_unique<TKarteiEngine>();
    InitDBEngine();
    GetDefaultSession().SetLockWaitTime(1);
    peerTable = std::make_unique<TKarteiTable>(QString::fromStdString(a[0]), "Teiln");
    peerTable->Open();
    return "";
});
const TPeerAction closeAction("close", [](const TPeerArguments&) {
    peerTable->Close();
    return "";
});
// The lock outlasts the call, so the test can run into it in its own process until it calls
// "unlock".
const TPeerAction lockAction("lock", [](const TPeerArguments&) {
    peerTable->LockTable();
    return "";
});
const TPeerAction unlockAction("unlock", [](const TPeerArguments&) {
    peerTable->UnlockTable();
    return "";
});
// Takes the IdNr and the new name. The result of Locate isn't checked, so the number must exist.
const TPeerAction renameAction("rename", [](const TPeerArguments& a) {
    peerTable->Locate("IdNr", std::stoi(a[0]));
    peerTable->Edit();
    peerTable->FieldByName("Name").SetValue(QString::fromStdString(a[1]));
    peerTable->Post();
    return "";
});
const TPeerAction deleteAction("delete", [](const TPeerArguments& a) {
    peerTable->Locate("IdNr", std::stoi(a[0]));
    peerTable->Delete();
    return "";
});

const QString ExclusiveText = "Für diese Aufgabe wird exklusiver Zugriff auf die Daten benötigt."
                              "\nBeenden Sie alle anderen Programme, die auf diesen Wettkampf "
                              "zugreifen.";
const QString LockedText = "Datei von anderem Benutzer gesperrt";

class DBTables : public TableTest {
protected:
    DBTables() {
        Translator.SetLanguage(2);
        Add(Teiln, {{1, "Meier"}, {2, "Huber"}});
        // Lets MessageOf see failed edits and posts as message boxes.
        Teiln.OnEditError = Teiln.OnPostError = HandlePostError;
    }
    // Returns the message that the call shows, with "abort" in front if it aborts.
    QString MessageOf(const std::function<void()>& call) {
        // Must come before the call, because the box opens while the call is still running.
        AnswerNextBox("Enter");
        QString result;
        try {
            call();
        } catch (const EAbort&) {
            result = "abort ";
        }
        // All boxes are joined, so an unexpected second message makes the comparison fail. The
        // file line is shortened: "Indexfehler", a line break and "Datei: Kat" become "Indexfehler
        // / Kat".
        return result + ShownBoxes().join(" | ").replace("\nDatei: ", " / ");
    }

    // Declared before the translator, which gets its address, so it exists first and is destroyed
    // last.
    QWidget Window;
    TMLTranslator Translator{&Window};
    TKarteiTable& Teiln = Create("Teiln", {{"IdNr", ftInteger}, {"Name", ftString, 20}},
                                 {{"", "IdNr", ixPrimary | ixUnique}});
};

} // namespace

TEST_F(DBTables, EngineErrorsHaveUnderstandableTexts) {
    const struct {
        int Code;
        QString Text;
    } cases[] = {
        {9729, "Indexfehler / Kat"},
        {11016, "Zu wenig RAM-Speicher / Teiln"}, // table named by the caller
        {9999, "Fehlercode 9999\nbroken / Kat"},
        {10258, "Zugriffskonflikt\nDie Daten werden gerade an anderer Stelle bearbeitet. / Kat"},
    };
    // Code 9999 has no text of its own, so its number and the engine's message "broken" are shown;
    // the known codes leave that message out. A table name given by the caller appears for 11016,
    // while the other cases keep the name from the error.
    for (const auto& [code, text] : cases) {
        const EKarteiEngineError error(code, {.TableName = "Kat", .Message = "broken"});
        EXPECT_EQ(MessageOf([&, e = &error] { ShowKarteiError(nullptr, *e, "Teiln"); }), text);
    }
    // These errors leave open tables alone, unlike the lock conflict that restarts the session.
    EXPECT_TRUE(Teiln.Active());
}

TEST_F(DBTables, LockErrorNamesThePCThatEditsTheRecord) {
    // Stays alive until the test ends and so stands for an edit in progress. The note of the other
    // table is a temporary that is gone at the end of its statement, and must not take this one
    // with it.
    const TEditNote note(Teiln);
    TKarteiTable another(Teiln.DatabaseName(), "Teiln");
    another.Open();
    another.Last();
    (void)TEditNote(another); // another window's finished edit
    // The folder is needed to find the PC: the same code without a folder gives the message
    // without the PC line, as in the test of the error texts.
    const EKarteiEngineError error(
        10258, {.TableName = "Teiln", .DatabaseName = Teiln.DatabaseName().toStdString()});
    EXPECT_EQ(MessageOf([&] { ShowKarteiError(nullptr, error, {}); }),
              "Zugriffskonflikt\nDie Daten werden gerade an anderer Stelle bearbeitet.\nPC: " +
                  QSysInfo::machineHostName() + " / Teiln");
}

TEST_F(DBTables, LockConflictRestartsTheSession) {
    TKarteiTable inMemory({}, "Liste");
    inMemory.FieldDefs().Add("Nr", ftInteger);
    CreateMemTable(inMemory);
    OpenTable(inMemory);
    Add(inMemory, {{1}});
    QObject window;
    int reopened = 0;
    // Opens both tables again, as a window would do after the restart. The table in memory has no
    // file to read from, so its record must survive the closing.
    AddReopenHandler(&window, [&] {
        OpenTable(Teiln);
        OpenTable(inMemory);
        ++reopened;
    });
    const EKarteiEngineError error(10227, {.TableName = "Teiln"});
    EXPECT_EQ(MessageOf([&] { ShowKarteiError(nullptr, error, "Teiln"); }),
              "Zugriffskonflikt / Teiln");
    // The table is already closed when the message call returns; the reopening is checked after
    // Settle.
    EXPECT_FALSE(Teiln.Active());
    Settle();
    EXPECT_EQ(reopened, 1);
    EXPECT_EQ(Teiln.RecordCount(), 2);
    EXPECT_EQ(inMemory.RecordCount(), 1);
}

TEST_F(DBTables, TableThatCannotBeOpenedIsReportedOnce) {
    TKarteiTable& missing = Table("Kat");
    EXPECT_EQ(MessageOf([&] { OpenTable(missing); }), "abort Datei nicht gefunden / Kat");
    // Closing a table that isn't open counts as success, while copying a missing one returns false
    // without an exception.
    EXPECT_TRUE(CloseTable(missing));
    EXPECT_FALSE(CopyDBTable("Kat", Path(), "Kopie", Path()));
}

TEST_F(DBTables, ExclusiveAccessFailsWhileAnotherPCUsesTheTable) {
    // Closed here so that the peer alone stands in the way of exclusive access.
    Teiln.Close();
    TSecondProcess peer;
    peer.Call("open", {Folder / ""});
    QString told;
    // The mere check reports the lock and returns false. Emptying aborts instead, with a text that
    // tells the user what to do.
    EXPECT_EQ(MessageOf([&] { EXPECT_FALSE(CanOpenExclusive("Teiln", Path())); }),
              LockedText + " / Teiln");
    EXPECT_EQ(MessageOf([&] { EmptyTableExclusive(Teiln, false); }),
              "abort " + ExclusiveText + " / Teiln");
    EXPECT_EQ(Teiln.RecordCount(), 2); // reopened
    peer.Call("close");
    Teiln.Close();
    EXPECT_TRUE(CanOpenExclusive("Teiln", Path()));
}

TEST_F(DBTables, EmptyingKeepsTheLock) {
    Teiln.LockTable();
    EmptyTableExclusive(Teiln, true);
    EXPECT_TRUE(Teiln.TableIsLocked());
    EXPECT_EQ(Teiln.RecordCount(), 0);
    EmptyAndReopenTable(Teiln);
    EXPECT_TRUE(Teiln.Active());
}

TEST_F(DBTables, EditFirstReadsWhatAnotherPCHasChanged) {
    TSecondProcess peer;
    peer.Call("open", {Folder / ""});
    peer.Call("rename", {"1", "Meier-Frei"});
    Teiln.Edit(); // reads the new name first
    EXPECT_EQ(Teiln.FieldByName("Name").AsString(), "Meier-Frei");
    Teiln.Cancel();

    // If the record was deleted, the next one must not be edited instead.
    peer.Call("delete", {"1"});
    // The table still stands on record 1, which it has just shown, so the deletion is noticed when
    // the edit begins.
    EXPECT_EQ(MessageOf([&] { Teiln.Edit(); }),
              "abort Dieser Datensatz wurde inzwischen gelöscht.");
    EXPECT_EQ(Teiln.State(), dsBrowse);
    EXPECT_EQ(Stored("Teiln"), "2 Huber");
}

TEST_F(DBTables, NewRecordCanBeSavedAfterTheLockOfAnotherPC) {
    TSecondProcess peer;
    peer.Call("open", {Folder / ""});
    Teiln.Append();
    Teiln.FieldByName("IdNr").SetValue(3);
    EXPECT_EQ(peer.Call("lock"), "");
    EXPECT_EQ(
        MessageOf([&] { Teiln.Post(); }),
        "abort Zugriffskonflikt\nDie Daten werden gerade an anderer Stelle bearbeitet. / Teiln");
    // The failed Post keeps the new record in insert state, so the input isn't lost and the second
    // Post can save it.
    EXPECT_EQ(Teiln.State(), dsInsert);
    peer.Call("unlock");
    Teiln.Post();
    EXPECT_EQ(Stored("Teiln"), "1 Meier, 2 Huber, 3");
}

TEST_F(DBTables, TablesCanBeCopiedAndLinkedToAnotherFolder) {
    Teiln.SetExclusive(false);
    ASSERT_TRUE(CopyDBTable("Teiln", Path(), "Kopie", Path()));
    EXPECT_EQ(Stored("Kopie"), "1 Meier, 2 Huber");

    TKarteiTable& other = Table("X");
    // Takes over the table name as well as the folder, so "X" turns into "Teiln".
    AssignTableLink(Teiln, other);
    OpenTable(other);
    EXPECT_EQ(other.TableName(), "Teiln");
    // Changing the folder closes the table that was open.
    LinkTableToFolder(other, Path() + "anderswo");
    EXPECT_FALSE(other.Active());
}

TEST_F(DBTables, FieldsOfTheSameNameAreCopied) {
    TKarteiTable& old =
        Create("Alt", {{"IDNR", ftInteger}, {"Club", ftString, 20}, {"Name", ftString, 60}});
    // The comparison has a direction: each field of the first table must exist in the second. Case
    // and text length don't matter, but Club is missing in Teiln, so the reverse fails.
    EXPECT_TRUE(SameFieldStructure(Teiln, old));
    EXPECT_FALSE(SameFieldStructure(old, Teiln));
    Add(old, {{7, "OLG", "Ammann"}});
    Teiln.Append();
    // Needs the target in insert or edit state. Club has no counterpart and is dropped, while IDNR
    // reaches IdNr despite the different case.
    CopyRecordFields(old, Teiln);
    Teiln.Post();
    EXPECT_EQ(Stored("Teiln"), "1 Meier, 2 Huber, 7 Ammann");
}

TEST_F(DBTables, EachWindowHasItsOwnTableInMemory) {
    // A deque creates its elements in place and doesn't move them when it grows, so open tables
    // keep their address.
    std::deque<TKarteiTable> tables;
    // Both tables have the same name and start with key 0. If they shared their data, the second
    // would violate the unique index or the record counts would be wrong.
    for (const int count : {1, 2}) {
        TKarteiTable& table = tables.emplace_back(QString(), "Liste");
        table.FieldDefs().Add("Nr", ftInteger);
        table.IndexDefs().Add("", "Nr", ixPrimary | ixUnique);
        CreateMemTable(table);
        OpenTable(table);
        for (int nr = 0; nr < count; ++nr) Add(table, {{nr}});
    }
    EXPECT_EQ(tables[0].RecordCount(), 1);
    EXPECT_EQ(tables[1].RecordCount(), 2);
    for (TKarteiTable& table : tables) {
        // Removes the data of this one table; the other must still be there for its own turn.
        DeleteMemTable(table);
        EXPECT_FALSE(table.Exists());
    }
}

// The settings table is encrypted with the program's password.
TEST_F(DBTables, EncryptedTableOpensWithoutAsking) {
    TKarteiTable& settings = Table("WKCfg");
    settings.FieldDefs().Add("Bez", ftString, 20);
    settings.CreateTable({.Encrypted = true, .Password = "64390-QrTpLamVox7351#"});
    OpenTable(settings);
    EXPECT_TRUE(settings.Active());
}
