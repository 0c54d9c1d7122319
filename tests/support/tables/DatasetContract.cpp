#include "support/tables/DatasetContract.h"

#include "base/Abort.h"
#include "tables/dataset/DataSource.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

// Test programs that link these tests without a table type skip them.
GTEST_ALLOW_UNINSTANTIATED_PARAMETERIZED_TEST(DatasetContract);

void AddRecord(TDataSet& table, const QVariantList& values) {
    table.Append();
    for (int i = 0; i < values.size(); ++i) table.Fields(i).SetValue(values[i]);
    table.Post();
}

std::string Column(TDataSet& table, const QString& field) {
    QStringList texts;
    for (TRecordReader reader(table, {field}); reader.Next();) {
        const QVariant value = reader.Value(0);
        texts.append(value.isValid() ? ValueAsText(value) : "-");
    }
    return texts.join(' ').toStdString();
}

std::unique_ptr<TDataSet> DatasetContract::Make(const std::vector<TFieldDef>& fields,
                                                const std::vector<QVariantList>& records,
                                                const std::vector<TMemIndex>& indexes) {
    std::unique_ptr<TDataSet> table = GetParam()(fields, indexes);
    table->Open();
    for (const QVariantList& values : records) AddRecord(*table, values);
    table->First();
    return table;
}

std::unique_ptr<TDataSet> DatasetContract::MakeRunners() {
    return Make({{"IdNr", ftInteger}, {"Name", ftString, 24, true}, {"Vorname", ftString, 16}},
                {{1, "Meier", "Anna"}, {2, "Müller", "Urs"}, {3, "Zimmermann", QVariant()}},
                {{"Name", "Name"}});
}

