// The events of TKarteiEngine, its custom functions and its text formats.
#include "EngineTables.h"
#include "base/Abort.h"
#include "engine/support/text/LocaleStringList.h"
#include "tables/engine/KarteiRecord.h"
#include "tables/query/KarteiQuery.h"

#include <QFile>
#include <QScopeGuard>

using testing::HasSubstr;

// Handlers record what they hear in Heard, which the tests compare as one text. Select and Execute
// use queries of their own in the default session, so they see what is stored and not the state of
// a table that the test has open.
class KarteiEvents : public EngineTables {
protected:
    // Closing the tables would still call this handler, which refers to variables of the test.
    void TearDown() override { Engine.RecordUnlockTrigger = nullptr; }

    std::string Select(const QString& sql) {
        TKarteiQuery query(Path(), sql);
        query.Open();
        return Rows(query);
    }
    void Execute(const QString& sql) { TKarteiQuery(Path(), sql).ExecSQL(); }
    // Returns a handler that fits any event, since it takes all arguments and ignores them. An
    // action that the event offers thus keeps its preset value. The handler refers to the fixture
    // and must not be called after it is gone.
    auto Note(const char* what) {
        return [this, what](auto&&...) { Heard += what; };
    }
    // EError doesn't come from the engine, so the engine has to wrap it in an error of its own.
    static void Refuse() { throw EError("Nein, danke"); }

    QStringList Heard;
};

// Handlers get a session and a database of their own, the proxy. Without handlers this cost must
// not arise: the session count stays at 1, and the database has no callback object.
TEST_F(KarteiEvents, WithoutHandlersNoProxyIsCreated) {
    TKarteiTable& runners = CreateRunners();
    Execute("START TRANSACTION; UPDATE Teiln SET Name = 'x'; DELETE FROM Teiln; COMMIT");
    EXPECT_EQ(Engine.SessionCount(), 1);
    EXPECT_FALSE(runners.Database()->Handle()->CallbackObject);
}

TEST_F(KarteiEvents, TriggersSeeAndChangeTheRecord) {
    TKarteiTable& table = Create("Teiln", {{"Name", ftString, 20}, {"Text", ftMemo}});
    table.Open();
    // One handler serves six events, with or without a writable record. Before an insertion or
    // update, its changes go into the record; after them, the stream isn't writable and the new
    // name isn't stored. That is why the name gets one \"+\" for the insertion and one for the
    // update: \"a++\".
    const auto handler = [&](auto&, auto&, const QString& name, TKarteiRecord& record) {
        EXPECT_EQ(name, "Teiln");
        TField& text = record.FieldByName("Text");
        Heard += text.OldValue().toString() + ">" + text.AsString();
        const auto stream = record.CreateBlobStream(text, QIODevice::ReadWrite);
        if (stream->isWritable()) stream->seek(stream->size()), stream->write("!");
        stream->close();
        record.SetFieldValue("Name", record.GetFieldValue("Name").toString() + "+");
        EXPECT_EQ(record.Modified(), record.IsEditing());
    };
    Engine.BeforeInsertTrigger = Engine.AfterInsertTrigger = Engine.BeforeUpdateTrigger =
        Engine.AfterUpdateTrigger = Engine.BeforeDeleteTrigger = Engine.AfterDeleteTrigger =
            handler;
    Add(table, {{"a", "1"}});
    table.Edit();
    table.FieldByName("Text").SetValue("2");
    table.Post();
    EXPECT_EQ(Rows(table), "a++,2!");
    table.Delete();
    // Each entry is the old and new text. The insertion gives \">1\" and, after the handler has
    // added its mark, \">1!\". The update gives \"1!>2\" and \"1!>2!\". Before the deletion both
    // values are \"2!\", after it only the old one is left.
    EXPECT_EQ(Heard.join(' '), ">1 >1! 1!>2 1!>2! 2!>2! 2!>");

    // More records than a cursor can have open BLOBs.
    for (int i = 0; i < 300; ++i) AddRecord(table, {"b", "x"});
    // The handler opens a BLOB stream for each record, so the statement succeeds only if the
    // streams are released on the way. The text has one mark from the insertion and gets a second
    // one here.
    Execute("UPDATE Teiln SET Name = 'c'");
    EXPECT_EQ(Select("SELECT * FROM Teiln TOP 1").substr(0, 6), "c+,x!!");
    Execute("DELETE FROM Teiln");
}

