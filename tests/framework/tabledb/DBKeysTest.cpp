/*
 * Checks how new record numbers are found and how duplicate values are detected. The fixture
 * creates an indexed table, closes it and opens it again in the mode given by the test parameter.
 * The tests then add records and compare the proposed numbers, or put the table on a record and
 * ask whether its value also occurs elsewhere.
 */
#include "framework/tabledb/DBKeys.h"

#include "framework/tabledb/DBTables.h"
#include "support/framework/Tables.h"

namespace {

// Runs each test with a shared and an exclusive table.
class DBKeys : public TableTest, public testing::WithParamInterface<bool> {
protected:
    DBKeys() {
        TKarteiTable& table =
            Create("Bahnen", {{"IdNr", ftInteger}, {"BahnNr", ftInteger}, {"Bez", ftString, 20}},
                   {{"", "IdNr", ixPrimary | ixUnique}, {"BahnNr", "BahnNr"}});
        table.Close();
        Bahnen.SetExclusive(GetParam());
        Bahnen.Open();
    }
    // The highest IdNr, 41, and the highest BahnNr, 7, are in different records, so the next
    // numbers are 42 and 8. The record with nulls must not disturb the search.
    void AddCourses() { Add(Bahnen, {{3, 7, "Lang"}, {41, 2, "kurz"}, {5, {}, {}}}); }

    // Bound before the constructor body runs, so before the table is created; it must not be
    // opened earlier than that.
    TKarteiTable& Bahnen = Table("Bahnen");
};

} // namespace

TEST_P(DBKeys, NextNumberIsAboveTheHighestAndNotBelowTheMinimum) {
    EXPECT_EQ(GetNextIdNr(Bahnen, "", 5), 5);
    AddCourses();
    EXPECT_EQ(GetNextIdNr(Bahnen, "", 1), 42);
    EXPECT_EQ(GetNextIdNr(Bahnen, "", 100), 100);
    EXPECT_EQ(GetNextIdNr(Bahnen, "BahnNr", 1), 8);
    EXPECT_EQ(Bahnen.RecNo(), 1);
}

TEST_P(DBKeys, NextNumberIsTheMinimumIfAllNumbersAreNull) {
    Add(Bahnen, {{1, {}, "Lang"}});
    EXPECT_EQ(GetNextIdNr(Bahnen, "BahnNr", 20), 20);
}

TEST_P(DBKeys, NewRecordIsNumberedWhileItIsInserted) {
    AddCourses();
    // Outside of an insert the call must leave the table in browse state, not start an edit.
    SetNextIdOnInsert(Bahnen);
    EXPECT_EQ(Bahnen.State(), dsBrowse);
    Bahnen.Append();
    Bahnen.FieldByName("Bez").SetValue("Neu");
    SetNextIdOnInsert(Bahnen);
    EXPECT_EQ(Bahnen.State(), dsInsert);
    Bahnen.Post();
    EXPECT_EQ(Bahnen.FieldByName("IdNr").AsInteger(), 42);
}

TEST_P(DBKeys, NumberOfADeletedRecordIsNeverReused) {
    const auto append = [this] {
        Bahnen.Append();
        SetNextIdOnInsert(Bahnen);
        Bahnen.Post();
        return Bahnen.FieldByName("IdNr").AsInteger();
    };
    for (const int number : {1, 2}) EXPECT_EQ(append(), number);
    while (!Bahnen.IsEmpty()) Bahnen.Delete();
    // The table is empty now, so 3 can't come from the highest existing number; the table itself
    // remembers the last one.
    EXPECT_EQ(append(), 3);
    Bahnen.Close();
    Bahnen.SetExclusive(true);
    const int last = Bahnen.LastRecordID();
    Bahnen.EmptyTable();
    // Carries the last number, 3, over the emptying, so the next record gets 4. It has to be read
    // before EmptyTable and set again before records are added.
    Bahnen.IncreaseLastRecordIDTo(last);
    Bahnen.SetExclusive(GetParam());
    Bahnen.Open();
    EXPECT_EQ(append(), 4);
}

TEST_P(DBKeys, ValueIsUniqueIfNoOtherRecordHasIt) {
    AddCourses();
    const TField& name = Bahnen.FieldByName("Bez");
    const auto isFree = [&](const QVariant& value, bool mustBeAbsent = false) {
        return IsValueUnique(Bahnen, "Bez", value, mustBeAbsent);
    };
    Bahnen.Locate("IdNr", 3);
    Bahnen.Edit();
    EXPECT_TRUE(IsFieldUnique(name));
    // Case is ignored, and the edited record itself, 3, doesn't count as a duplicate. With
    // mustBeAbsent it does count, so the same value is refused.
    EXPECT_TRUE(isFree("LANG"));
    EXPECT_FALSE(isFree("LANG", true));
    // Collides with "kurz" in record 41. The next check passes a value of its own, which is tested
    // instead of the field's.
    Bahnen.FieldByName("Bez").SetValue("Kurz");
    EXPECT_FALSE(IsFieldUnique(name));
    EXPECT_TRUE(IsFieldUnique(name, "Bez", "Mittel"));
    EXPECT_FALSE(isFree({}));
    EXPECT_FALSE(IsValueUnique(Bahnen, "", 1, false));
    Bahnen.Cancel();

    Bahnen.Append(); // has no position yet
    // There is no own record to leave out here, so a match in any stored record must count, even
    // in the first one.
    for (const char* taken : {"Lang", "kurz"}) {
        Bahnen.FieldByName("Bez").SetValue(taken);
        EXPECT_FALSE(IsFieldUnique(name)) << taken;
    }
}

// The search finds the edited record first, and must continue behind it.
TEST_P(DBKeys, SecondRecordWithTheSameValueIsFound) {
    // Records 2 and 3 are equal apart from case. The apostrophe and the asterisk must be taken
    // literally: if the asterisk were a wildcard, record 4 would still match after record 3 is
    // deleted, and the last check would fail.
    Add(Bahnen, {{1, 1, "Lang"}, {2, 2, "O'Brien*"}, {3, 3, "o'brien*"}, {4, 4, "O'Brien*2"}});
    for (const int idNr : {2, 3}) {
        Bahnen.Locate("IdNr", idNr);
        EXPECT_FALSE(IsFieldUnique(Bahnen.FieldByName("Bez"))) << idNr;
    }
    Bahnen.Locate("IdNr", 3);
    Bahnen.Delete();
    Bahnen.Locate("IdNr", 2);
    EXPECT_TRUE(IsFieldUnique(Bahnen.FieldByName("Bez")));
}

INSTANTIATE_TEST_SUITE_P(Shared, DBKeys, testing::Values(false));
INSTANTIATE_TEST_SUITE_P(Exclusive, DBKeys, testing::Values(true));
