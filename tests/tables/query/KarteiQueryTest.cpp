/*
 * Checks the SQL scanner, the packing of parameters for the engine and queries on the table Teiln.
 * The scanner and parameter tests need no table; the others share a fixture with the runners 1
 * Meier, 2 Müller and 3 Zimmermann, a table on them and a closed query. Typically a test sets the
 * SQL, then the parameters, opens the query and compares its rows, written as
 * "field,field|field,field"; what really reached the table is read back through a second query.
 * The tests run again with a server in between, so they mustn't rely on the engine being in the
 * same process.
 */
#include "tables/query/KarteiQuery.h"

#include "engine/expression/ParamRecord.h"
#include "tables/engine/EngineTables.h"

TEST(SqlScript, FindsStatementsAndParameters) {
    const struct {
        const char* Sql;
        const char* Text;
        // Each parameter as name, slash, number of its type and a blank. The type is 0 without a
        // "::" or with an unknown word after it; "?" and a lone ":" have an empty name.
        const char* Params;
        bool IsLast;
    } cases[] = {
        {"a ';''; :x' \";:y\" [;:z]; b", "a ';''; :x' \";:y\" [;:z] ", "", false},
        {"a -- ; :x\r\n/* ; :y */ b; -- c\n /**/ ", "a -- ; :x\r\n/* ; :y */ b -- c\n /**/ ", "",
         true},
        {":a1_!$@ä+:\"b \"\"c\"\"\",:[d e]", "?+?,?", "a1_!$@ä/0 b \"c\"/0 d e/0 ", true},
        {":total::integer :m::MEMO :u::what", "? ? ?", "total/6 m/19 u/0 ", true},
        {": ?", "? ?", "/0 /0 ", true},
        {";a;; b", " a  ", "", false},
        {"a 'open; b", "a 'open; b", "", true},
        {"a /*/ ; *", "a /*/ ; *", "", true},
        {" -- nothing\n;", "", "", true},
    };
    for (const auto& one : cases) {
        const TSqlStatement statement = ScanStatement(one.Sql);
        QString params;
        for (const auto& param : statement.Params) {
            params += param.Name + '/' + QString::number(param.DataType) + ' ';
        }
        EXPECT_EQ(statement.Text.toStdString(), one.Text);
        EXPECT_EQ(params.toStdString(), one.Params);
        EXPECT_EQ(statement.IsLast, one.IsLast) << one.Sql;
    }
    const TSqlPosition next = ScanStatement("a\rb\r\nc\n;  d").Next;
    EXPECT_EQ(std::pair(next.Line, next.Column), std::pair(4, 4));
}

TEST(KarteiParams, EveryTypeComesBackFromTheEngine) {
    // Values at which a wrong size or a text conversion would show: 60000 needs an unsigned 16-bit
    // number, 1 << 40 more than 32 bits, and the bytes contain a zero, hence the explicit length
    // 3. The last two have a type but stay null.
    const std::pair<TFieldType, QVariant> values[] = {
        {ftSmallint, -5},
        {ftWord, 60000},
        {ftAutoInc, 7},
        {ftLargeint, qint64(1) << 40},
        {ftCurrency, 1.25},
        {ftBCD, -12.3456},
        {ftBoolean, true},
        {ftDate, QDate(2024, 2, 29)},
        {ftTime, QTime(19, 5, 9, 250)},
        {ftDateTime, QDateTime({2024, 2, 29}, {19, 5})},
        {ftString, "Müller"},
        {ftFixedChar, "a  "},
        {ftMemo, QString(700, 'm')},
        {ftVarBytes, QByteArray("a\0b", 3)},
        {ftGraphic, QByteArray(700, '\0')},
        {ftInteger, {}},
        {ftMemo, {}},
    };
    TKarteiParams params, back;
    for (const auto& [type, value] : values) {
        TKarteiParam& param = params.CreateParam(type, QString::number(params.Count()));
        if (value.isValid()) param.SetValue(value);
    }
    back.Unpack(params.Pack());
    for (int i = 0; i < params.Count(); ++i) EXPECT_EQ(back[i].Value(), params[i].Value()) << i;
    EXPECT_TRUE(back.IsEqual(params));
    // The type was ftSmallint before, so just the lost value -5 makes the difference.
    back[0].ClearAndSetDataType(ftSmallint);
    EXPECT_FALSE(back.IsEqual(params));
}

