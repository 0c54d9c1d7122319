// A filter must find the same records with and without indexes.

#include "engine/filter/CursorConditions.h"
#include "engine/support/Decimals.h"
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <random>

namespace kartei {
namespace {

using TNumbers = std::vector<int>;

// 8-bit texts that are similar in various ways. The empty text stands for Null.
const char* const Names[] = {
    "",       "a",          "A",         "Aa",       "Aage",     "Ab",     "\xC4",      "Mas",
    "MAS",    "mass",       "Ma\xDF",    "MASSE",    "Mast",     "Muller", "M\xFCller", "M\xDCLLER",
    "muller", "M\xFCllers", "Mueller",   "Sm",       "sm",       "Smith",  "SMITH",     "Sm\xEEth",
    "Smi*",   "Sonja",      "Z\xFCrich", "zz",       "\xB5",     "9",      "-",         "_x",
    "\x01x",  "x\xADy",     "xy",        "Aaaaaaaa", "\xFF\xFF", "\xF7",   "a b",       "ab"};

TestTable People(int localeID) {
    // Geld must stay the eighth field, because AppendPeople writes it by number. Name holds 8
    // characters, which Aaaaaaaa fills. Some conditions use longer constants, such as
    // 'Smithsonian', that no record can contain.
    return TestTable(localeID)
        .Field("Name", dtString, 8)
        .Field("Nr", dtInteger)
        .Field("Small", dtSmallInt)
        .Field("Word", dtWord)
        .Field("Big", dtLargeInt)
        .Field("Aktiv", dtBoolean)
        .Field("Zeit", dtFloat)
        .Field("Geld", dtBcd, 0, subNone, 2)
        .Field("Tag", dtDate)
        .Field("Uhr", dtTime)
        .Field("Stempel", dtTimestamp);
}

const std::string_view AllFields[] = {"Name", "Nr",   "Small", "Word", "Big",    "Aktiv",
                                      "Zeit", "Geld", "Tag",   "Uhr",  "Stempel"};

// The fixed seed gives every table the same records under the same numbers, deletions included.
// The test compares record numbers across tables, so nothing in here may depend on a table's
// indexes.
void AppendPeople(TKarteiCursor& cursor, int count) {
    std::mt19937 random(7);
    const auto any = [&](int low, int high) {
        // Both bounds are included: any(-5, 5) takes the remainder by 11 and gives -5 to 5.
        return low + static_cast<int>(random() % static_cast<unsigned>(high - low + 1));
    };
    for (int i = 0; i < count; i++) {
        TestRecord record(cursor);
        record.Set("Name", Names[random() % std::size(Names)]);
        const int day = 738000 + any(0, 5);
        const std::pair<std::string_view, double> numbers[] = {
            {"Nr", any(-5, 5)},
            {"Small", any(0, 3) * 32767 - 32768 * any(0, 1)},
            {"Word", any(0, 4)},
            {"Big", any(-2, 2) * 1e12},
            {"Aktiv", any(0, 1)},
            {"Zeit", any(-3, 3) / 2.0},
            {"Tag", day},
            {"Uhr", any(0, 3) * 1000},
            {"Stempel", day * 86400000.0 + any(0, 1) * 500}};
        // About one value in six stays Null, for each column on its own, so conditions meet Null
        // next to ordinary values.
        for (const auto& [name, value] : numbers)
            if (any(0, 5) > 0) record.Set(name, value);
        const TKarteiBcd money = CurrencyToBcd(2, any(-3, 3) * 12500);
        if (any(0, 5) > 0) cursor.PutField(8, record, &money);
        cursor.AppendRecord(record);
        // About one record in ten is deleted at once, so searches have to cope with deleted
        // records, which must not be found.
        if (any(0, 9) == 0) cursor.DeleteRecord(cursor.CurrentRecordBuffer());
    }
}

class FilterIndexes : public testing::TestWithParam<int> { // a locale
protected:
    // The indexes exist before the first record is appended, so their keys are added along with
    // the records and not built afterwards.
    TKarteiCursor& OpenPeople(const std::string& name, const TestTable& table) {
        FDatabase.Create(name, table);
        TKarteiCursor& cursor = FDatabase.Open(name, 0, true);
        AppendPeople(cursor, 250);
        return cursor;
    }