// The query shows only Name, under another name. The trigger still gets the record of the table
// with its own field names and can change IdNr: the first record, 1, becomes 11 and moves to the
// end.
TEST_F(KarteiEvents, ATriggerSeesAllFieldsBehindALiveResult) {
    CreateRunners();
    Engine.BeforeUpdateTrigger = [](auto&, auto&, auto&, TKarteiRecord& record) {
        record.SetFieldValue("IdNr;Name", QVariantList{record.OldValue("IdNr").toInt() + 10, "x"});
    };
    TKarteiQuery query(Path(), "SELECT Name AS Wer FROM Teiln");
    query.RequestLive = true;
    query.Open();
    query.Edit();
    // The test itself changes no field. Posting is enough to call the trigger.
    query.Post();
    EXPECT_EQ(Select("SELECT * FROM Teiln"), "2,Müller|3,Zimmermann|11,x");
}

TEST_F(KarteiEvents, ExceptionsOfHandlersReachTheCaller) {
    TKarteiTable& runners = CreateRunners();
    const auto refuse = [](auto&&...) { Refuse(); };
    const auto rename = [&] {
        runners.Edit();
        // Post leaves the table in edit mode when it throws. The guard ends this mode so that the
        // next call can edit again.
        const auto cancel = qScopeGuard([&] { runners.Cancel(); });
        runners.FieldByName("Name").SetValue("Neu");
        runners.Post();
    };
    Engine.BeforeUpdateTrigger = refuse;
    // An exception unknown to the engine becomes error 11314, with the table and the original
    // message in its text. EAbort and errors of the engine itself pass unchanged, as the next
    // cases show.
    EXPECT_EQ(CodeOf(rename), 11314);
    EXPECT_THAT(ErrorOf(rename), HasSubstr("'Teiln' - Nein, danke"));
    Engine.BeforeUpdateTrigger = [](auto&&...) { Abort(); };
    EXPECT_THROW(rename(), EAbort);
    Engine.BeforeUpdateTrigger = [](auto&&...) { kartei::RaiseError(kartei::KARTEI_KEYVIOL); };
    EXPECT_EQ(CodeOf(rename), kartei::KARTEI_KEYVIOL);
    // Exceptions before the update prevent it. After the update the record is already written, so
    // the caller gets the error although \"Neu\" is stored.
    EXPECT_EQ(Select("SELECT Name FROM Teiln TOP 1"), "Meier");
    Engine.BeforeUpdateTrigger = nullptr;
    Engine.AfterUpdateTrigger = refuse;
    EXPECT_EQ(CodeOf(rename), 11314);
    EXPECT_EQ(Select("SELECT Name FROM Teiln TOP 1"), "Neu");

    Engine.RecordLockTrigger = refuse;
    EXPECT_EQ(CodeOf([&] { runners.Edit(); }), 11314);
    Engine.StartTransactionTrigger = refuse;
    EXPECT_EQ(CodeOf([&] { runners.Database()->StartTransaction(); }), 11315);
    // The trigger runs when the transaction has already begun, so a refusal must also end it.
    EXPECT_FALSE(runners.Database()->InTransaction());
    Engine.SQLTrigger = refuse;
    EXPECT_EQ(CodeOf([&] { Select("SELECT * FROM Teiln"); }), 11316);
    EXPECT_THAT(ErrorOf([&] { Select("SELECT * FROM Teiln"); }), HasSubstr("Nein, danke"));
    // Now only the SQL trigger refuses. A script that it stops must not leave a transaction open
    // either.
    Engine.StartTransactionTrigger = nullptr;
    EXPECT_EQ(CodeOf([&] { Execute("START TRANSACTION; COMMIT"); }), 11316);
    EXPECT_FALSE(runners.Database()->InTransaction());
}