namespace {

std::string StateText(const TDataSet& table) {
    static const char* const names[] = {"closed", "browse", "edit", "insert"};
    return names[table.State()];
}

// Logs each event by name.
void Watch(TDataSet& table, QStringList& log) {
    const std::pair<TDataSet::TEvent&, const char*> events[] = {
        {table.BeforeOpen, "BeforeOpen"},     {table.AfterOpen, "AfterOpen"},
        {table.BeforeClose, "BeforeClose"},   {table.AfterClose, "AfterClose"},
        {table.BeforeInsert, "BeforeInsert"}, {table.OnNewRecord, "OnNewRecord"},
        {table.AfterInsert, "AfterInsert"},   {table.BeforeEdit, "BeforeEdit"},
        {table.AfterEdit, "AfterEdit"},       {table.BeforePost, "BeforePost"},
        {table.AfterPost, "AfterPost"},       {table.BeforeCancel, "BeforeCancel"},
        {table.AfterCancel, "AfterCancel"},   {table.BeforeDelete, "BeforeDelete"},
        {table.AfterDelete, "AfterDelete"},   {table.BeforeScroll, "BeforeScroll"},
        {table.AfterScroll, "AfterScroll"},
    };
    for (const auto& [event, name] : events) {
        event = [&log, name = name](TDataSet&) { log.append(name); };
    }
}

using TCall = void (*)(TDataSet& table);

void Rename(TDataSet& table) {
    table.FieldByName("Name").SetValue("Huber");
}

// Brings a table into the initial state of a case, with the second record as the current one.
const std::map<std::string, TCall> Starts = {
    {"closed", [](TDataSet& t) { t.Close(); }},
    {"browse", [](TDataSet&) {}},
    {"edit", [](TDataSet& t) { t.Edit(); }},
    {"edit, changed", [](TDataSet& t) { t.Edit(), Rename(t); }},
    {"edit, faulty", [](TDataSet& t) { t.Edit(), t.FieldByName("Name").Clear(); }},
    {"insert", [](TDataSet& t) { t.Insert(); }},
    {"insert, changed", [](TDataSet& t) { t.Insert(), Rename(t); }},
};

const std::map<std::string, TCall> Calls = {
    {"Open", [](TDataSet& t) { t.Open(); }},
    {"Close", [](TDataSet& t) { t.Close(); }},
    {"Edit", [](TDataSet& t) { t.Edit(); }},
    {"Insert", [](TDataSet& t) { t.Insert(); }},
    {"Post", [](TDataSet& t) { t.Post(); }},
    {"Cancel", [](TDataSet& t) { t.Cancel(); }},
    {"Delete", [](TDataSet& t) { t.Delete(); }},
    {"Refresh", [](TDataSet& t) { t.Refresh(); }},
    {"Next", [](TDataSet& t) { t.Next(); }},
    {"First", [](TDataSet& t) { t.First(); }},
    {"Filter", [](TDataSet& t) { t.SetFiltered(true); }},
    {"Order", [](TDataSet& t) { t.SetIndexName("Name"); }},
    {"Locate none", [](TDataSet& t) { t.Locate("IdNr", 99); }},
};

struct TStateCase {
    const char* Start;
    const char* Call;
    const char* Events;
    const char* State; // with the current record's name
};

const TStateCase StateCases[] = {
    {"closed", "Open", "BeforeOpen AfterOpen AfterScroll", "browse Meier"},
    {"browse", "Open", "", "browse Müller"},
    {"browse", "Close", "BeforeClose AfterClose", "closed"},
    {"edit", "Close", "BeforeClose BeforeCancel AfterCancel AfterClose", "closed"},
    {"edit, changed", "Close", "BeforeClose BeforeCancel AfterCancel AfterClose", "closed"},

    {"browse", "Edit", "BeforeEdit AfterEdit", "edit Müller"},
    {"edit, changed", "Edit", "", "edit Huber"},
    {"insert, changed", "Edit", "", "insert Huber"},
    {"browse", "Insert", "BeforeInsert BeforeScroll OnNewRecord AfterInsert AfterScroll",
     "insert "},
    {"edit, changed", "Insert",
     "BeforePost AfterPost BeforeInsert BeforeScroll OnNewRecord AfterInsert AfterScroll",
     "insert "},

    {"edit", "Post", "BeforePost AfterPost", "browse Müller"},
    {"edit, changed", "Post", "BeforePost AfterPost", "browse Huber"},
    {"insert, changed", "Post", "BeforePost AfterPost", "browse Huber"},
    {"browse", "Cancel", "", "browse Müller"},
    {"edit, changed", "Cancel", "BeforeCancel AfterCancel", "browse Müller"},
    {"insert, changed", "Cancel", "BeforeCancel BeforeScroll AfterCancel AfterScroll",
     "browse Müller"},

    {"browse", "Delete", "BeforeDelete BeforeScroll AfterDelete AfterScroll", "browse Zimmermann"},
    {"edit, changed", "Delete", "BeforeDelete BeforeScroll AfterDelete AfterScroll",
     "browse Zimmermann"},
    {"insert", "Delete", "BeforeCancel BeforeScroll AfterCancel AfterScroll", "browse Müller"},

    {"edit", "Next", "BeforeCancel AfterCancel BeforeScroll AfterScroll", "browse Zimmermann"},
    {"edit, changed", "Next", "BeforePost AfterPost BeforeScroll AfterScroll", "browse Zimmermann"},
    {"edit, changed", "First", "BeforePost AfterPost BeforeScroll AfterScroll", "browse Meier"},
    {"edit, changed", "Locate none", "BeforePost AfterPost BeforeScroll", "browse Huber"},
    {"edit, changed", "Refresh", "BeforePost AfterPost", "browse Huber"},
    {"edit", "Refresh", "BeforeCancel AfterCancel", "browse Müller"},
    {"edit, changed", "Filter", "BeforePost AfterPost BeforeScroll AfterScroll", "browse Meier"},
    {"edit, changed", "Order", "BeforePost AfterPost", "browse Huber"},
    {"edit", "Order", "BeforeCancel AfterCancel", "browse Müller"},
    {"insert", "Order", "BeforeCancel BeforeScroll AfterCancel AfterScroll", "browse Müller"},

    {"edit, faulty", "Post", "BeforePost", "edit "},
    {"edit, faulty", "Next", "BeforePost", "edit "},
    {"edit, faulty", "Refresh", "BeforePost", "edit "},
    {"insert", "Post", "BeforePost", "insert "},
};

} // namespace

