// Whether the teams of a class run the same on courses in simple mode.
#include "courses/rules/SimpleForking.h"
#include "courses/CourseData.h"

namespace {

class SimpleForking : public testing::Test, protected CourseData {
protected:
    const Competition& Wettkampf() const override { return wk; }

    // The verdicts of teams with these variants: "OK !!! ***". The last one may be that of a second
    // runner of leg 1.
    QString Urteile(const TKatBahnen& kat, const QString& teams) {
        TKarteiTable bahnen = wk.Table("Bahnen"), teile = wk.Table("BahnTeil");
        bahnen.Open();
        teile.Open();
        const TBahnDefs defs = ReadBahnDefs(bahnen);
        TSollPosten posten(teile);
        TSimpleForking forking(kat, defs, posten);
        const QStringList texts = teams.split(' ');
        for (int i = 0; i < texts.size(); ++i) {
            TLaeuferKombis laeufer;
            for (int leg = 1; leg <= texts[i].size(); ++leg) {
                const TKombi kombi{"A", texts[i][leg - 1].digitValue()};
                const bool isXtra = leg > kat.AnzL();
                laeufer.append({leg, isXtra ? XtraLNr(1, 1) : leg, kombi, isXtra ? 2 : 1});
            }
            forking.Add(i, laeufer);
        }
        QStringList urteile;
        for (int i = 0; i < texts.size(); ++i) {
            urteile += GetUrteilText(forking.Urteil(i)).section(' ', 0, 0);
        }
        return urteile.join(' ');
    }

    Competition wk = Competition::With();
};

TEST_F(SimpleForking, TeamsOfAClassHaveTheSameControlsTogether) {
    // 1 to 4 are AA, AB, BA and BB; 5 is the same as 1 under another name, and 6 a loop turned
    // round.
    const int forked = AddBahn("H21", 0, 6);
    const QList<int> variants[]{{31, 40, 41}, {31, 40, 42}, {32, 40, 41},
                                {32, 40, 42}, {31, 40, 41}, {41, 40, 31}};
    for (int i = 0; i < 6; ++i) SetTeil(forked, QString("%1A").arg(i + 1), variants[i]);
    const int plain = AddBahn("H10", 0, 1), empty = AddBahn("ohne Posten", 0, 2);
    SetTeil(plain, "1A", {50});
    const struct {
        QList<int> Bahnen;
        const char *Teams, *Urteile;
    } cases[]{
        {{forked, forked}, "14 41 23 32", "OK OK OK OK"},
        {{forked, forked}, "14 12 23 32", "OK *** OK OK"},        // 31 twice
        {{forked, forked}, "14 11 15 23 32", "OK *** *** OK OK"}, // planted doubles
        {{forked, forked}, "16 16 11", "OK OK ***"}, // though the controls are the same
        {{forked, forked}, "11 11", "*** ***"},      // not distributed yet
        {{forked, forked}, "14 12", "!!! !!!"},      // one of the two
        {{forked, forked}, "14", "OK"},
        {{forked, forked, forked, forked}, "1144 2323 1234 1123", "OK OK OK ***"},
        {{forked, plain, forked}, "114 213", "OK OK"},
        {{plain, plain}, "11 11", "OK OK"},
        {{forked, plain}, "112 213 314", "OK OK OK"},
        {{empty, empty}, "12 12", "!!! !!!"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Urteile({.BahnNrs = c.Bahnen}, c.Teams), c.Urteile) << c.Teams;
    }
}

} // namespace
