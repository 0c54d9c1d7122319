#include "data/rules/courses/BahnKombi.h"

#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "support/data/Competition.h"

#include <gmock/gmock.h>

namespace {

class BahnKombi : public testing::Test {
protected:
    BahnKombi() {
        Wk.Add("Bahnen", {{"Bez", "Kurz"}});
        Wk.Add("Bahnen", {{"Bez", "Lang"}});
        Bahnen.Open();
        BahnTeil.Open();
        Bahnen.Locate("BahnNr", 2);
        FilterAndAdjustBahnTeile(Bahnen, BahnTeil, 1, 1); // must not change with course 1
        Bahnen.Locate("BahnNr", 1);
    }
    // "1A 1B 2A 2B"
    QString Teile() {
        QStringList teile;
        for (BahnTeil.First(); !BahnTeil.Eof(); BahnTeil.Next()) {
            teile +=
                BahnTeil.FieldByName("TbNr").AsString() + BahnTeil.FieldByName("Var").AsString();
        }
        return teile.join(' ');
    }
    void SetTeil(int tbNr, const char* var, const Competition::TValues& values) {
        ASSERT_TRUE(BahnTeil.Locate("TbNr;Var", QVariantList{tbNr, var}));
        BahnTeil.Edit();
        for (const auto& [field, value] : values) BahnTeil.FieldByName(field).SetValue(value);
        BahnTeil.Post();
    }

    Competition Wk = Competition::With();
    TKarteiTable Bahnen = Wk.Table("Bahnen");
    TKarteiTable BahnTeil = Wk.Table("BahnTeil");
};

} // namespace

TEST_F(BahnKombi, Count) {
    const struct {
        int AnzTb, AnzVar, Count;
    } cases[] = {{3, 3, 27}, {5, 10, 9999}, {0, 3, 1}, {2, 0, 0}, {10, 10, 9999}};
    EXPECT_EQ(RechneKombiDB(Bahnen), 0);
    Bahnen.Edit();
    for (const auto& [anzTb, anzVar, count] : cases) {
        EXPECT_EQ(RechneKombi(anzTb, anzVar), count);
        Bahnen.FieldByName("AnzTb").SetValue(anzTb);
        Bahnen.FieldByName("AnzVar").SetValue(anzVar);
        EXPECT_EQ(RechneKombiDB(Bahnen), count);
    }
}

TEST_F(BahnKombi, PartsAreMatchedToTheCourse) {
    const struct {
        bool IsSimple;
        int AnzTb, AnzVar;
        const char* Teile;
    } steps[] = {
        {false, 3, 3, "1A 1B 1C 2A 2B 2C 3A 3B 3C"},
        {false, 3, 2, "1A 1B 2A 2B 3A 3B"},
        {false, 2, 2, "1A 1B 2A 2B"},
        {true, 1, 5, "1A 2A 3A 4A 5A"},
        {true, 1, 2, "1A 2A"},
        {false, 0, 0, ""},
    };
    BahnTeil.SetIndexName("TbNrVar");
    for (const auto& [isSimple, anzTb, anzVar, teile] : steps) {
        Bahnen.Edit();
        Bahnen.FieldByName("SimpleModus").SetValue(isSimple);
        FilterAndAdjustBahnTeile(Bahnen, BahnTeil, anzTb, anzVar);
        EXPECT_EQ(Teile(), teile);
    }
    EXPECT_EQ(Wk.Count("BahnTeil"), 1);
}

TEST_F(BahnKombi, Length) {
    FilterAndAdjustBahnTeile(Bahnen, BahnTeil, 3, 2);
    SetTeil(1, "A", {{"BahnKm", 1.5}, {"BahnHm", 40}, {"CodeNr1", 31}, {"CodeNr2", 32}});
    SetTeil(2, "B", {{"BahnKm", 2.25}, {"BahnHm", -1}, {"CodeNr1", 33}, {"CodeNr3", 34}});
    SetTeil(3, "A", {{"ImportVar", "lang"}, {"BahnHm", 15}});
    const struct {
        const char* Kombi;
        int SimpleTbNr;
        double Km;
        int Hm, AnzPosten;
        const char* Text;
    } cases[] = {
        {"ABA", -1, 3.75, 55, 3, "ABA"}, {"AC", -1, 1.5, 40, 2, "AC"}, {"", -1, 0, 0, 0, ""},
        {"", 3, 0, 15, 0, "#3 lang"},    {"", 1, 1.5, 40, 2, "#1"},    {"", 9, 0, 0, 0, "#9"},
    };
    for (const auto& [kombi, simpleTbNr, km, hm, anzPosten, text] : cases) {
        const TKombiLaenge laenge = CalcKombiLaenge(1, BahnTeil, kombi, simpleTbNr);
        EXPECT_EQ(laenge.Km, km) << text;
        EXPECT_EQ(laenge.Hm, hm) << text;
        EXPECT_EQ(laenge.AnzPosten, anzPosten) << text;
        EXPECT_EQ(laenge.Kombi, text);
    }
}

TEST_F(BahnKombi, AnUnforkedCourseFitsAllRunners) {
    const struct {
        int AnzTb, AnzVar;
        const char *Name, *Text;
    } cases[] = {{2, 1, "", "AA"}, {1, 1, "", "A"}, {1, 1, "kurz", "#1 kurz"}, {2, 2, "", ""}};
    for (const auto& [anzTb, anzVar, name, text] : cases) {
        FilterAndAdjustBahnTeile(Bahnen, BahnTeil, anzTb, anzVar);
        SetTeil(1, "A", {{"BahnKm", 1.5}, {"ImportVar", name}, {"CodeNr1", 31}});
        const TKombiLaenge laenge = CalcKombiLaenge(1, BahnTeil, "", -1);
        EXPECT_EQ(laenge.Kombi, text);
        EXPECT_EQ(laenge.Km, *text ? 1.5 : 0);
        if (!*text) continue;
        for (const auto& [former, tbNr] : {std::pair("BA", -1), {"A", 3}}) { // from another class
            EXPECT_EQ(CalcKombiLaenge(1, BahnTeil, former, tbNr).Kombi, text);
            EXPECT_EQ(BerechneQVSollPosten(1, former, tbNr, BahnTeil), QList{31});
        }
    }
}

TEST_F(BahnKombi, AControlWhereTwoPartsMeetIsPunchedOnce) {
    FilterAndAdjustBahnTeile(Bahnen, BahnTeil, 2, 1);
    SetTeil(1, "A", {{"CodeNr1", 31}, {"CodeNr2", 100}});
    SetTeil(2, "A", {{"CodeNr1", 100}, {"CodeNr2", 31}});
    EXPECT_EQ(BerechneQVSollPosten(1, "", -1, BahnTeil), (QList{31, 100, 31}));
}

TEST_F(BahnKombi, LengthAsText) {
    FilterAndAdjustBahnTeile(Bahnen, BahnTeil, 1, 1);
    EXPECT_EQ(GetTeilBahnLaengeStr(BahnTeil), "");
    SetTeil(1, "A", {{"BahnHm", 0}});
    EXPECT_EQ(GetTeilBahnLaengeStr(BahnTeil), "0 Hm_Climbmeter");
    SetTeil(1, "A", {{"BahnKm", 4.25}, {"BahnHm", 120}});
    EXPECT_EQ(GetTeilBahnLaengeStr(BahnTeil), GetBahnLaengeStr(4.25, 120));
    EXPECT_TRUE(GetBahnLaengeStr(4.25, 0).endsWith("250 km_Kilometer"));
}