    TestDatabase FDatabase;
};

TNumbers Found(TKarteiCursor& cursor, int filter) {
    TNumbers numbers;
    const TKarteiSparseBitmap& found = cursor.FindFilter(filter).Bitmap;
    // NextBitSet moves number on to the next record found, starting behind 0. The filter must have
    // been activated before. Reading the bitmap avoids the cursor's index order and gives
    // ascending numbers, as FoundByScan does, so the two lists can be compared directly.
    for (int number = 0; found.NextBitSet(number);) numbers.push_back(number);
    return numbers;
}

TNumbers FoundByScan(TKarteiCursor& cursor, int filter) {
    TNumbers numbers;
    std::vector<std::uint8_t> record(cursor.RecordSize());
    // Goes through the physical record numbers and tests each record on its own, without an index
    // or the bitmap. Deleted records are still among them and are left out by their status before
    // the condition is evaluated.
    for (int number = 1; number <= cursor.PhysicalRecordsUsed(); number++) {
        cursor.ReadRecordInto(number, record.data());
        if (TKarteiCursor::RecordHeader(record.data()).Status != rsDeleted &&
            cursor.FindFilter(filter).PassesRecord(record.data(), number))
            numbers.push_back(number);
    }
    return numbers;
}

std::vector<std::string> Conditions() {
    std::vector<std::string> conditions = {
        "1 = 1",
        "1 = 0",
        "1 = 1 AND Nr > 2",
        "NOT (Nr > 2)",
        "NOT (Nr > 2 AND Small = 0) OR Name = 'Sm*'",
        "NOT Nr IS NULL AND NOT Name = 'Smith'",
        "3 > Nr",
        "RecordID BETWEEN 5 AND 50",
        "RecordID IS NULL",
        "Nr > 0 AND Word = 1 AND Aktiv",
        "Nr > 0 OR Word = 1 OR Zeit < 0",
        "Nr + 1 > 3 OR Nr = -5",
        "Nr = Word",
        "Nr IN (1, 2, 2, -4)",
        "Nr NOT IN (1, 2, NULL)",
        "Aktiv IN (TRUE, NULL)",
        "Small < 2.5",
        "Small = 100000",
        "Small NOT IN (100000, 0)",
        "Nr BETWEEN 4 AND -4",
        "Nr NOT BETWEEN 4 AND -4",
        "Name LIKE 'Sm%'",
        "Name NOT LIKE 'Sm%'",
        "Name LIKE '%m%'",
        "Name = '*'",
        "UPPER(Name) = UPPER('smith')",
        "UPPER(Name) <> UPPER('mass')",
        "UPPER(Name) > UPPER('muller')",
        "UPPER(Name) IN (UPPER('smith'), UPPER('ma\xDF'))",
        "LOWER(Name) = LOWER('M\xDCLLER')",
        "LOWER(Name) BETWEEN LOWER('MAS') AND LOWER('SMITH')",
    };
    const struct {
        const char* Column;
        std::vector<const char*> Constants;
    } columns[] = {
        {"Name",
         {"NULL", "'A'", "'Mas'", "'MASS'", "'ma\xDF'", "'m\xFCller'", "'Smith'", "'Smithsonian'",
          "'Aaaaaaaaa'", "'z'", "'\xFF'", "'\x01'"}},
        {"Nr", {"NULL", "-5", "0", "2", "99"}},
        {"Small", {"NULL", "-1", "32767", "40000"}},
        {"Word", {"NULL", "0", "3", "-1"}},
        {"Big", {"NULL", "0", "1000000000000"}},
        {"Zeit", {"NULL", "0", "-0.5", "0.7"}},
        {"Geld", {"NULL", "0", "1.25", "-1.253"}},
        {"Tag", {"NULL", "CAST('2021-08-01' AS DATE)", "CAST('2021-08-02' AS DATE)"}},
        {"Uhr", {"NULL", "'00:00:01'"}},
        {"Stempel", {"NULL", "CAST('2021-08-02' AS DATE)", "'2021-08-02 00:00:00.500'"}},
    };
    for (const auto& [column, constants] : columns) {
        const std::string name = column;
        // other starts as the last constant and then trails one behind, which pairs each constant
        // with its predecessor in a ring. For Nr the pairs begin with NULL and 99, -5 and NULL, 0
        // and -5. BETWEEN is built in both orders, so lower bounds above the upper ones occur too,
        // as in `Nr BETWEEN 0 AND -5`.
        std::string other = constants.back();
        for (const std::string constant : constants) {
            for (const char* op : {" = ", " <> ", " > ", " < ", " >= ", " <= "})
                conditions.push_back(name + op + constant);
            for (const char* op : {" BETWEEN ", " NOT BETWEEN "}) {
                conditions.push_back(name + op + constant + " AND " + other);
                conditions.push_back(name + op + other + " AND " + constant);
            }
            conditions.push_back(name + " NOT IN (" + constant + ", " + other + ")");
            other = constant;
        }
    }
    // One of these starts is longer than the 8 characters of Name, so no stored name can begin
    // with it.
    for (const char* start : {"A*", "Ma*", "Mas*", "ma\xDF*", "M\xDC*", "\xFF*", "\xF7*", "x*",
                              "x\xAD*", "Aaaaaaaaaa*", "Z*"}) {
        conditions.push_back(std::string("Name = '") + start + "'");
        conditions.push_back(std::string("Name <> '") + start + "'");
    }
    conditions.push_back("Aktiv = TRUE");
    conditions.push_back("Aktiv <> TRUE");
    conditions.push_back("Aktiv IS NULL");
    return conditions;
}

TEST_P(FilterIndexes, NeverChangeWhatAFilterFinds) {
    const struct {
        const char* Table;
        TestTable::TKind Kind;
        bool HasSecondField;
    } kinds[] = {
        {"Auf", {}, false},
        {"Auf2", {.Compression = icFull}, true},
        {"Ab", {.Descending = true}, false},
        {"Gross", {.CaseInsensitive = true}, false},
        {"GrossAb2", {.CaseInsensitive = true, .Descending = true}, true},
        {"Ohne", {.NoKeyStatistics = true}, true},
    };
    TKarteiCursor& plain = OpenPeople("Plain", People(GetParam()));
    std::vector<TKarteiCursor*> cursors = {&plain};
    for (const auto& [name, kind, hasSecondField] : kinds) {
        TestTable table = People(GetParam());
        for (const std::string_view field : AllFields) {
            // The second field must differ from the first, so the index on Nr takes Name instead.
            const std::string_view second = field == "Nr" ? "Name" : "Nr";
            hasSecondField ? table.Index(field, {field, second}, kind)
                           : table.Index(field, {field}, kind);
        }
        cursors.push_back(&OpenPeople(name, table));
    }

    int answeredByIndex = 0;
    bool costs = false;
    for (const std::string& condition : Conditions()) {
        for (const bool caseInsensitive : {false, true}) {
            SCOPED_TRACE(condition + (caseInsensitive ? " in any case" : ""));
            TNumbers expected;
            for (TKarteiCursor* cursor : cursors) {
                costs = !costs; // since the number of cursors is odd, each gets both values
                const int filter =
                    AddFilter(*cursor, condition,
                              {.CalculateCosts = costs, .CaseInsensitive = caseInsensitive});
                cursor->ActivateFilter(filter);
                // plain comes first in cursors, so expected is set before an indexed table is
                // compared with it. The bitmap of plain is checked against the scan as well.
                if (cursor == &plain) expected = FoundByScan(plain, filter);
                EXPECT_EQ(Found(*cursor, filter), expected) << cursor->TableName();
                answeredByIndex += cursor->CombinedFilterOptimizeLevel() != olNone;
                // The optimize level counts the filters in the list, so each cursor must be left
                // without one for the next condition.
                cursor->DropFilter(filter);
            }
        }
        // Stops after the first condition that fails, but only when it has been tried on all
        // tables, with and without regard to case. The output then shows which kinds of index are
        // affected.
        if (HasFailure()) break;
    }
    // Guards against a test that passes because indexes are hardly used. Conditions without a
    // column, such as 1 = 1, count here too, so this is only a rough lower bound.
    EXPECT_GT(answeredByIndex, 1000);
}
INSTANTIATE_TEST_SUITE_P(, FilterIndexes, testing::Values(0, 1031, 1030));

} // namespace
} // namespace kartei