TEST_P(DatasetContract, CallsChangeTheStateAndFireEventsInOrder) {
    for (const TStateCase& c : StateCases) {
        SCOPED_TRACE(std::string(c.Start) + ": " + c.Call);
        const auto table =
            Make({{"IdNr", ftInteger}, {"Name", ftString, 24, true}},
                 {{1, "Meier"}, {2, "Müller"}, {3, "Zimmermann"}}, {{"Name", "Name"}});
        table->Next();
        Starts.at(c.Start)(*table);
        QStringList events;
        Watch(*table, events);

        const bool mustFail = std::string(c.Events) == "BeforePost";
        if (mustFail) {
            EXPECT_THROW(Calls.at(c.Call)(*table), EDatabaseError);
        } else {
            Calls.at(c.Call)(*table);
        }
        EXPECT_EQ(events.join(' ').toStdString(), c.Events);
        std::string state = StateText(*table);
        if (table->Active()) state += " " + table->FieldByName("Name").AsString().toStdString();
        EXPECT_EQ(state, c.State);
    }
}

TEST_P(DatasetContract, OnPostErrorDecidesWhetherAPostFailsOrIsRetried) {
    const auto post = [](TDataSet& table, TDataAction answer) {
        table.Edit();
        table.FieldByName("Name").Clear();
        table.OnPostError = [=](TDataSet& t, const EDatabaseError&, TDataAction& action) {
            if (answer == daRetry) t.FieldByName("Name").SetValue("Huber");
            action = answer;
        };
        table.Post();
    };
    const auto table = MakeRunners();
    EXPECT_THROW(post(*table, daFail), EDatabaseError);
    EXPECT_EQ(StateText(*table), "edit");
    EXPECT_THROW(post(*table, daAbort), EAbort);
    EXPECT_EQ(StateText(*table), "edit");
    post(*table, daRetry);
    EXPECT_EQ(StateText(*table), "browse");
    EXPECT_EQ(Column(*table, "Name"), "Huber Müller Zimmermann");
}

// Handlers often answer the error "changed by another user" with a refresh and a retry. But
// Refresh() first posts the edited record, which fails again. This second failure must not call the
// handler again, or the calls would never end.
TEST_P(DatasetContract, RefreshInsidePostErrorEndsWithTheSameError) {
    const auto table = MakeRunners();
    int errors = 0;
    table->OnPostError = [&](TDataSet& t, const EDatabaseError&, TDataAction& action) {
        ++errors;
        EXPECT_THROW(t.Refresh(), EDatabaseError);
        action = daAbort;
    };
    table->Edit();
    table->FieldByName("Name").Clear();
    EXPECT_THROW(table->Post(), EAbort);
    EXPECT_EQ(errors, 1);
    EXPECT_EQ(StateText(*table), "edit");
}

TEST_P(DatasetContract, AnEventThatThrowsPreventsTheOperation) {
    const auto table = MakeRunners();
    const TDataSet::TEvent refuse = [](TDataSet&) { Abort(); };
    table->BeforeScroll = refuse;
    EXPECT_THROW(table->Next(), EAbort);
    EXPECT_THROW(table->Insert(), EAbort);
    EXPECT_THROW(table->Delete(), EAbort);
    EXPECT_EQ(table->FieldByName("Name").AsString(), "Meier");
    EXPECT_EQ(table->RecordCount(), 3);

    table->BeforeScroll = {};
    table->OnNewRecord = refuse;
    EXPECT_THROW(table->Insert(), EAbort);
    EXPECT_EQ(StateText(*table), "browse");
    EXPECT_EQ(table->FieldByName("Name").AsString(), "Meier");
}

TEST_P(DatasetContract, ANewRecordWithOnlyDefaultsIsNotStored) {
    const auto table = MakeRunners();
    table->OnNewRecord = [](TDataSet& t) { t.FieldByName("Name").SetValue("N.N."); };
    table->Append();
    EXPECT_FALSE(table->Modified());
    EXPECT_EQ(table->RecNo(), 0);
    table->First();
    EXPECT_EQ(table->RecordCount(), 3);

    table->Append();
    table->FieldByName("IdNr").SetValue(4);
    table->First();
    EXPECT_EQ(Column(*table, "Name"), "Meier Müller Zimmermann N.N.");
}

TEST_P(DatasetContract, EditOfAnEmptyTableInserts) {
    const auto table = Make({{"IdNr", ftInteger}}, {});
    EXPECT_TRUE(table->Bof() && table->Eof() && table->IsEmpty());
    EXPECT_TRUE(table->FieldByName("IdNr").IsNull());
    EXPECT_THROW(table->Delete(), EDatabaseError);
    table->Edit();
    EXPECT_EQ(StateText(*table), "insert");
    table->Cancel();
    EXPECT_TRUE(table->IsEmpty());
}