TEST(KarteiParams, TextsLoseTrailingBlanksAndLongTextsAreMemos) {
    TKarteiParams params;
    for (const char* name : {"a", "b", "c"}) params.CreateParam(ftUnknown, name);
    // Must come before the values are set, because these give the parameters their types.
    EXPECT_EQ(ErrorOf([&] { params.Pack(); }), "No parameter type for parameter 'a'");
    EXPECT_EQ(ErrorOf([&] { params.ParamByName("d"); }), "Parameter 'd' nicht gefunden");
    // Names are found regardless of case, and the list assigns one value to each name. After
    // packing, "abc   " is "abc", a text of blanks only is null, and the 600 characters have
    // turned their parameter into a memo.
    params.SetParamValue("A;B;C", QVariantList{"abc   ", "   ", QString(600, 'x')});
    params.Unpack(params.Pack());
    EXPECT_EQ(params.GetParamValue("a;b;c"), QVariantList({"abc", {}, QString(600, 'x')}));
    EXPECT_EQ(params[2].DataType(), ftMemo);
    params[0].SetAsBoolean(true);
    EXPECT_EQ(params[0].AsString(), "Wahr");
}

// Runners is declared before Query, so the table exists when the query is constructed, and the
// query is destroyed first.
class KarteiQuery : public EngineTables {
protected:
    // Uses a query of its own, so that the filter, the cached changes and the cursor of Query
    // don't influence what is read from the tables.
    std::string Select(const QString& sql) {
        TKarteiQuery query(Path(), sql);
        query.Open();
        return Rows(query);
    }
    // Doesn't post. The record stays in edit mode until the query moves on or a test applies the
    // cached updates.
    void Set(const QString& field, const QVariant& value) {
        Query.Edit();
        Query.FieldByName(field).SetValue(value);
    }

    TKarteiTable& Runners = CreateRunners();
    TKarteiQuery Query{Path()};
};

// Both kinds of result must look the same from outside, so a live result and a copy pass through
// the same checks.
TEST_F(KarteiQuery, ShowsItsResultLikeATable) {
    for (const bool isLive : {false, true}) {
        Query.SetSQL("SELECT Name, IdNr AS Nr FROM Teiln WHERE IdNr >= :From ORDER BY Nr");
        Query.RequestLive = isLive;
        Query.ParamByName("from").SetValue(2);
        Query.Open();
        EXPECT_EQ(Query.ResultIsLive(), isLive);
        EXPECT_EQ(Rows(Query), "Müller,2|Zimmermann,3");
        EXPECT_EQ(Query.RecordCount(), 2);
        EXPECT_EQ(Query.FieldByName("Nr").Origin(), "Teiln.IdNr");
        EXPECT_TRUE(Query.Locate("Name", "mü", loPartialKey | loCaseInsensitive));
        EXPECT_EQ(Query.Lookup("Nr", 3, "Name"), "Zimmermann");
        // Runner 1 exists in the table but not in the result, and a live result mustn't find it
        // either.
        EXPECT_FALSE(Query.Locate("Nr", 1));
        // The filter is set but not switched on: FindFirst uses it and stops at 3, while the rows
        // afterwards still include 2.
        Query.SetFilter("Nr <> 2");
        EXPECT_TRUE(Query.FindFirst());
        EXPECT_EQ(Query.FieldByName("Nr").AsInteger(), 3);
        EXPECT_EQ(Rows(Query), "Müller,2|Zimmermann,3");
        Query.Close();
        // Open had prepared the statement itself, so Close releases it again. After an explicit
        // Prepare, the statement survives Close.
        EXPECT_FALSE(Query.Prepared() || Query.Database());
    }
}

