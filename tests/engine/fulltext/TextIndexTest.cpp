/*
 * Tests the full-text index by comparing it with something that must give the same result.
 * Searches run on indexed fields and on an equal one without index, while the keys of the tree are
 * compared with those of a copy, or with those from before a failed change or some damage. Put
 * writes the records, Found runs a condition as a filter, and KeysOf reads the raw keys. Repairs
 * and alterations need the table closed, so the tests close their cursors first.
 */
#include "engine/cursor/TextIndex.h"

#include "base/Text.h"
#include "engine/filter/CursorConditions.h"
#include "engine/maintenance/NewTable.h"
#include "support/engine/CursorTable.h"
#include "support/engine/FileCalls.h"

#include <gmock/gmock.h>

namespace kartei {
namespace {

// Name and Notiz have a full-text index. Frei has the same text as Name, but no index.
class TextIndex : public testing::TestWithParam<int> {
protected:
    static TKarteiTableDefinition Definition(int locale = 1031) {
        TKarteiTableDefinition definition = TestTable(locale, 1024)
                                                .Field("Name", dtString, 200)
                                                .Field("Notiz", dtBlob, 0, subMemo)
                                                .Field("Frei", dtString, 200)
                                                .Definition;
        // KeyFields holds field numbers, which count from 1, so these are Name and Notiz.
        definition.TextIndex.KeyFields[0] = 1;
        definition.TextIndex.KeyFields[1] = 2;
        return definition;
    }
    TKarteiCursor& Closed(const std::string& name = "Posten") {
        TKarteiCursor& cursor = FDatabase.NewCursor(name);
        cursor.Exclusive = true;
        return cursor;
    }
    TKarteiCursor& Make(const TKarteiTableDefinition& definition, bool exclusive = false) {
        CreateTable(Closed(), definition, true, false);
        return FDatabase.Open("Posten", 0, exclusive);
    }
    // Adds a record, or changes the current one.
    static void Put(TKarteiCursor& cursor, const std::string& name, const std::string& memo,
                    bool isNew = true) {
        TestRecord record(cursor);
        if (!isNew) cursor.GetCurrentRecord(record);
        // Runs on an exception too. FailedChangeLeavesNoWordsInTheIndex makes the calls below
        // throw and goes on with the same cursor.
        const TKarteiScopeGuard release([&] { cursor.ReleaseBlobHandles(record, fnCursor); });
        cursor.OpenBlob(2, record.Set("Name", name).Set("Frei", name), bmReadWrite);
        // Without this, a shorter memo would keep the end of the longer one it replaces.
        cursor.TruncateBlob(2, record, 0);
        cursor.PutBlob(2, record, 0, memo.data(), static_cast<int>(memo.size()));
        isNew ? cursor.AppendRecord(record) : cursor.ModifyRecord(record);
    }
    // Returns the numbers of the records found. They follow a "!" if the index was used.
    static std::string Found(TKarteiCursor& cursor, const std::string& condition) {
        const int filter = AddFilter(cursor, Utf8ToAnsi(condition));
        cursor.ActivateFilter(filter);
        // Has to be asked while the filter is active. The numbers that follow are joined without
        // separators, so results are unambiguous only below ten records.
        std::string found = cursor.CombinedFilterOptimizeLevel() == olFull ? "!" : "";
        cursor.SetToBegin();
        while (cursor.GetNextRecord(nullptr) == 0)
            found += std::to_string(cursor.PhysicalRecordNumber());
        cursor.DropFilter(filter);
        return found;
    }
    static std::vector<std::string> KeysOf(TKarteiCursor& cursor) {
        std::vector<std::string> keys;
        cursor.ReadLockTable();
        const TKarteiScopeGuard unlock([&] { cursor.ReadUnlockTable(); });
        TKarteiIndexTree tree = Working(cursor).Tree(TextIndexPos);
        TKarteiIndexPlace place = tree.First();
        for (bool found = bool(place); found; found = tree.Next(place))
            keys.emplace_back(place.Key(), place.Key() + TextIndexKeySize);
        return keys;
    }
    // Makes 0 to words - 1 pieces of one to three equal letters and a digit. A blank or hyphen
    // then ends the word, but an apostrophe joins it to the next piece: "bb4'F1 " is one word.
    // There are just 270 different pieces, so words often repeat.
    std::string RandomText(int words) {
        std::string text;
        for (int i = static_cast<int>(FRandom() % words); i > 0; i--)
            text += std::string(1 + FRandom() % 3, "abcdeFGHIJ"[FRandom() % 10]) +
                    std::to_string(FRandom() % 9) + " -'"[FRandom() % 3];
        return text;
    }