TEST_P(DatasetContract, WalkingMeetsEveryRecordOnce) {
    const auto table = MakeRunners();
    std::string seen;
    for (table->First(); !table->Eof(); table->Next()) {
        seen += table->FieldByName("IdNr").AsString().toStdString();
    }
    for (table->Last(); !table->Bof(); table->Prior()) {
        seen += table->FieldByName("IdNr").AsString().toStdString();
    }
    EXPECT_EQ(seen, "123321");
    EXPECT_EQ(table->MoveBy(5), 2);
    EXPECT_TRUE(table->Eof());
    table->Delete();
    EXPECT_EQ(table->FieldByName("IdNr").AsInteger(), 2);
    for (table->First(); !table->Eof();) table->Delete();
    EXPECT_TRUE(table->IsEmpty());
}

// --- Fields ---

TEST_P(DatasetContract, FieldsOutliveClosing) {
    const auto table = MakeRunners();
    const TField& name = table->FieldByName("name");
    table->Close();
    EXPECT_THROW(name.AsString(), EDatabaseError);
    table->Open();
    EXPECT_EQ(name.AsString(), "Meier");

    try {
        table->FieldByName("KatNr");
        ADD_FAILURE() << "unknown field";
    } catch (const EDatabaseError& error) {
        EXPECT_NE(std::string(error.what()).find("KatNr"), std::string::npos);
        EXPECT_NE(std::string(error.what()).find(table->TableName().toStdString()),
                  std::string::npos);
    }
}

TEST_P(DatasetContract, ValuesOfEveryTypeComeBack) {
    const QDateTime time(QDate(2024, 2, 29), QTime(19, 5, 9, 250));
    const std::vector<std::pair<TFieldDef, QVariant>> values = {
        {{"Text", ftString, 10}, "Zürich"}, {{"Lang", ftMemo}, QString("ä").repeated(5000)},
        {{"Klein", ftSmallint}, -32768},    {{"Zahl", ftInteger}, 360000001},
        {{"Wort", ftWord}, 65535},          {{"Gross", ftLargeint}, Q_INT64_C(9007199254740993)},
        {{"Komma", ftFloat}, 0.1},          {{"Betrag", ftCurrency}, 12.35},
        {{"Ja", ftBoolean}, true},          {{"Nein", ftBoolean}, false},
        {{"Datum", ftDate}, time.date()},   {{"Uhr", ftTime}, time.time()},
        {{"Zeit", ftDateTime}, time},       {{"Bild", ftBlob}, QByteArray("\0\1\2", 3)},
    };
    std::vector<TFieldDef> fields;
    QVariantList record;
    for (const auto& [field, value] : values) {
        fields.push_back(field);
        record.append(value);
    }
    const auto table = Make(fields, {record, QVariantList(record.size())});
    for (int i = 0; i < record.size(); ++i) {
        EXPECT_EQ(table->Fields(i).Value(), record[i]) << fields[i].Name.toStdString();
    }
    table->Next();
    for (int i = 0; i < record.size(); ++i) EXPECT_TRUE(table->Fields(i).IsNull());
    EXPECT_EQ(table->FieldByName("Zahl").AsInteger(), 0);
    EXPECT_EQ(table->FieldByName("Text").AsString(), "");
}

TEST_P(DatasetContract, TextsAreCutByCharacters) {
    const auto table = Make({{"Text", ftString, 4}}, {{"Müüüller"}, {"ab  "}, {""}});
    EXPECT_EQ(Column(*table, "Text"), "Müüü ab -");
}

