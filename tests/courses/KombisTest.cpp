// Combinations and the rules of forking, without windows.
#include "courses/rules/Kombis.h"
#include "support/framework/Print.h"

#include <gtest/gtest.h>

namespace {

// The number of a course gives its parts and variants: 23 has 2 parts with 3 variants each. Courses
// 1 and 2 are in simple mode. Course 122 has 2 parts with 2 variants each, and both variants of
// part 2 have the same controls.
const TBahnDefs Courses{
    {11, {11, "", false, 1, 1}}, {22, {22, "", false, 2, 2}},        {23, {23, "", false, 2, 3}},
    {32, {32, "", false, 3, 2}}, {33, {33, "", false, 3, 3}},        {2, {2, "", true, 1, 2}},
    {1, {1, "", true, 1, 0}},    {122, {122, "", false, 2, 2, {2}}},
};

TKatBahnen Class(const QList<int>& bahnNrs) {
    return {.BahnNrs = bahnNrs};
}

TEST(Kombis, TypedTextsAreNormalizedAndChecked) {
    const struct {
        int Bahn;
        const char *Typed, *Text, *Fehler;
    } cases[]{
        {22, " ab ", "AB", ""},
        {22, "A", "A", "Anzahl Teilbahnen dieser Bahn: 2"},
        {22, "AC", "AC", "Erlaubte Varianten: A - B"},
        {22, "#1", "#1", "Erlaubte Varianten: A - B"},
        {99, "A", "A", "Anzahl Teilbahnen dieser Bahn: 0"},
        {2, "2", "#2", ""},
        {2, "#2 K12", "#2", ""},
        {2, "3", "#3", "Max. erlaubte Nummer: 2"},
        {2, "#x", "#X", "Erlaubtes Format: #<Zahl>"},
        {2, "#0", "#0", "Erlaubtes Format: #<Zahl>"},
        {2, "-1", "#-1", "Erlaubtes Format: #<Zahl>"},
        {2, "99999999999", "#99999999999", "Erlaubtes Format: #<Zahl>"},
    };
    for (const auto& c : cases) {
        const QString text = NormalizeKombi(c.Typed, Courses.value(c.Bahn));
        EXPECT_EQ(text, c.Text);
        EXPECT_EQ(GetKombiFehler(text, Courses.value(c.Bahn)), c.Fehler) << c.Typed;
    }
}

TEST(Kombis, TheReportFindsFaultsThatTheWindowAccepts) {
    const struct {
        QList<int> Bahnen;
        const char* Kombis;
        int WrongLeg; // as the window finds it
        TKombiStatus Urteil;
    } cases[]{
        {{11}, "A", 0, ksOK},
        {{11, 11, 11}, "A A A", 0, ksOK}, // not forked
        {{22}, "AA", 0, ksWrong},
        {{22}, "AB", 1, ksWrong},
        {{22, 22}, "AB BA", 0, ksOK},
        {{22, 22}, "AB BB", 1, ksWrong},
        {{33, 33, 33}, "ABC BCA CAB", 0, ksOK},
        {{33, 33, 33}, "ABC ABC CAB", 1, ksWrong},
        {{23, 23}, "AB BA", 0, ksWrong},
        {{22, 22, 22}, "AB BA AB", 1, ksWrong},
        {{22, 32, 22, 32}, "AA ABA BB BAB", 0, ksOK},
        {{22, 32, 22, 32}, "AA ABA BB BBB", 2, ksWrong},
        {{22, 2, 22, 2}, "AB #1 BA #1", 0, ksSimple},
        {{122, 122}, "AA BA", 0, ksOK},
        {{122, 122}, "AA AB", 1, ksWrong},
        // Only changed courses and imports cause these cases.
        {{22, 22}, "AB ", 1, ksMissing},
        {{22, 22}, "AB", 1, ksWrong},
        {{22, 22}, "ABA BAB", 0, ksWrong},
        {{2}, "A", 0, ksMissing},
        {{2}, "#3", 0, ksWrong},
        {{11}, "#2", 1, ksOK}, // a single variant fits all
        {{99}, "A", 0, ksInconsistent},
    };
    for (const auto& c : cases) {
        const TKatBahnen kat = Class(c.Bahnen);
        const QStringList texts = QString(c.Kombis).split(' ');
        TLaeuferKombis laeufer{{0, XtraLNr(1, 1), {}, 2}}; // an extra runner, who is ignored
        for (int i = 0; i < texts.size(); ++i)
            laeufer.append({i, i + 1, ParseValidKombi(texts[i])});
        EXPECT_EQ(FindWronglyForkedLeg(texts, kat.Bahnen(Courses)), c.WrongLeg) << c.Kombis;
        EXPECT_EQ(PruefeTeam(laeufer, &kat, Courses), c.Urteil) << c.Kombis;
    }
    EXPECT_EQ(PruefeTeam({{1, 1, {"A"}}}, nullptr, Courses), ksInconsistent);
}

TEST(Kombis, SuggestionsRepeatAfterAllVariants) {
    const std::pair<QList<int>, const char*> cases[]{
        {{33, 33, 33, 33}, "CBA BAC ACB CBA"},
        {{32, 2, 32, 2, 2}, "BAB #1 ABA #2 #1"},
        {{1, 99, 11}, "  A"},
    };
    for (const auto& [bahnNrs, expected] : cases) {
        QStringList texts;
        for (int leg = 1; leg <= bahnNrs.size(); ++leg) {
            texts += GetBeispielKombi(Class(bahnNrs).Bahnen(Courses), leg);
        }
        EXPECT_EQ(texts.join(' '), expected);
    }
}

} // namespace