    TestDatabase FDatabase;
    // gtest makes a new fixture for each test, so the fixed seed starts the same sequence for both
    // locales.
    std::mt19937 FRandom{5};
};

TEST_F(TextIndex, FindsTheSameWithAndWithoutTheIndex) {
    TKarteiCursor& cursor = Make(Definition());
    const std::string longWord(61, 'x');
    for (const std::string& text : {std::string("Nord-Ost Höhle"), std::string("the HÖHE geht's"),
                                    std::string("Straße nord Nord"), longWord + "a", std::string()})
        Put(cursor, Utf8ToAnsi(text), Utf8ToAnsi(text));
    // The texts above are records 1 to 5. The stop word "the" is ignored beside "ost", ß equals
    // ss, and the long words ending in a and b match because both are cut to 61 characters. "th*"
    // and "*" expect no "!", as the index doesn't fully answer them. "*" finds the records that
    // have a word, so not the empty fifth.
    const std::pair<std::string, std::string> cases[] = {
        {"nord", "!13"}, {"OST nord", "!1"}, {"nor", "!"},      {"höh*", "!12"},
        {"gehts", "!2"}, {"the ost", "!1"},  {"strasse", "!3"}, {"straß*", "!3"},
        {"n* s*", "!3"}, {"th*", "2"},       {"*", "1234"},     {longWord + "b", "!4"}};
    for (const auto& [words, expected] : cases) {
        const std::string search = "TEXTSEARCH('" + words + "' IN ";
        EXPECT_EQ(Found(cursor, search + "Name)"), expected) << words;
        EXPECT_EQ(Found(cursor, search + "Notiz)"), expected) << words;
        // The bool serves as the start position: 1 skips a leading "!", 0 keeps the text whole.
        EXPECT_EQ(Found(cursor, search + "Frei)"), expected.substr(expected[0] == '!')) << words;
    }
    // Whether the empty record 5 belongs to the opposite is left open, but the fields with and
    // without index must agree on it.
    for (const char* opposite : {"NOT TEXTSEARCH('nord' IN ", "FALSE = TEXTSEARCH('nord' IN "}) {
        const std::string found = Found(cursor, opposite + std::string("Name)"));
        EXPECT_THAT(found, testing::StartsWith("24"));
        EXPECT_EQ(found, Found(cursor, opposite + std::string("Frei)")));
    }
    EXPECT_EQ(Found(cursor, "TEXTSEARCH('the' IN Name)"), "!");
    // Record 3 has "nord" twice and "Straße" once, which makes 3.
    EXPECT_EQ(Found(cursor, "TEXTOCCURS('nord st*' IN Notiz) = 3"), "3");
}

TEST_P(TextIndex, EqualsOneBuiltAnewAfterEveryChange) {
    TKarteiCursor& cursor = Make(Definition(GetParam()));
    TKarteiCursor& other = FDatabase.Open("Posten", 1);
    for (int step = 0; step < 60; step++) {
        // The other cursor writes in steps 0, 3, 6 and so on. Refresh shows the writer what was
        // changed through the other one, before it counts and picks records.
        TKarteiCursor& writer = step % 3 ? cursor : other;
        writer.Refresh();
        // 0 and 1 add a record, 2 changes one, 3 deletes one. Below three records it only adds, so
        // there is one to pick for the other actions.
        const auto action = writer.RecordCount() < 3 ? 0 : FRandom() % 4;
        if (action >= 2) writer.SetToRecordNumber(1 + int(FRandom() % writer.RecordCount()));
        TestRecord record(writer, writer.CurrentRecordBuffer());
        action == 3 ? writer.DeleteRecord(record)
                    : Put(writer, RandomText(6), RandomText(60), action < 2);
        CopyTable(cursor, "Memory", "Kopie", true, true);
        auto& memory = FDatabase.Session().OpenDatabase("Memory", "", false, false);
        auto& copy = NewCursor(memory);
        copy.SetTableName("Kopie");
        copy.OpenCursor();
        ASSERT_EQ(KeysOf(cursor), KeysOf(copy)) << step;
        // The next step copies to the same name, which needs a target that isn't open.
        memory.RemoveCursor(copy);
    }
    EXPECT_GT(KeysOf(cursor).size(), 200u);
    cursor.CloseCursor();
    other.CloseCursor();
    EXPECT_TRUE(RepairTable(Closed(), true));
}

INSTANTIATE_TEST_SUITE_P(Locales, TextIndex, testing::Values(0, 1031));

TEST_F(TextIndex, FailedChangeLeavesNoWordsInTheIndex) {
    for (const bool exclusive : {false, true}) {
        TKarteiCursor& cursor = Make(Definition(), exclusive);
        Put(cursor, "alt", "ganz alt");
        const auto before = KeysOf(cursor);
        {
            const TFileCalls calls([](const TFileCall& call) {
                return call.FileName == "Posten.blb" ? TFileCalls::Fail : TFileCalls::Pass;
            });
            // In exclusive use nothing is written at once, so here the memo's second block is made
            // to fail.
            if (exclusive) cursor.Blob().SetNextFreeBlockNumber(1);
            const std::string memo = "neu" + std::string(600, ' ');
            // The current record is still "alt", so the first call fails as a change and the
            // second as an addition.
            EXPECT_NE(EngineErrorOf([&] { Put(cursor, "neu", memo, false); }), 0);
            EXPECT_NE(EngineErrorOf([&] { Put(cursor, "neu", memo); }), 0);
        }
        EXPECT_EQ(KeysOf(cursor), before);
        cursor.CloseCursor();
    }
}

TEST_F(TextIndex, MissingAndSurplusWordsAreFoundAndRepaired) {
    for (const bool surplus : {false, true}) {
        TKarteiCursor& cursor = Make(Definition(), true);
        Put(cursor, "Kuppe", "Senke");
        const auto sound = KeysOf(cursor);
        TKarteiBytes key(sound[1].begin(), sound[1].end());
        // Adds 1 for a surplus word and 0 for a missing one. The changed key is then added beside
        // the sound ones, while the unchanged key is taken out.
        key[3] += surplus;
        surplus ? cursor.Tree(TextIndexPos).AddKey(key.data(), 1)
                : cursor.Tree(TextIndexPos).RemoveKey(key.data());
        cursor.CloseCursor();
        EXPECT_FALSE(RepairTable(cursor, true));
        // The call before only checked. Had it repaired the index, this one would find nothing
        // wrong and return true.
        EXPECT_FALSE(RepairTable(cursor, false));
        cursor.OpenCursor();
        EXPECT_EQ(KeysOf(cursor), sound);
        cursor.CloseCursor();
    }
}

TEST_F(TextIndex, SettingsAndWordsSurviveEveryRebuilding) {
    TKarteiTableDefinition definition = Definition();
    auto& stopWords = definition.TextStopWords.emplace();
    for (int i = 0; i < 300; i++) stopWords.push_back("wort" + std::to_string(i));
    // Takes the place of the usual separators, so "the#wort299" is two words, while "Nord Ost"
    // becomes the single word nordost. As wort299 is a stop word, two keys remain.
    definition.TextSpaceChars = "#";
    TKarteiCursor& cursor = Make(definition, true);
    EXPECT_GE(cursor.PhysicalPagesUsed(), 3);
    Put(cursor, "the#wort299", "Nord Ost");
    cursor.CloseCursor();
    OptimizeTable(cursor, "", true);
    RepairTable(cursor, false, false, true);
    // Sets no stop words, which has to mean that the table keeps its settings. The empty list
    // further down means that there are none, and wort299 is then found.
    TKarteiTableDefinition altered = Definition();
    altered.IndexPageSize = 2048;
    std::swap(altered.Fields[0], altered.Fields[1]);
    AlterTable(cursor, altered, true);
    EXPECT_TRUE(RepairTable(cursor, true));
    cursor.OpenCursor();
    EXPECT_EQ(cursor.TextIndex().Settings().StopWords, stopWords);
    EXPECT_EQ(KeysOf(cursor).size(), 2u);
    EXPECT_EQ(Found(cursor, "TEXTSEARCH('the' IN Name) AND TEXTSEARCH('nordost' IN Notiz)"), "!1");

    altered = DefinitionOf(cursor);
    altered.TextStopWords.emplace();
    cursor.CloseCursor();
    AlterTable(cursor, altered, true);
    EXPECT_TRUE(RepairTable(cursor, true));
    cursor.OpenCursor();
    EXPECT_EQ(Found(cursor, "TEXTSEARCH('wort299' IN Name)"), "!1");
}

TEST_F(TextIndex, CharacterSetOfAWrongLengthIsReportedAsDamage) {
    TKarteiTableDefinition definition = Definition();
    definition.TextStopWords.emplace();
    Make(definition).CloseCursor();
    // Opening for reading and writing keeps the file's content, and the temporary stream is closed
    // before the table is opened. The number of stop words, here 0, takes the page's first four
    // bytes. Offset 4 is thus the low byte of the first character set's length, which should be
    // 32.
    std::fstream(FDatabase.File("Posten.idx"), std::ios::in | std::ios::out)
        .seekp(IndexHeaderSize + PageHeaderSize + 4)
        .put(33);
    TKarteiCursor& cursor = FDatabase.Open("Posten");
    EXPECT_EQ(EngineErrorOf([&] { cursor.TextIndex().Settings(); }), KARTEI_INDEXCORRUPT);
}

} // namespace
} // namespace kartei