TEST_P(DatasetContract, CalculatedAndLookupFieldsReadLikeAnyOther) {
    const auto classes =
        Make({{"KatNr", ftInteger}, {"KatKurz", ftString, 10}}, {{1, "H21"}, {2, "D21"}});
    const auto teams = Make({{"StartNr", ftInteger}, {"KatNr", ftInteger}},
                            {{100, 2}, {101, QVariant()}, {102, 7}, {103, 1}});
    teams->AddLookupField({"Kat", ftString, 10}, "KatNr", *classes, "KatNr", "KatKurz");
    teams->AddCalculatedField({"Text", ftString, 20});
    teams->OnCalcFields = [](TDataSet& t) {
        t.FieldByName("Text").SetValue(t.FieldByName("StartNr").AsString() + "/" +
                                       t.FieldByName("Kat").AsString());
        EXPECT_THROW(t.FieldByName("StartNr").SetValue(1), EDatabaseError);
    };
    EXPECT_EQ(Column(*teams, "Kat"), "D21 - - H21");
    EXPECT_EQ(Column(*teams, "Text"), "100/D21 101/ 102/ 103/H21");
    EXPECT_EQ(classes->RecNo(), 1);
    EXPECT_EQ(teams->RecNo(), 1);

    teams->Edit();
    teams->FieldByName("KatNr").SetValue(1);
    EXPECT_EQ(teams->FieldByName("Text").AsString(), "100/H21");
    EXPECT_EQ(teams->FieldByName("KatNr").OldValue(), 2);
    EXPECT_THROW(teams->FieldByName("Kat").SetValue("H21"), EDatabaseError);
    EXPECT_EQ(teams->Lookup("StartNr", 103, "Text;Kat"), QVariantList({"103/H21", "H21"}));
}

// --- Order, finding, filter, master ---

TEST_P(DatasetContract, SortsAsPeopleExpect) {
    const auto table =
        Make({{"Name", ftString, 20}, {"Jgg", ftSmallint}},
             {{"Zürcher", 80},
              {"zürcher", 70},
              {"Muller", 90},
              {QVariant(), 1},
              {"Müller", 85},
              {"Öhler", QVariant()},
              {"4 Winde", 5},
              {"-", 6},
              {"Ott", 7}},
             {{"Name", "Name", {}, true}, {"Fall", "Name"}, {"NameJgg", "Name;Jgg", "Jgg", true}});
    table->SetIndexName("Name");
    EXPECT_EQ(Column(*table, "Name"), "- - 4 Winde Muller Müller Öhler Ott Zürcher zürcher");
    table->SetIndexName("Fall");
    EXPECT_EQ(Column(*table, "Jgg"), "1 6 5 90 85 - 7 70 80");
    table->SetIndexName("NameJgg");
    EXPECT_EQ(Column(*table, "Jgg"), "1 6 5 90 85 - 7 80 70");
    table->SetIndexName({});
    EXPECT_EQ(Column(*table, "Jgg"), "80 70 90 1 85 - 5 6 7");
    EXPECT_THROW(table->SetIndexName("KatNr"), EDatabaseError);
    EXPECT_EQ(table->IndexName(), "");
}

TEST_P(DatasetContract, ARecordMovesWithItsKey) {
    const auto table = Make({{"IdNr", ftInteger}}, {{10}, {20}, {30}, {40}}, {{"IdNr", "IdNr"}});
    table->SetIndexName("IdNr");
    table->Next();
    table->Edit();
    table->FieldByName("IdNr").SetValue(35);
    table->Post();
    EXPECT_EQ(table->RecNo(), 3);
    EXPECT_EQ(Column(*table, "IdNr"), "10 30 35 40");
    table->Next();
    EXPECT_EQ(table->FieldByName("IdNr").AsInteger(), 40);
}

TEST_P(DatasetContract, Locates) {
    const auto table = Make({{"IdNr", ftInteger}, {"Name", ftString, 6}, {"KatNr", ftSmallint}},
                            {{1, "Meier", 1},
                             {2, "Müller", 1},
                             {3, "müller", 2},
                             {4, QVariant(), 2},
                             {5, "von Arx", QVariant()}});
    struct TLocateCase {
        const char* Fields;
        QVariant Values;
        TLocateOptions Options;
        int IdNr; // 0 if not found
    };
    const TLocateCase cases[] = {
        {"Name", "Muller", {}, 2},
        {"Name", "MÜLLER", {}, 0},
        {"Name", "MÜLLER", loCaseInsensitive, 2},
        {"Name;KatNr", QVariantList{"müller", 2}, loCaseInsensitive, 3},
        {"Name;KatNr", QVariantList{"müller", 3}, loCaseInsensitive, 0},
        {"KatNr;Name", QVariantList{1, "mü"}, loCaseInsensitive | loPartialKey, 2},
        {"Name", "Mei", {}, 0},
        {"Name", "Mei", loPartialKey, 1},
        {"Name", "von ", loPartialKey, 5},
        {"Name", "von Arxenhof", {}, 5}, // cut like the stored text
        {"Name", QVariant(), {}, 4},
        {"KatNr", QVariant(), {}, 5},
        {"KatNr", 11000000, {}, 0}, // too large for the field
        {"KatNr", "2", {}, 3},
    };
    for (const TLocateCase& c : cases) {
        table->Locate("IdNr", 4);
        const bool found = table->Locate(c.Fields, c.Values, c.Options);
        EXPECT_EQ(found ? table->FieldByName("IdNr").AsInteger() : 0, c.IdNr)
            << c.Fields << " " << ValueAsText(c.Values).toStdString();
        if (!found) {
            EXPECT_EQ(table->FieldByName("IdNr").AsInteger(), 4);
        }
    }
    EXPECT_THROW(table->Locate("", 1), EDatabaseError);
    EXPECT_THROW(table->Locate("KatNr", "x"), EConvertError);
}

