#include "data/rules/cards/OwnCards.h"

#include "support/data/Race.h"

#include <gmock/gmock.h>

namespace {

struct TCase {
    const char* Name;
    // "100 101 R": typed and rented; ">5001 0": given; "R", "-": "Gemietet"; "=Berg": renamed
    const char* Steps;
    const char *NextDay, *NextYear;
};

// What the commands of the finish desk write is tried in CopyTest.cpp.
const TCase Cases[]{
    {"TypedStays", "100 101", "100 101", "100 101"},
    {"RentedIsGivenBack", "5001 0 R", "5001 0 R", "0 0"},
    {"TheSecondIsTheRentedOne", "100 5001 R", "100 5001 R", "100 0"},
    {"RentedIsReadFirst", "100 5001 R >5001 100", "100 5001 R", "100 0"},
    {"RentedIsReadFirstAndMarkedLater", "100 5001 >5001 100 R", "100 5001 R", "100 0"},
    {"Given", "100 0 >5001 0", "100 0", "100 0"},
    {"GivenToNobodysNumber", "0 0 >5001 0", "0 0", "0 0"},
    {"GivenTwice", "100 0 >5001 0 >5002 0", "100 0", "100 0"},
    {"GivenAndTakenAway", "100 0 >5001 0 >0 0", "100 0", "100 0"},
    {"MarkedForTheGivenOne", "100 0 >5001 0 R", "100 0", "100 0"},
    {"Merged", "100 0 >100 5001", "100 0", "100 0"},
    {"MergedWithHisOwn", "100 0 >5001 0 >5001 100", "100 0", "100 0"},
    {"MergedWithHisSecond", "100 101 >100 101", "100 101", "100 101"},
    {"RentedAndMerged", "5001 0 R >5001 5002", "5001 0 R", "0 0"},
    {"RentedAndReplaced", "5001 0 R >5002 0 -", "5001 0 R", "0 0"},
    {"TypedAfterwards", "100 0 >5001 0 102 0", "102 0", "102 0"},
    {"ClearedAfterwards", "100 0 >5001 0 0 0", "0 0", "0 0"},
    {"SomebodyElseIsTypedOverHim", "=Adam 100 0 >5001 0 =Berg", "0 0", "0 0"},
    {"TypedOverByMistake", "=Adam 100 0 >5001 0 =Berg =Adam", "100 0", "100 0"},
    {"SomebodyElseAfterAMerge", "=Adam 100 0 >100 5001 =Berg", "100 0", "100 0"},
};

class OwnCards : public testing::TestWithParam<TCase> {
protected:
    void SetUp() override {
        Runners.Open();
        Runners.Append();
        Runners.FieldByName("IdNr").SetValue(1);
        QStringList words = QString(GetParam().Steps).split(' ');
        while (!words.isEmpty()) {
            const QString word = words.takeFirst();
            if (word == "R" || word == "-") {
                Runners.FieldByName("MietChip").SetValue(word == "R");
            } else if (word.startsWith('=')) {
                Runners.FieldByName("Name").SetValue(word.mid(1));
            } else if (word.startsWith('>')) {
                SetGivenCards(Runners, word.mid(1).toInt(), words.takeFirst().toInt());
            } else {
                Runners.FieldByName("ChipNr").SetValue(word.toInt());
                Runners.FieldByName("ChipNrBck").SetValue(words.takeFirst().toInt());
            }
        }
    }
    std::string After(bool keepsRented) {
        TakeBackGivenCards(Runners, {}, keepsRented);
        const auto number = [&](const char* name) { return Runners.FieldByName(name).AsInteger(); };
        return QString("%1 %2%3")
            .arg(number("ChipNr"))
            .arg(number("ChipNrBck"))
            .arg(Runners.FieldByName("MietChip").AsBoolean() ? " R" : "")
            .toStdString();
    }

    Competition Wk = Competition::With();
    TKarteiTable Runners = Wk.Table("TeilnSt");
};

TEST_P(OwnCards, NextDay) {
    EXPECT_EQ(After(true), GetParam().NextDay);
}

TEST_P(OwnCards, NextYear) {
    EXPECT_EQ(After(false), GetParam().NextYear);
}

// No window shows these fields, but other programs may have filled them.
TEST(OwnCardsTexts, OfOthersStay) {
    Competition wk = Competition::With();
    TKarteiTable runners = wk.Table("TeilnSt");
    runners.Open();
    runners.Append();
    runners.FieldByName("Text1").SetValue("Bus > 3");
    SetGivenCards(runners, 5001, 0);
    TakeBackGivenCards(runners, {}, false);
    EXPECT_EQ(runners.FieldByName("Text1").AsString(), "Bus > 3");
    EXPECT_TRUE(runners.FieldByName("Text2").IsNull());
}

INSTANTIATE_TEST_SUITE_P(, OwnCards, testing::ValuesIn(Cases),
                         [](const auto& info) { return info.param.Name; });

} // namespace