TEST_F(KarteiEvents, AnErrorHandlerCorrectsTheRecordOrGivesUp) {
    TKarteiTable& runners = CreateRunners();
    // Record 2 exists, so the handler tries 3, which exists too, and then 4, which succeeds. It is
    // called again for each failed attempt, and daRetry would go on forever if the handler didn't
    // change the record.
    Engine.OnInsertError = [](auto&, auto&, auto&, TKarteiRecord& record, auto&, auto& action) {
        record.SetFieldValue("IdNr", record.GetFieldValue("IdNr").toInt() + 1);
        action = daRetry;
    };
    Add(runners, {{2, "Neu"}});
    EXPECT_EQ(runners.Lookup("Name", "Neu", "IdNr"), 4);
    const auto collide = [&] { Execute("UPDATE Teiln SET IdNr = 1 WHERE IdNr = 2"); };
    // This handler leaves the action alone, so the error reaches the caller after a single call.
    // With daAbort the caller gets EAbort instead.
    Engine.OnUpdateError = Note("error");
    EXPECT_EQ(CodeOf(collide), kartei::KARTEI_KEYVIOL);
    EXPECT_EQ(Heard, QStringList("error"));
    Engine.OnUpdateError = [](auto&, auto&, auto&, auto&, auto&, auto& action) {
        action = daAbort;
    };
    EXPECT_THROW(collide(), EAbort);
}

TEST_F(KarteiEvents, AnErrorHandlerCanRetryADeletion) {
    TKarteiTable& runners = CreateRunners();
    // Without retries the locked record is reported at once. The lock comes from the edit of the
    // first record below.
    Session.SetLockRetryCount(0);
    runners.Edit();
    Engine.OnDeleteError = [&](auto&, auto&, auto&, TKarteiRecord& record, auto&, auto& action) {
        Heard += record.GetFieldValue("Name").toString();
        // Gives up the lock that blocks the deletion, so the retry succeeds and the handler is
        // called only once.
        runners.Cancel();
        action = daRetry;
    };
    Execute("DELETE FROM Teiln WHERE IdNr = 1");
    EXPECT_EQ(Heard, QStringList("Meier"));
    EXPECT_EQ(Select("SELECT IdNr FROM Teiln"), "2|3");
}

TEST_F(KarteiEvents, LocksTransactionsAndStatementsAreReported) {
    TKarteiTable& runners = CreateRunners();
    Engine.RecordLockTrigger = [&](auto&, auto&, const QString& table, int number) {
        Heard += table + QString::number(number);
    };
    Engine.RecordUnlockTrigger = Note("unlock");
    Engine.StartTransactionTrigger = [&](auto&, TKarteiDatabase& database, const auto& tables) {
        // Unlike OnStartTransaction of the database, this trigger sees the transaction as active.
        EXPECT_TRUE(database.InTransaction());
        Heard += "start" + tables.join(',');
    };
    Engine.CommitTrigger = Note("commit");
    Engine.RollbackTrigger = Note("rollback");
    runners.Edit();
    runners.Cancel();
    runners.Database()->StartTransaction({"Teiln"});
    runners.Database()->Commit();
    runners.Database()->StartTransaction();
    runners.Database()->Rollback();
    runners.Close();
    Engine.SQLTrigger = [&](auto&, auto&, TSQLStatementType type, const QString& sql, double, int) {
        // Notes only the statement that the test is about, by its first six characters.
        if (type == stCreateIndex) Heard += sql.left(6);
    };
    Execute("CREATE INDEX i ON Teiln (Name, IdNr)");
    // Editing locks record 1 and cancelling unlocks it. The first transaction names its table, the
    // second has no list, so \"start\" stands alone.
    EXPECT_EQ(Heard.join(' '), "Teiln1 unlock startTeiln commit start rollback CREATE");
}