TEST_F(KarteiQuery, ShowsRecordIDAndHash) {
    Query.SetSQL("SELECT RecordID, RecordHash FROM Teiln");
    // Moves away from the first record, where the query starts; otherwise the comparison would
    // succeed even if Locate didn't move.
    Runners.Last();
    for (const bool isLive : {false, true}) {
        Query.RequestLive = isLive;
        Query.Open();
        // The result column has the name RecordID_1, although the SQL says RecordID.
        EXPECT_TRUE(Query.Locate("RecordID_1", Runners.RecordID()));
        EXPECT_EQ(Query.Fields(0).Value(), Runners.RecordID());
        EXPECT_EQ(Query.Fields(1).Value().toByteArray().toHex().toUpper(), Runners.RecordHash());
        Query.Close();
    }
}

// Runner 2 is renamed, Next posts that and moves to runner 3, and Delete removes this one. Both
// results then show "2,Neu". The copy has to come first: it must leave the table as it was for the
// live round.
TEST_F(KarteiQuery, OnlyALiveResultChangesTheTable) {
    Query.SetSQL("SELECT IdNr, Name FROM Teiln WHERE IdNr > 1");
    for (const bool isLive : {false, true}) {
        Query.RequestLive = isLive;
        Query.Open();
        Set("Name", "Neu");
        Query.Next();
        Query.Delete();
        EXPECT_EQ(Rows(Query), "2,Neu");
        EXPECT_EQ(Select("SELECT Name FROM Teiln"),
                  isLive ? "Meier|Neu" : "Meier|Müller|Zimmermann");
        Query.Close();
    }
    Query.SetReadOnly(true);
    Query.Open();
    EXPECT_THROW(Query.Edit(), EDatabaseError);
    Query.Close();
    Query.SetReadOnly(false);
    Query.Open();
    // Deletes just the records that the live result contains, so Meier with the number 1 remains.
    Query.EmptyTable();
    EXPECT_EQ(Select("SELECT Name FROM Teiln"), "Meier");
}

TEST_F(KarteiQuery, APreparedStatementIsReusedWithoutTheOldFilter) {
    for (const bool isLive : {false, true}) {
        Query.SetSQL("SELECT IdNr FROM Teiln WHERE IdNr = :n OR IdNr = :N + 1");
        Query.RequestLive = isLive;
        Query.Prepare();
        // The handle is compared at the end to prove that neither Close nor setting the same SQL
        // again has prepared a new statement.
        const auto* const statement = Query.StmtHandle();
        EXPECT_EQ(Query.Params()[0].DataType(), ftInteger);
        Query.SetOnFilterRecord(
            [](TDataSet& q, bool& accept) { accept = q.Fields(0).Value() != 2; });
        Query.SetFiltered(true);
        // One value serves :n and :N. With 1, the statement finds 1 and 2, and the filter hides 2.
        // With 2 and without the filter, it finds 2 and 3.
        Query.ParamByName("n").SetValue(1);
        Query.Open();
        EXPECT_EQ(Rows(Query), "1");
        Query.Close();
        Query.SetFiltered(false);
        Query.SetSQL(Query.SQL());
        Query.ParamByName("n").SetValue(2);
        Query.ExecSQL();
        EXPECT_EQ(Rows(Query), "2|3");
        EXPECT_EQ(Query.StmtHandle(), statement);
        // Closing the database also takes the explicitly prepared statement away. The table is
        // opened again for the next round.
        Runners.Database()->Close();
        EXPECT_FALSE(Query.Active() || Query.Prepared());
        Runners.Open();
    }
}

TEST_F(KarteiQuery, ParametersKeepTheirValuesAndPlaces) {
    Query.SetSQL("SELECT IdNr FROM Teiln WHERE Name <> ? AND IdNr > :Above");
    Query.Params()[0].SetValue("Zimmermann");
    // The value must not be rounded to the integer type of the column: with 2 instead of 1.6,
    // runner 2 would be missing.
    Query.ParamByName("Above").SetValue(1.6);
    Query.Open();
    EXPECT_EQ(Rows(Query), "2");

    Query.SetSQL("CREATE TABLE Log (Tag DATE, Notiz MEMO, Bild BLOB, Preis DECIMAL(9, 2)); "
                 "INSERT INTO Log VALUES (:Tag, :Text, :Bild, :Preis); SELECT * FROM Log");
    // The date is passed as text and comes back as a QDate, so it is checked separately and the
    // loop below starts at 1.
    const QVariantList values = {"2024-02-29", QString(2000, u'ü'), QByteArray("\0\1", 2), 2.5};
    Query.OnGetParams = [&](TKarteiQuery& q) {
        q.Params().SetParamValue("Tag;Text;Bild;Preis", values);
    };
    Query.Open();
    EXPECT_EQ(Query.Fields(0).Value(), QDate(2024, 2, 29));
    for (int i = 1; i < 4; ++i) EXPECT_EQ(Query.Fields(i).Value(), values[i]);
}