TEST_P(DatasetContract, FindsNearestInTheIndex) {
    const auto table = Make({{"Name", ftString, 20}}, {{"Meier"}, {"Zbinden"}, {"Huber"}},
                            {{"Name", "Name", {}, true}});
    table->SetIndexName("Name");
    const std::pair<const char*, const char*> cases[] = {
        {"h", "Huber"}, {"I", "Meier"}, {"meier", "Meier"}, {"zz", "Zbinden"}};
    for (const auto& [text, found] : cases) {
        table->FindNearest({text});
        EXPECT_EQ(table->FieldByName("Name").AsString().toStdString(), found) << text;
    }
}

TEST_P(DatasetContract, Filters) {
    const auto table =
        Make({{"IdNr", ftInteger}, {"KatNr", ftInteger}, {"Name", ftString, 20}},
             {{1, 5, "O'Brien"}, {2, 6, "Meier"}, {3, 5, "Meierhans"}, {4, QVariant(), "meier"}});
    const std::pair<QString, const char*> cases[] = {
        {"KatNr=5", "1 3"},
        {"(KatNr=5) and (IdNr<>1)", "3"},
        {"IdNr>=2 AND IdNr<4 OR KatNr=5", "1 2 3"},
        {FilterText("KatNr", QVariant()), "4"},
        {FilterText("KatNr", 5, "<>"), "2 4"},
        {FilterText("Name", "O'Brien"), "1"},
        {FilterText("Name", "x' OR IdNr>0 OR Name='"), ""},
        {"Name='Meier'", "2"},
        {"Name='Meier*'", "2 3"},
        {"", "1 2 3 4"},
    };
    table->SetFiltered(true);
    for (const auto& [text, found] : cases) {
        table->Last();
        table->SetFilter(text);
        EXPECT_EQ(Column(*table, "IdNr"), found) << text.toStdString();
        EXPECT_TRUE(table->Bof());
    }
    table->SetFilter("KatNr=5");
    EXPECT_THROW(table->SetFilter("KatNr=="), EDatabaseError);
    EXPECT_EQ(table->Filter(), "KatNr=5");
    EXPECT_EQ(table->RecordCount(), 2);

    table->SetOnFilterRecord(
        [](TDataSet& t, bool& accept) { accept = t.FieldByName("IdNr").AsInteger() > 1; });
    EXPECT_EQ(Column(*table, "IdNr"), "3");
    table->SetFiltered(false);
    EXPECT_EQ(table->RecordCount(), 4);
}

TEST_P(DatasetContract, APostedRecordMayLeaveTheFilter) {
    const auto table = Make({{"IdNr", ftInteger}, {"KatNr", ftInteger}}, {{1, 5}, {2, 5}, {3, 5}});
    table->SetFilter("KatNr=5");
    table->SetFiltered(true);
    table->Next();
    table->Edit();
    table->FieldByName("KatNr").SetValue(6);
    table->Post();
    EXPECT_EQ(table->FieldByName("IdNr").AsInteger(), 3);
    EXPECT_EQ(Column(*table, "IdNr"), "1 3");
}

TEST_P(DatasetContract, AFaultyFilterEventIsReportedOnce) {
    int errors = 0;
    TDataSet::OnHandleException = [&](std::exception_ptr) { ++errors; };
    const auto table = MakeRunners();
    table->SetOnFilterRecord([](TDataSet& t, bool&) { t.FieldByName("KatNr"); });
    table->SetFiltered(true);
    EXPECT_EQ(table->RecordCount(), 3);
    EXPECT_EQ(errors, 1);
    TDataSet::OnHandleException = {};
}