TEST_F(KarteiEvents, HandlersWorkInTheSameSessionAndTransaction) {
    TKarteiTable& runners = CreateRunners();
    Execute("CREATE TABLE Log (Name VARCHAR(20))");
    Session.SetLockRetryCount(3);
    Engine.AfterDeleteTrigger = [&](TKarteiSession& session, TKarteiDatabase& database, auto&,
                                    TKarteiRecord& record) {
        // The handler's session is another object with the same engine handle. It therefore shares
        // locks and transactions with the caller, and it has the caller's retry count.
        EXPECT_EQ(&session.Handle(), &Session.Handle());
        EXPECT_EQ(session.LockRetryCount(), 3);
        // The insertion runs in the database that the handler was given and so belongs to the
        // transaction of the deletion, if there is one.
        TKarteiParams params;
        params.CreateParam(ftString, "Name").SetValue(record.OldValue("Name"));
        ::Execute(database, "INSERT INTO Log VALUES (:Name)", &params);
        database.Session().Close(); // closes only the proxy
    };
    runners.Delete();
    runners.Database()->StartTransaction();
    runners.Delete();
    // The second entry was written within the transaction and is visible there. The rollback
    // removes it together with the deletion, while the first entry stays.
    EXPECT_EQ(Select("SELECT * FROM Log"), "Meier|Müller");
    runners.Database()->Rollback();
    EXPECT_EQ(Select("SELECT * FROM Log"), "Meier");
    // The proxy is the second session. It remains after the handler has returned and goes when the
    // real session closes.
    EXPECT_EQ(Engine.SessionCount(), 2);
    Session.Close();
    EXPECT_EQ(Engine.SessionCount(), 1);
}

TEST_F(KarteiEvents, WhatAHandlerLeavesOpenClosesWithItsDatabaseOrSession) {
    TKarteiTable& runners = CreateRunners();
    Execute("CREATE TABLE \"Memory\\Log\" (Nr INT)");
    // Both tables outlive the handler that opens them. One uses the database of the trigger, the
    // other a different database of the same proxy session.
    TKarteiTable here({}, "Teiln"), elsewhere("Memory", "Log");
    Engine.AfterDeleteTrigger = [&](TKarteiSession& session, TKarteiDatabase& database, auto&...) {
        here.SetDatabaseName(database.DatabaseName());
        for (TKarteiTable* table : {&here, &elsewhere}) {
            table->SetSessionName(session.SessionName());
            table->Open();
        }
    };
    runners.Delete();
    // Closes what the handler opened in this database. The table in \"Memory\" depends only on the
    // session and stays open until that closes.
    runners.Database()->Close();
    EXPECT_FALSE(here.Active());
    EXPECT_TRUE(elsewhere.Active());
    Session.Close();
    EXPECT_FALSE(elsewhere.Active());
}

TEST_F(KarteiEvents, OwnFunctionsWorkInFiltersAndSql) {
    // Functions must be created before the engine starts, which CreateRunners does. The reference
    // stays usable after a second function has been added.
    TKarteiFunction& repeat = Engine.Functions.CreateFunction(ftMemo, "Mal");
    repeat.Params.CreateFunctionParam(ftString);
    repeat.Params.CreateFunctionParam(ftInteger);
    Engine.Functions.CreateFunction(ftFloat, "Doppelt").Params.CreateFunctionParam(ftInteger);
    Engine.OnCustomFunction = [](const QString& name, TKarteiParams& params) -> QVariant {
        // The engine passes the name in capitals, however it was declared.
        if (name == "DOPPELT") return 2 * params[0].AsInteger();
        return params[0].AsString().repeated(params[1].AsInteger());
    };
    TKarteiTable& runners = CreateRunners();
    runners.SetFilter("Doppelt(IdNr) = 4");
    runners.SetFiltered(true);
    EXPECT_EQ(Rows(runners), "2,Müller");
    // For record 2 this gives 2 * 2 = 4, the name twice, and a memo of 200 times 6 characters, so
    // a result isn't limited to the length of a string field.
    EXPECT_EQ(Select("SELECT Doppelt(IdNr), Mal(Name, 2), LENGTH(Mal(Name, 200)) FROM Teiln "
                     "WHERE IdNr = 2"),
              "4,MüllerMüller,1200");

    // The same name is no change and is accepted. A different spelling already counts as one and
    // fails while the engine is active.
    repeat.SetName("Mal");
    EXPECT_THAT(ErrorOf([&] { repeat.SetName("mal"); }), HasSubstr("engine is active"));
    EXPECT_THROW(repeat = TKarteiFunction(), EDatabaseError);
    EXPECT_THROW(Engine.Functions.Clear(), EDatabaseError);
    EXPECT_EQ(&Engine.Functions.FunctionByName("MAL"), &repeat);
}