TEST_F(KarteiQuery, AScriptShowsItsLastResultAndCanRunAgain) {
    Query.SetSQL("UPDATE Teiln SET Name = Name + :Mark WHERE IdNr < 3;\n"
                 "DELETE FROM Teiln WHERE IdNr = 9;;\n"
                 "SELECT Name FROM Teiln WHERE RIGHT(Name, 1) = :Mark; -- end");
    const QString first = Query.Text();
    // The reference has to stay valid while the script runs and after Close, since the second run
    // sets its value through it.
    TKarteiParam& mark = Query.ParamByName("Mark");
    std::vector<TSQLStatementType> types;
    Query.AfterExecute = [&](TKarteiQuery& q) { types.push_back(q.SQLStatementType()); };
    // While a statement is being executed, the SQL can't be replaced.
    Query.BeforeExecute = [](TKarteiQuery& q) { EXPECT_THROW(q.SetSQL("x"), EDatabaseError); };
    Query.GeneratePlan = true;
    mark.SetValue("!");
    Query.Open();
    EXPECT_EQ(Rows(Query), "Meier!|Müller!");
    EXPECT_EQ(types, std::vector({stUpdate, stDelete, stSelect}));
    // The sum over the script: 2 updated, 0 deleted and 2 selected rows. The empty statement
    // between the two semicolons isn't executed, as the three types show.
    EXPECT_EQ(Query.RowsAffected(), 4);
    EXPECT_FALSE(Query.Plan().isEmpty());
    // After the last statement the query is back at the first one, which allows the second run.
    // That run appends "?" to names that already end with "!".
    EXPECT_EQ(Query.Text(), first);
    Query.Close();
    mark.SetValue("?");
    Query.Open();
    EXPECT_EQ(Rows(Query), "Meier!?|Müller!?");
}

TEST_F(KarteiQuery, SaysWhatIsWrongAndWhere) {
    EXPECT_EQ(ErrorOf([&] { Query.Open(); }), "No SQL statement available");
    Query.SetSQL("DELETE FROM Teiln WHERE IdNr = 9");
    // The statement itself is correct, but Open needs a result and a DELETE has none.
    EXPECT_EQ(ErrorOf([&] { Query.Open(); }), "Error creating table handle");
    Query.SetSQL("SELECT * FROM Teiln;\n\n  SELECT * FORM Teiln");
    // The position counts from the start of the whole script, not of the failing statement. Column
    // 17 is where Teiln begins, the word after FORM.
    EXPECT_THAT(ErrorOf([&] { Query.Open(); }), testing::HasSubstr("line 3, column 17"));
    // One parameter plus 1023 repetitions makes 1024, one more than allowed. The same name counts
    // again at each place.
    Query.SetSQL("SELECT * FROM Teiln WHERE IdNr IN (:a" + QString(", :a").repeated(1023) + ")");
    EXPECT_THAT(ErrorOf([&] { Query.Open(); }), testing::HasSubstr("parameters (1023) exceeded"));
    EXPECT_FALSE(Query.Prepared() || Query.Database());
}