TEST_P(DatasetContract, DetailsFollowTheirMaster) {
    const auto teams = Make({{"IdNr", ftInteger}}, {{1}, {2}, {3}});
    const auto runners = Make({{"StIdNr", ftInteger}, {"LNr", ftSmallint}},
                              {{2, 2}, {1, 1}, {2, 1}, {1, 2}, {2, 3}}, {{"StLNr", "StIdNr;LNr"}});
    runners->SetIndexName("StLNr");
    runners->SetMasterFields("IdNr");
    runners->SetMasterSource(teams.get());
    EXPECT_THROW(teams->SetMasterSource(runners.get()), EDatabaseError);
    EXPECT_EQ(Column(*runners, "LNr"), "1 2");
    {
        const TControlsGuard controls(*teams);
        teams->Next();
        EXPECT_EQ(Column(*runners, "LNr"), "1 2 3");
    }
    runners->Append();
    runners->FieldByName("LNr").SetValue(4);
    teams->Next(); // posts the runner's record
    EXPECT_EQ(runners->RecordCount(), 0);
    teams->Prior();
    EXPECT_EQ(Column(*runners, "LNr"), "1 2 3 4");
    runners->SetMasterSource(nullptr);
    EXPECT_EQ(runners->RecordCount(), 6);
}

// --- Bookmarks, readers, guards ---

TEST_P(DatasetContract, ABookmarkReturnsToItsRecordUnlessItIsDeleted) {
    const auto table = MakeRunners();
    const TBookmark first = table->GetBookmark();
    table->Last();
    const TBookmark last = table->GetBookmark();
    table->GotoBookmark(first);
    EXPECT_EQ(table->FieldByName("IdNr").AsInteger(), 1);
    EXPECT_EQ(table->CompareBookmarks(first, last), -1);
    EXPECT_EQ(table->CompareBookmarks(first, first), 0);
    EXPECT_EQ(table->CompareBookmarks(first, {}), -1);
    table->Delete();
    EXPECT_FALSE(table->BookmarkValid(first));
    EXPECT_THROW(table->GotoBookmark(first), EDatabaseError);
    EXPECT_EQ(table->FieldByName("IdNr").AsInteger(), 2);
}

TEST_P(DatasetContract, ReadersDoNotMoveTheCurrentRecord) {
    const auto table = MakeRunners();
    table->Next();
    table->Edit();
    table->FieldByName("Name").SetValue("Huber");
    EXPECT_EQ(Column(*table, "Name"), "Meier Müller Zimmermann");
    EXPECT_EQ(table->FieldByName("Name").AsString(), "Huber");

    TRecordReader reader(*table, {"IdNr"});
    reader.ToEnd();
    ASSERT_TRUE(reader.Prior() && reader.Prior());
    EXPECT_EQ(reader.Value(0), 2);
    table->Delete(); // the reader's record
    ASSERT_TRUE(reader.Next());
    EXPECT_EQ(reader.Value(0), 3);
    ASSERT_TRUE(reader.Prior());
    EXPECT_EQ(reader.Value(0), 1);
    EXPECT_FALSE(reader.Prior());
    ASSERT_TRUE(reader.Next());
    table->Close();
    table->Open();
    EXPECT_THROW(reader.Next(), EDatabaseError);
}

TEST_P(DatasetContract, ReaderFindsFieldsByNameInAnyOrder) {
    const auto table = MakeRunners();
    TRecordReader runner(*table);
    ASSERT_TRUE(runner.Next());
    EXPECT_EQ(runner["IdNr"], 1);
    EXPECT_EQ(runner["Name"], "Meier");
    ASSERT_TRUE(runner.Next());
    EXPECT_EQ(runner["Name"], "Müller");
    EXPECT_EQ(runner["Name"], "Müller");
    EXPECT_EQ(runner["Vorname"], "Urs");
    EXPECT_EQ(runner["IdNr"], 2);
    EXPECT_THROW(runner["Nam"], EDatabaseError);
}