TEST_F(KarteiEvents, ResultsOfFunctionsAreConvertedOrNull) {
    using namespace kartei;
    // The last value is the size in bytes, where 0 stands for Null. Strings and memos take one
    // byte more than their text: \"ab\" has 3 as a memo but 2 as a plain BLOB. Values that can't
    // be converted become Null, such as 600 digits, which overflow an integer.
    const std::tuple<QVariant, int, int, std::size_t> cases[] = {
        {QString(600, 'x'), dtString, subNone, 601},
        {QString(600, '1'), dtInteger, subNone, 0},
        {"12", dtInteger, subNone, 4},
        {"zwölf", dtInteger, subNone, 0},
        {12, dtString, subNone, 3},
        {12, dtBlob, subNone, 0},
        {"ab", dtBlob, subNone, 2},
        {"ab", dtBlob, subMemo, 3},
        {QVariant(), dtString, subNone, 0},
        {QStringList("a"), dtString, subNone, 0},
        {QDate(2024, 2, 29), dtTimestamp, subNone, 8},
        {1.5, dtBcd, subNone, 34},
    };
    for (const auto& [value, type, subType, size] : cases) {
        EXPECT_EQ(PackFunctionResult(value, type, subType).size(), size)
            << value.toString().left(9).toStdString() << " as " << type;
    }
}

// Each start finds the next fault after the test has corrected the one before. The loop adds 64
// parameters to the existing one, and 65 are too many.
TEST_F(KarteiEvents, AFaultyFunctionStopsTheStart) {
    const auto start = [&] { return ErrorOf([&] { Engine.SetActive(true); }); };
    TKarteiFunction& function = Engine.Functions.CreateFunction(ftUnknown, "F");
    EXPECT_EQ(start(), "No function result type for function 'F'");
    function.SetResultType(ftInteger);
    function.Params.CreateFunctionParam(ftUnknown);
    EXPECT_EQ(start(), "Function parameter data type missing for function 'F'");
    function.Params[0].SetDataType(ftDate);
    for (int i = 0; i < 64; ++i) function.Params.CreateFunctionParam(ftDate);
    EXPECT_EQ(start(), "Too many parameters for function 'F'");
    EXPECT_FALSE(Engine.Active());
}