// The INSERT fails because runner 2 exists. Without a handler, or with aaAbort, the DELETE is
// rolled back. aaContinue skips the INSERT and commits the DELETE, leaving 2 and 3. aaRetry
// inserts the 4 that the handler has set. The order of the cases matters, as each one starts with
// the records that the previous one left.
TEST_F(KarteiQuery, TheErrorHandlerDecidesHowAFailedScriptContinues) {
    const std::pair<std::optional<TAbortAction>, std::string> cases[] = {
        {std::nullopt, "1|2|3"}, {aaAbort, "1|2|3"}, {aaContinue, "2|3"}, {aaRetry, "2|3|4"}};
    Query.SetSQL("START TRANSACTION; DELETE FROM Teiln WHERE IdNr = 1; "
                 "INSERT INTO Teiln (IdNr) VALUES (:Nr); COMMIT");
    Query.OnGetParams = [](TKarteiQuery& q) {
        // Sets the value only if there is none, so that a retry keeps the 4 from the error
        // handler.
        if (!q.Params()[0].Bound) q.Params()[0].SetValue(2);
    };
    for (const auto& [answer, rows] : cases) {
        if (answer) {
            Query.OnQueryError = [&](TKarteiQuery& q, const std::exception&, TAbortAction& action) {
                q.Params()[0].SetValue(4);
                action = *answer;
            };
        }
        // With a handler no exception leaves ExecSQL, whatever the answer is.
        EXPECT_EQ(CodeOf([&] { Query.ExecSQL(); }), answer ? 0 : +kartei::KARTEI_KEYVIOL);
        EXPECT_FALSE(Runners.Database()->InTransaction());
        EXPECT_EQ(Select("SELECT IdNr FROM Teiln"), rows);
    }
}

// A failed script may roll back a transaction that it has started itself, as in the test above,
// but not one that was already running.
TEST_F(KarteiQuery, LeavesTheCallersTransactionAlone) {
    Runners.Database()->StartTransaction();
    Query.SetSQL("START TRANSACTION; nonsense");
    EXPECT_THROW(Query.ExecSQL(), EDatabaseError);
    EXPECT_TRUE(Runners.Database()->InTransaction());
}

TEST_F(KarteiQuery, FollowsItsMaster) {
    // The parameter gets no value here: it is taken from the field of the same name in the current
    // record of the master. Moving from runner 1 to 2 changes the rows from "2|3" to "3" without
    // another Open.
    Query.SetSQL("SELECT IdNr FROM Teiln WHERE IdNr > :IdNr");
    Query.SetDataSource(&Runners);
    Query.Open();
    EXPECT_EQ(Rows(Query), "2|3");
    Runners.Next();
    EXPECT_EQ(Rows(Query), "3");
    std::vector<TField*> masterFields, detailFields;
    Query.GetDetailLinkFields(masterFields, detailFields);
    EXPECT_EQ(masterFields, Runners.FieldList("IdNr"));
    EXPECT_EQ(detailFields, Query.FieldList("IdNr"));
    EXPECT_EQ(ErrorOf([&] { Query.SetDataSource(&Query); }), "Circular data links are not allowed");
    Query.SetSQL("SELECT IdNr FROM Teiln WHERE IdNr > :Unknown");
    EXPECT_THROW(Query.Open(), EDatabaseError);
}

TEST_F(KarteiQuery, EachKindOfStatementFiresItsOwnEvents) {
    // The script repairs and alters this table, so it isn't kept open here.
    Runners.Close();
    QStringList heard;
    // Makes a handler that accepts any parameters and thus fits every event below. It copies the
    // name, but refers to the list, which must outlive the script.
    const auto note = [&](const char* name) { return [&, name](auto&&...) { heard += name; }; };
    Query.OnVerifyLog = note("verify");
    Query.OnRepairProgress = note("repair");
    Query.OnIndexProgress = note("index");
    Query.OnAlterProgress = note("alter");
    Query.OnOptimizeProgress = note("optimize");
    Query.OnQueryProgress = note("query");
    Query.OnSaveProgress = note("save");
    Query.SetSQL("VERIFY TABLE Teiln; REPAIR TABLE Teiln; CREATE INDEX i ON Teiln (Name, IdNr); "
                 "ALTER TABLE Teiln ADD x INT; OPTIMIZE TABLE Teiln; SELECT Name FROM Teiln");
    // Limits the SELECT to two of the three runners, which is why Zimmermann is missing in the
    // saved table.
    Query.SetMaxRowCount(2);
    Query.ExecSQL();
    Query.SaveToTable(Path(), "Namen");
    // Progress may be reported several times per statement; what remains is the order in which the
    // events were first heard.
    heard.removeDuplicates();
    EXPECT_EQ(heard.join(' '), "verify repair index alter optimize query save");
    EXPECT_EQ(Select("SELECT * FROM Namen"), "Meier|Müller");
}