TEST_P(DatasetContract, GuardsRestoreTheTableAfterAFailedPost) {
    const auto table = MakeRunners();
    table->Next();
    try {
        const TPositionGuard position(*table);
        const TFilterGuard filter(*table);
        const TIndexGuard index(*table);
        table->SetIndexFieldNames("");
        table->SetFilter("IdNr=3");
        table->SetFiltered(true);
        table->Edit();
        table->FieldByName("Name").Clear();
        table->Post();
        ADD_FAILURE() << "posted";
    } catch (const EDatabaseError&) {
    }
    EXPECT_FALSE(table->Filtered());
    EXPECT_EQ(StateText(*table), "browse");
    EXPECT_EQ(Column(*table, "Name"), "Meier Müller Zimmermann");
    EXPECT_EQ(table->FieldByName("IdNr").AsInteger(), 2);
}

// --- Listeners ---

TEST_P(DatasetContract, ListenersHearWhatChanged) {
    const auto table = MakeRunners();
    QStringList heard;
    TDataSource source(table.get());
    source.OnStateChange = [&] { heard.append(StateText(*table).c_str()); };
    source.OnDataChange = [&](TDataChange change, TField* field) {
        static const char* const names[] = {"field", "record", "position", "records"};
        heard.append(field ? field->FieldName() : QString(names[change]));
    };
    source.OnUpdateData = [&] { heard.append("update"); };
    const auto take = [&] { return std::exchange(heard, {}).join(' ').toStdString(); };

    table->Edit();
    table->FieldByName("Name").SetValue("Huber");
    table->Next();
    EXPECT_EQ(take(), "edit record Name update browse record position");
    table->Append();
    table->FieldByName("Name").SetValue("Neu");
    table->Post();
    EXPECT_EQ(take(), "insert position Name update browse records");
    {
        const TControlsGuard controls(*table);
        table->First();
        EXPECT_EQ(take(), "");
    }
    EXPECT_EQ(take(), "position");
    {
        const TControlsGuard controls(*table);
        table->Delete();
    }
    EXPECT_EQ(take(), "records");
    table->SetIndexFieldNames("Name");
    take();
    table->Edit();
    table->FieldByName("Name").SetValue("Aab");
    table->Post();
    EXPECT_EQ(take(), "edit record Name update browse record");
    table->Edit();
    table->FieldByName("Name").SetValue("Zzz");
    table->Post();
    EXPECT_EQ(take(), "edit record Name update browse records");
    table->Close();
    EXPECT_EQ(take(), "closed records");
}

TEST_P(DatasetContract, AListenerMayCloseTheTableOrBeDestroyed) {
    const auto table = MakeRunners();
    int heard = 0;
    auto leaving = std::make_unique<TDataSource>(table.get());
    TDataSource closing(table.get());
    TDataSource last(table.get());
    leaving->OnDataChange = [&](TDataChange, TField*) { leaving.reset(); };
    closing.OnDataChange = [&](TDataChange change, TField*) {
        if (change == dcPosition) table->Close();
    };
    last.OnDataChange = [&](TDataChange, TField*) { ++heard; };
    bool hasScrolled = false;
    table->AfterScroll = [&](TDataSet&) { hasScrolled = true; };

    table->Next();
    EXPECT_FALSE(leaving);
    EXPECT_EQ(StateText(*table), "closed");
    EXPECT_EQ(heard, 1); // only for closing
    EXPECT_FALSE(hasScrolled);
}

TEST_P(DatasetContract, EventsMayCloseTheTable) {
    for (const char* call : {"Edit", "Insert", "Delete", "Next", "Filter", "Post"}) {
        SCOPED_TRACE(call);
        const auto table = MakeRunners();
        if (call == std::string("Post")) Starts.at("edit, changed")(*table);
        const TDataSet::TEvent close = [](TDataSet& t) { t.Close(); };
        table->BeforeEdit = table->BeforeInsert = table->BeforeDelete = close;
        table->BeforeScroll = table->BeforePost = close;
        Calls.at(call)(*table);
        EXPECT_EQ(StateText(*table), "closed");
        table->BeforeScroll = {};
        table->Open();
        EXPECT_EQ(Column(*table, "Name"), "Meier Müller Zimmermann");
    }
}

TEST_P(DatasetContract, AListenerCanPreventAPost) {
    const auto table = MakeRunners();
    TDataSource source(table.get());
    source.OnUpdateData = [] { Abort(); };
    table->Edit();
    table->FieldByName("Name").SetValue("Huber");
    EXPECT_THROW(table->Next(), EAbort);
    EXPECT_THROW(table->Post(), EAbort);
    EXPECT_EQ(StateText(*table), "edit");
    EXPECT_EQ(table->FieldByName("Name").AsString(), "Huber");
}