TEST_F(KarteiEvents, HandlersCanReplaceCipherAndCompression) {
    const auto content = [&](const char* name) {
        QFile file(Path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    // XOR with the blank from OnCryptoInit changes the case of ASCII letters, so \"geheim\"
    // becomes \"GEHEIM\" in the file. Doing it twice restores the block, which is why one handler
    // serves both directions.
    const auto flip = [](void* data, void* block) {
        for (int i = 0; i < 8; ++i) static_cast<char*>(block)[i] ^= *static_cast<char*>(data);
    };
    Engine.OnCryptoInit = [](const QByteArray&) { return QByteArray(" "); };
    Engine.OnEncryptBlock = Engine.OnDecryptBlock = flip;
    // Nothing to reset, since the cipher carries nothing over from one block to the next.
    Engine.OnCryptoReset = [](void*) {};
    // Keeps only the first character, and unpacking repeats the last one 20 times. This restores
    // the memo because it consists of 20 equal characters. In the file, \"packedx\" appears in
    // capitals, so it was compressed first and then encrypted.
    Engine.OnCompress = [](const QByteArray& bytes, int) { return "packed" + bytes.left(1); };
    Engine.OnDecompress = [](const QByteArray& bytes) { return bytes.right(1).repeated(20); };
    Session.Open();
    Session.AddPassword("pw");
    const QString fill = " INSERT INTO %1 VALUES ('geheim', 'xxxxxxxxxxxxxxxxxxxx')";
    const QString create = "CREATE TABLE %1 (a VARCHAR(40), b MEMO COMPRESS 5 %2);" + fill;
    Execute(create.arg("t", "ENCRYPTED WITH 'pw'"));
    EXPECT_EQ(Select("SELECT * FROM t"), "geheim," + std::string(20, 'x'));
    EXPECT_TRUE(content("t.dat").contains("GEHEIM"));
    EXPECT_TRUE(content("t.blb").contains("PACKEDX"));

    // Without handlers the built-in compression takes over at once, although the engine is
    // running.
    Engine.OnCompress = nullptr;
    Engine.OnDecompress = nullptr;
    Execute(create.arg("u", ""));
    EXPECT_EQ(Select("SELECT * FROM u"), "geheim," + std::string(20, 'x'));
    EXPECT_FALSE(content("u.blb").contains("packed"));
}

TEST_F(KarteiEvents, CipherStepsWithoutAHandlerUseTheBuiltInCipher) {
    // Encrypt works in place, so the text has to be filled in again before each call.
    std::string usual(20, 'x'), own = usual;
    const TMD5Digest key = {};
    Engine.Handle().CreateCipher(key)->Encrypt(usual.data(), usual.size());
    // Only decryption is replaced, so encryption must give the same bytes as before. The second
    // pass shows that the cipher starts from the same state for each call.
    Engine.OnDecryptBlock = [](void*, void*) {};
    const auto cipher = Engine.Handle().CreateCipher(key);
    for (int i = 0; i < 2; ++i) {
        own.assign(20, 'x');
        cipher->Encrypt(own.data(), own.size());
        EXPECT_EQ(own, usual);
    }
}

TEST_F(KarteiEvents, TextIndexWordsPassThroughTheFilterHandlers) {
    // Adds the name of the field to the text, so that a search can tell whether this handler was
    // called.
    Engine.OnTextIndexFilter = [](auto&, const QString& field, QString& text) {
        text += " " + field;
    };
    Engine.OnTextIndexTokenFilter = [](auto&, auto&, const QString& word, bool& include) {
        include = word.size() > 2;
    };
    QStringList stopWords;
    QString spaceChars, includeChars;
    Engine.GetDefaultTextIndexParams(stopWords, spaceChars, includeChars);
    TKarteiStringList words;
    Engine.BuildWordList("Teiln", "Name", "OL Zürich zürich", words, spaceChars, includeChars, true,
                         false);
    for (const auto& word : words) Heard += FromAnsi(word.Text) + QString::number(word.Number);
    // \"OL\" is too short for the token filter, and the two spellings of the city count as one
    // word. The field name is missing, so BuildWordList doesn't apply the text filter here.
    EXPECT_EQ(Heard.join(' ').toLower(), "zürich2");
    CreateRunners();
    // No runner is called \"Name\". All three are found only because the text filter has added
    // this word.
    EXPECT_EQ(Select("SELECT IdNr FROM Teiln WHERE TEXTSEARCH('Name' IN Name)"), "1|2|3");
}

TEST_F(KarteiEvents, ValuesConvertedToTextCanBeReadBack) {
    // One time has milliseconds, the other lies in 1850, so neither fractions nor early dates may
    // be lost on the way.
    for (const QDateTime& time :
         {QDateTime({2024, 2, 29}, {19, 5, 9, 250}), {{1850, 3, 1}, {6, 0}}}) {
        EXPECT_EQ(Engine.DateToAnsiStr(time.date()), time.toString("yyyy-MM-dd"));
        EXPECT_EQ(Engine.AnsiStrToDateTime(Engine.DateTimeToAnsiStr(time, false)), time);
        EXPECT_EQ(Engine.AnsiStrToTime(Engine.TimeToAnsiStr(time.time(), true)), time.time());
    }
    // The quote is doubled, and the letter that the ANSI text can't represent becomes a plain O.
    EXPECT_EQ(Engine.QuotedSQLStr("d'Ő"), "'d''O'");
    EXPECT_EQ(Engine.CurrToAnsiStr(Engine.AnsiStrToCurr("12.5")), "12.5");
    EXPECT_THROW(Engine.AnsiStrToDate("morgen"), EConvertError);
}