TEST_F(KarteiQuery, ItsRecordsCanBeAParameter) {
    // Adding 10 gives the record the new key 11, so it doesn't collide with runner 1 when it is
    // added to the table it came from.
    Query.SetSQL("SELECT IdNr + 10 AS IdNr, Name FROM Teiln WHERE IdNr = 1");
    TKarteiParam records;
    EXPECT_THROW(records.AssignRecordsAsBlob(Query), EDatabaseError);
    Query.Open();
    records.AssignRecordsAsBlob(Query);
    records.SaveToFile(Path("records"));
    // Makes sure that the records really come from the file.
    records.Clear();
    records.LoadFromFile(Path("records"));
    records.AssignTo(Runners);
    EXPECT_EQ(Runners.Lookup("IdNr", 11, "Name"), "Meier");
}

TEST_F(KarteiQuery, ComputedColumnsAreUpdatedAlsoInCachedUpdates) {
    Query.RequestLive = true;
    Query.SetSQL("SELECT Name, Name + CAST(IdNr AS VARCHAR(3)) AS Both1 FROM Teiln WHERE IdNr > 1");
    Query.Open();
    ASSERT_TRUE(Query.ResultIsLive());
    EXPECT_TRUE(Query.Locate("Both1", "zimmermann3", loCaseInsensitive));
    EXPECT_TRUE(Query.Locate("Both1", "Mü", loPartialKey));
    Query.BeginCachedUpdates();
    Set("Name", "Neu");
    // The computed column follows the edited field at once, before the record is posted.
    EXPECT_EQ(Query.Fields(1).AsString(), "Neu2");
    EXPECT_EQ(Rows(Query), "Neu,Neu2|Zimmermann,Zimmermann3");
    Query.ApplyCachedUpdates();
    EXPECT_EQ(Rows(Query), "Neu,Neu2|Zimmermann,Zimmermann3");
    EXPECT_EQ(Select("SELECT * FROM Teiln"), "1,Meier|2,Neu|3,Zimmermann");
}

// When the update is applied, the second columns n and m must not write the old values 1 and 'ab'
// over the new ones.
TEST_F(KarteiQuery, AColumnShownTwiceDoesNotUndoItsCachedChange) {
    Query.RequestLive = true;
    Query.SetSQL("CREATE TABLE t (n INT, m MEMO); INSERT INTO t VALUES (1, 'ab'); "
                 "SELECT n, m, n, m FROM t");
    Query.Open();
    Query.BeginCachedUpdates();
    Set("n", 2);
    Set("m", "neu");
    Query.ApplyCachedUpdates();
    EXPECT_EQ(Rows(Query), "2,neu,2,neu");
}

TEST_F(KarteiQuery, ADatabaseExecutesSqlAndKnowsItsDataSets) {
    TKarteiDatabase& database = *Runners.Database();
    TKarteiParams params;
    params.CreateParam(ftInteger, "Nr").SetValue(2);
    params.CreateParam(ftString, "Name").SetValue("Neu");
    // The list has Nr before Name, the statement uses them the other way round: named parameters
    // are matched by name.
    EXPECT_EQ(Execute(database, "UPDATE Teiln SET Name = :Name WHERE IdNr >= :Nr", &params), 2);
    EXPECT_THROW(Execute(database, "nonsense"), EDatabaseError);
    // Just Runners: neither the successful nor the failed execution leaves a data set behind.
    EXPECT_EQ(database.DataSetCount(), 1);
    // For "?" the position counts, so the first one gets 2 and the second one "Neu". The result
    // goes to Query, which thereby becomes the second data set of the database.
    Execute(database, "SELECT IdNr FROM Teiln WHERE IdNr > ? AND Name = ?", &params, &Query);
    EXPECT_EQ(Rows(Query), "3");
    EXPECT_EQ(&database.DataSets(1), &Query);
    database.CloseDataSets();
    EXPECT_FALSE(Runners.Active() || Query.Active());
    EXPECT_TRUE(database.Connected());
}
