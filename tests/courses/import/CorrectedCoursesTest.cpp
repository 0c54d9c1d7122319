// Imports corrected files after maps were printed. Runners must keep the controls of their map.
#include "courses/import/CourseImports.h"

namespace {

class CorrectedCourses : public CourseImports {
protected:
    enum TFormat { V2, V3 };
    struct TBahn {
        QByteArray Name;
        QByteArray Varianten; // "AB 31 32, B_A 33", or without names "31 32, 33"
        QByteArrayList Kats = {"M"};
    };

    QString Datei(TFormat format, const QList<TBahn>& bahnen) const {
        QByteArray courses, assignments;
        for (const TBahn& bahn : bahnen) {
            QByteArray variations;
            for (int id = 0; const QByteArray& text : bahn.Varianten.split(',')) {
                QByteArray name, controls;
                for (const QByteArray& word : text.trimmed().split(' ')) {
                    if (word.toInt() == 0) {
                        name = QByteArray(word).replace('_', ' ');
                    } else if (format == V2) {
                        controls += "<CourseControl><ControlCode>" + word +
                                    "</ControlCode></CourseControl>";
                    } else {
                        controls +=
                            "<CourseControl><Control>" + word + "</Control></CourseControl>";
                    }
                }
                if (format == V2) {
                    variations += "<CourseVariation><CourseVariationId>" +
                                  QByteArray::number(id++) + "</CourseVariationId>" +
                                  (name.isEmpty() ? "" : "<Name>" + name + "</Name>") + controls +
                                  "</CourseVariation>";
                } else {
                    courses += "<Course><Name>" + bahn.Name + '-' + name + "</Name><CourseFamily>" +
                               bahn.Name + "</CourseFamily>" + controls + "</Course>";
                }
            }
            QByteArray kats;
            for (const QByteArray& kat : bahn.Kats) {
                kats += "<ClassShortName>" + kat + "</ClassShortName>";
                assignments += "<ClassCourseAssignment><ClassName>" + kat +
                               "</ClassName><CourseFamily>" + bahn.Name +
                               "</CourseFamily></ClassCourseAssignment>";
            }
            if (format == V2) {
                courses += "<Course><CourseName>" + bahn.Name + "</CourseName>" + kats +
                           variations + "</Course>";
            }
        }
        return format == V2 ? XML("<CourseData>" + courses + "</CourseData>")
                            : RaceXML(courses + assignments);
    }
    // Assigns these variants of "Mix" to team 1, team 2 …
    QString Verteilung(TFormat format, const QByteArrayList& varianten) const {
        QByteArray teams;
        for (int startNr = 1; const QByteArray& variante : varianten) {
            const QByteArray bib = QByteArray::number(startNr++);
            teams += format == V2
                         ? "<TeamCombination><StartNo>" + bib +
                               "</StartNo><Leg><LegNo>1</LegNo><Name>" + variante +
                               "</Name></Leg></TeamCombination>"
                         : "<TeamCourseAssignment><BibNumber>" + bib +
                               "</BibNumber><TeamMemberCourseAssignment><Leg>1</Leg><CourseName>"
                               "Mix-" +
                               variante +
                               "</CourseName><CourseFamily>Mix</CourseFamily>"
                               "</TeamMemberCourseAssignment></TeamCourseAssignment>";
        }
        return format == V2 ? XML("<CourseData>" + teams + "</CourseData>") : RaceXML(teams);
    }
    QString Posten() {
        QStringList texts;
        const QStringList teile = Teile(WK.Value("Kat", 1, "BahnNr1").toInt()).split(", ");
        for (const QString& kombi : Kombis().split(' ')) {
            const QStringList matching =
                teile.filter(QRegularExpression('^' + kombi.mid(1) + "A "));
            texts += matching.value(0).section(' ', 1);
        }
        return texts.join(", ");
    }
    // The protocol's entries below this warning.
    QStringList Genannt(const QString& warning) const {
        const QStringList all = Protokoll();
        QStringList named;
        for (qsizetype i = 0; i < all.size(); ++i) {
            if (!all[i].startsWith(warning)) continue;
            while (all.value(++i).startsWith("     ")) named += all[i].trimmed();
        }
        return named;
    }
    QString Karten() const { return Genannt("Laeufer, die jetzt andere Posten haben").join(", "); }
    QString Strecken() const { return Genannt("Strecken, die eine andere Bahn").join(", "); }
};

TEST_F(CorrectedCourses, RunnersKeepTheirVariantWhenTheFileChangesTheOrder) {
    AddKat("M", {0, 0, 0});
    AddStaffel(1, {"#1", "#2", "#3"});
    const QByteArray first = "AB 31 32, BA 33 34, CC 35 36";
    const struct {
        QByteArray First, Name, Second;
        const char *Karten = "", *Strecken = "";
    } cases[]{
        {first, "Mix", "CC 35 36, AB 31 32, BA 33 34"},
        {first, "Mix", "AB 31 32, cc 35 36, D 37, BA 33 34"},
        {first, "Mix", "X 33 34, Y 35 36, Z 31 32"},
        {first, "Mix", "CC 45 36, AB 31 32, BA 33 44", "Mix #2 BA: 1/2, Mix #3 CC: 1/3"},
        {first, "Mix", "AB 33 34, BA 31 32, CC 35 36", "Mix #1 AB: 1/1, Mix #2 BA: 1/2"},
        {"31, 32, 33", "Mix", "34, 31, 32, 33"}, // variants without names
        {first, "Neu", "AB 31 32, BA 33 44, CC 35 36", "Neu #2 BA: 1/2",
         "M, Strecke 1: Mix -> Neu, M, Strecke 2: Mix -> Neu, M, Strecke 3: Mix -> Neu"},
    };
    for (const auto& c : cases) {
        for (const TFormat format : {V2, V3}) {
            SCOPED_TRACE(c.Second.toStdString());
            for (const char* table : {"Bahnen", "BahnTeil"}) WK.Table(table).EmptyTable();
            ImportBahnen(Datei(format, {{"Mix", c.First}}));
            const QString printed = Posten();
            ImportBahnen(Datei(format, {{c.Name, c.Second}}));
            EXPECT_EQ(Kombis(), "#1 #2 #3");
            EXPECT_EQ(Posten() == printed, Karten().isEmpty());
            EXPECT_EQ(Karten(), c.Karten);
            EXPECT_EQ(Strecken(), c.Strecken);
            EXPECT_THAT(Genannt("Kombinationen, die"), IsEmpty());
        }
    }
}

TEST_F(CorrectedCourses, VariantsSurviveAnImportOfAWrongFile) {
    AddKat("M", {0, 0, 0});
    AddStaffel(1, {"#1", "#2", "#3"});
    for (const TFormat format : {V2, V3}) {
        for (const char* table : {"Bahnen", "BahnTeil"}) WK.Table(table).EmptyTable();
        ImportBahnen(Datei(format, {{"Mix", "AB 31, BA 32, CC 33"}}));
        for (const TBahn& bahn : {TBahn{"Mix", "AB 31, CC 33"}, TBahn{"Mix", "Mix 51"},
                                  TBahn{"Mix", "X 51, Y 52, Z 53"}, TBahn{"Neu", "CC 33, BA 41"}}) {
            ImportBahnen(Datei(format, {bahn}));
            ImportBahnen(Datei(format, {{"Mix", "CC 33, DD 34, AB 31, BA 32"}}));
            EXPECT_EQ(Posten(), "31, 32, 33") << bahn.Varianten.toStdString();
        }
    }
}

// The corrected file may lack one of the course's forks.
TEST_F(CorrectedCourses, ARenamedCourseKeepsItsForks) {
    AddKat("M", {0, 0, 0});
    AddStaffel(1, {"#1", "#2", "#3"});
    for (const TFormat format : {V2, V3}) {
        for (const char* table : {"Bahnen", "BahnTeil"}) WK.Table(table).EmptyTable();
        ImportBahnen(Datei(format, {{"Mix", "AB 31, BA 32, CC 33"}}));
        ImportBahnen(Datei(format, {{"Neu", "CC 43, DD 34, AB 41"}}));
        EXPECT_EQ(Posten(), "41, 32, 43");
        EXPECT_THAT(Genannt("Kombinationen, die"), ElementsAre("Neu #2 BA: 1/2"));
        ImportBahnen(Datei(format, {{"Neu", "DD 34, CC 43, BA 42, AB 41"}}));
        EXPECT_EQ(Posten(), "41, 42, 43");
        EXPECT_EQ(Karten(), "Neu #2 BA: 1/2");
        // A new course beside the old one doesn't replace it.
        ImportBahnen(Datei(format, {{"Neu", "AB 41, BA 42, CC 43", {}}, {"Kurz", "CC 53, AB 51"}}));
        EXPECT_EQ(Teile(WK.Value("Kat", 1, "BahnNr1").toInt()), "1A 53, 2A 51");
    }
}

// Forks without names are numbered by their place in the file.
TEST_F(CorrectedCourses, ForksWithoutNamesAreRecognisedByMostOfTheirControls) {
    AddKat("M", {0, 0, 0});
    AddStaffel(1, {"#1", "#2", "#3"});
    for (const TFormat format : {V2, V3}) {
        for (const char* table : {"Bahnen", "BahnTeil"}) WK.Table(table).EmptyTable();
        ImportBahnen(Datei(format, {{"Mix", "31 32 40, 32 31 40, 33 34 40"}}));
        ImportBahnen(Datei(format, {{"Mix", "32 31 49, 33 34 49"}}));
        ImportBahnen(Datei(format, {{"Mix", "31 32 49, 32 31 49, 33 34 49"}}));
        EXPECT_EQ(Posten(), "31 32 49, 32 31 49, 33 34 49");
        ImportBahnen(Datei(format, {{"Mix", ", , "}})); // a file with lengths only
        EXPECT_EQ(Teile(WK.Value("Kat", 1, "BahnNr1").toInt()),
                  "1A 31 32 49, 2A 32 31 49, 3A 33 34 49");
    }
}

// The printed maps have the former numbers.
TEST_F(CorrectedCourses, RunnersWhoseForkGetsAnotherNumberAreNamed) {
    AddKat("M", {0, 0});
    AddStaffel(1, {"#1", "#2"});
    ImportBahnen(Datei(V2, {{"Mix", "44 100, 45 100"}}));
    EXPECT_THAT(Genannt("Laeufer, deren Variante"), IsEmpty());
    ImportBahnen(Datei(V2, {{"Mix", "45 100, 44 100"}})); // exchanges the two controls
    EXPECT_EQ(Karten(), "");
    EXPECT_THAT(Genannt("Laeufer, deren Variante"), ElementsAre("Mix #1 1: 1/1", "Mix #2 0: 1/2"));
}

// A late entry may get the spare map.
TEST_F(CorrectedCourses, ChangedSpareMapsAreNamed) {
    AddStaffel(AddKat("M", {0}), {"#1"});
    AddLaeufer(1, 101, "#2", "Abt");
    AddLaeufer(1, 102, "#3", "N.N.");
    ImportBahnen(Datei(V3, {{"Mix", "AB 31, BA 32, CC 33"}}));
    ImportBahnen(Datei(V3, {{"Mix", "AB 31, BA 32, CC 43"}}));
    EXPECT_EQ(Karten(), "Mix #3 CC: 1/*1");
}

// Runners keep the old forks until the new ones are distributed.
TEST_F(CorrectedCourses, ReplacedForksWithoutNamesCanBeDistributedAgain) {
    AddKat("M", {0});
    for (const char* kombi : {"#1", "#2"}) AddStaffel(1, {kombi});
    ImportBahnen(Datei(V2, {{"Mix", "31 32, 33 34"}}));
    ImportBahnen(Datei(V2, {{"Mix", "41 42, 43 44"}}));
    EXPECT_EQ(Posten(), "31 32, 33 34");
    ImportVerteilung(Verteilung(V2, {"0", "1"}));
    EXPECT_EQ(Posten(), "41 42, 43 44");
}

TEST_F(CorrectedCourses, ReplacingACourseWithoutForksAddsNone) {
    AddStaffel(AddKat("M", {0}), {"#1"});
    for (const TFormat format : {V2, V3}) {
        for (const char* table : {"Bahnen", "BahnTeil"}) WK.Table(table).EmptyTable();
        ImportBahnen(Datei(format, {{"Mix", "31 32"}}));
        ImportBahnen(Datei(format, {{"Mix", "33 34 35"}}));
        EXPECT_EQ(Teile(WK.Value("Kat", 1, "BahnNr1").toInt()), "1A 33 34 35");
        EXPECT_EQ(Karten().section(": ", 1), "1/1");
    }
}

TEST_F(CorrectedCourses, TypedVariantsAreRecognisedByTheirControls) {
    AddKat("M", {AddBahn("M", 0, 2)});
    for (const char* kombi : {"#1", "#2"}) AddStaffel(1, {kombi});
    SetTeil(1, "1A", {31});
    SetTeil(1, "2A", {32});
    for (const TFormat format : {V2, V3}) {
        ImportBahnen(Datei(format, {{"M", "BA 32, AB 31"}}));
        EXPECT_EQ(Teile(1), "1A 31, 2A 32");
        for (const int tbNr : {1, 2}) WK.Set("BahnTeil", tbNr, {{"ImportVar", ""}});
    }
}

// Until a runner has one of the variants, each import numbers the variants by their places in the
// file.
TEST_F(CorrectedCourses, VariantsKeepTheirNumbersOnceARunnerHasOne) {
    const int staffel = AddStaffel(AddKat("M", {0}), {""});
    ImportBahnen(Datei(V2, {{"Mix", "AB 31, BA 32, CC 33"}}));
    ImportBahnen(Datei(V2, {{"Mix", "CC 33, AB 31"}}));
    EXPECT_EQ(Teile(9001), "1A 33, 2A 31");
    WK.Set("TeilnSt", staffel, {{"Var", "A"}, {"TbNr", 2}});
    ImportBahnen(Datei(V2, {{"Mix", "AB 31, BA 32, CC 33"}}));
    EXPECT_EQ(Teile(9001), "1A 33, 2A 31, 3A 32");
}

// Names are stored with ten characters.
TEST_F(CorrectedCourses, ForksWithLongNamesAreRecognised) {
    const QList<QByteArrayList> namen{
        {"Variante 1", "Variante 2", "Variante 10", "Variante 11", "Variante 12"},
        {"Gabelung A lange Bahn", "Gabelung B lange Bahn"},
        {"Schlaufe-Nordwest-lang", "Schlaufe-Nordost-lang", "Schlaufe-Nordwest-kurz"},
        {"Gabelung A B", "Gabelung AB"},
    };
    AddKat("M", {0});
    for (int team = 0; team < 5; ++team) AddStaffel(1, {""});
    for (const TFormat format : {V2, V3}) {
        for (const QByteArrayList& names : namen) {
            SCOPED_TRACE(names[0].toStdString());
            QByteArrayList first, second;
            QStringList posten, corrected;
            for (int code = 31; const QByteArray& name : names) {
                const QByteArray text = QByteArray(name).replace(' ', '_') + ' ';
                first += text + QByteArray::number(code);
                second.prepend(text + QByteArray::number(code + 10));
                corrected += QString::number(code + 10);
                posten += QString::number(code++);
            }
            for (const char* table : {"Bahnen", "BahnTeil"}) WK.Table(table).EmptyTable();
            for (int runner = 1; runner <= 5; ++runner) {
                WK.Set("TeilnSt", runner, {{"Var", QVariant()}, {"TbNr", QVariant()}});
            }
            ImportBahnen(Datei(format, {{"Mix", first.join(", ")}}));
            ImportVerteilung(Verteilung(format, names));
            EXPECT_THAT(Reasons(), IsEmpty());
            EXPECT_THAT(Posten(), Says(posten.join(", ")));
            ImportBahnen(Datei(format, {{"Mix", second.join(", ")}}));
            EXPECT_THAT(Posten(), Says(corrected.join(", ")));
            EXPECT_EQ(Karten().count("/1"), names.size());
        }
    }
}

// Former versions stored only the beginning of a name.
TEST_F(CorrectedCourses, ForksOfFormerVersionsAreRecognised) {
    AddKat("M", {0});
    for (int team = 0; team < 3; ++team) AddStaffel(1, {""});
    for (const TFormat format : {V2, V3}) {
        for (const char* table : {"Bahnen", "BahnTeil"}) WK.Table(table).EmptyTable();
        ImportBahnen(Datei(format, {{"Mix", "Gabelung_A_lang 31 30, Schleife_links 32"}}));
        WK.Set("BahnTeil", 1, {{"ImportVar", "Gabelung A"}});
        WK.Set("BahnTeil", 2, {{"ImportVar", "Schleife l"}});
        ImportVerteilung(Verteilung(format, {"Gabelung A lang", "Schleife links"}));
        EXPECT_EQ(Posten(), "31 30, 32, ");
        ImportBahnen(Datei(format, {{"Mix", "Schleife_links 32, Gabelung_A_lang 41 30"}}));
        EXPECT_EQ(Posten(), "41 30, 32, ");
        EXPECT_EQ(Karten().section(": ", 1), "1/1");
    }
}

// Former versions cut "Variante 10" and "Variante 11" to "Variante 1".
TEST_F(CorrectedCourses, FormerForksWithTheSameNameAreRecognisedByTheirControls) {
    AddKat("M", {0});
    for (const char* kombi : {"#1", "#2", "#3"}) AddStaffel(1, {kombi});
    const QByteArrayList namen{"Variante 1", "Variante 10", "Variante 11"};
    const QByteArray varianten = "Variante_1 31, Variante_10 32, Variante_11 33";
    ImportBahnen(Datei(V3, {{"Mix", varianten}}));
    for (const int tbNr : {1, 2, 3}) WK.Set("BahnTeil", tbNr, {{"ImportVar", "Variante 1"}});
    ImportVerteilung(Verteilung(V3, namen));
    EXPECT_THAT(Protokoll(), Contains("Kombinationen|0|0|3"));
    ImportBahnen(Datei(V3, {{"Mix", varianten}}));
    ImportVerteilung(Verteilung(V3, namen));
    EXPECT_THAT(Reasons(), IsEmpty());
    EXPECT_EQ(Posten(), "31, 32, 33");

    for (const int tbNr : {1, 2, 3}) WK.Set("BahnTeil", tbNr, {{"ImportVar", "Variante 1"}});
    ImportBahnen(Datei(V3, {{"Mix", "Variante_11 33, Variante_1 31, Variante_12 34"}}));
    EXPECT_EQ(Posten(), "31, 32, 33");
    EXPECT_THAT(Genannt("Kombinationen, die"), ElementsAre("Mix #2: 2/1"));

    for (const char* table : {"Bahnen", "BahnTeil"}) WK.Table(table).EmptyTable();
    ImportBahnen(Datei(V2, {{"Mix", varianten}}));
    for (const int tbNr : {1, 2, 3}) {
        WK.Set("BahnTeil", tbNr, {{"ImportVar", "Variante 1"}});
        WK.Set("TeilnSt", tbNr, {{"TbNr", tbNr}});
    }
    ImportBahnen(Datei(V2, {{"Mix", "Variante_11 33, Variante_1 31, Variante_10 32"}}));
    EXPECT_EQ(Posten(), "31, 32, 33");
    EXPECT_EQ(Karten(), "");
}

TEST_F(CorrectedCourses, AMissingForkIsNotMistakenForAnother) {
    AddKat("M", {0});
    for (int team = 0; team < 2; ++team) AddStaffel(1, {""});
    ImportBahnen(Datei(V3, {{"Mix", "Variante_1 31, Variante_2 32"}}));
    ImportVerteilung(Verteilung(V3, {"Variante 1", "Variante 10"}));
    EXPECT_THAT(Reasons(), ElementsAre("Einfach-Modus: Kombination unbekannt"));
    EXPECT_EQ(Kombis(), "#1 -");
    ImportBahnen(Datei(V3, {{"Mix", "Variante_10 33, Variante_2 32, Variante_1 31"}}));
    EXPECT_EQ(Teile(9001), "1A 31, 2A 32, 3A 33");
}

TEST_F(CorrectedCourses, RunnersOfAForkMissingInTheFileAreNamed) {
    AddStaffel(AddKat("M", {0, 0, 0}), {});
    for (const TFormat format : {V2, V3}) {
        WK.Table("TeilnSt").EmptyTable();
        for (int leg = 1; leg <= 3; ++leg) AddLaeufer(1, leg, QString("#%1").arg(leg));
        options.DeleteBahnVerteilung = false;
        for (const char* table : {"Bahnen", "BahnTeil"}) WK.Table(table).EmptyTable();
        ImportBahnen(Datei(format, {{"Mix", "AB 31, BA 32, CC 33"}}));
        ImportBahnen(Datei(format, {{"Mix", "CC 33, AB 31"}}));
        EXPECT_THAT(Genannt("Kombinationen, die"), ElementsAre("Mix #2 BA: 1/2"));
        options.DeleteBahnVerteilung = true;
        ImportBahnen(Datei(format, {{"Mix", "CC 33, AB 31"}}), iaNeu);
        EXPECT_EQ(Karten(), "Mix #2 BA: 1/2");
        EXPECT_EQ(Teile(WK.Value("Kat", 1, "BahnNr1").toInt()), "1A 33, 2A 31");
    }
}

// One file lacks variant 2, and the next has another one with this number.
TEST_F(CorrectedCourses, RunnersWhoseVariantNumberIsReusedAreNamed) {
    AddStaffel(AddKat("M", {1, 1}), {"#1", "#2"});
    for (const char* teile : {"2;1\n\n1;1;A;;1;;31\n1;2;A;;1;;32", "1;1\n\n1;1;A;;1;;31",
                              "2;1\n\n1;1;A;;1;;31\n1;2;A;;1;;33"}) {
        ImportBahnen(BahnCSV(";1;Mix;;;X;" + QByteArray(teile) + "\n//***\n"));
    }
    EXPECT_EQ(Karten(), "Mix #2: 1/2");
}

// The import names the runners whose maps have changed, and then deletes all combinations. It must
// also name them if the corrected file contains no classes.
TEST_F(CorrectedCourses, MapsAreComparedBeforeCombinationsAreDeleted) {
    const auto csv = [this](const QByteArray& kats, const QByteArray& code) {
        return BahnCSV(";1;Mix;;;X;2;1\n" + kats + "\n1;1;A;AB;1;;31\n1;2;A;BA;1;;" + code +
                       "\n//***\n");
    };
    const auto xml = [this](TFormat format, const QByteArrayList& kats, const QByteArray& code) {
        return Datei(format, {{"Mix", "BA " + code + ", AB 31", kats}});
    };
    const std::function<QString(bool isFirst, const QByteArray& code)> files[]{
        [&](bool, const QByteArray& code) { return csv("M|", code); },
        [&](bool isFirst, const QByteArray& code) { return csv(isFirst ? "M|" : "", code); },
        [&](bool, const QByteArray& code) { return xml(V2, {"M"}, code); },
        [&](bool, const QByteArray& code) { return xml(V3, {"M"}, code); },
        [&](bool isFirst, const QByteArray& code) {
            return xml(V3, isFirst ? QByteArrayList{"M"} : QByteArrayList(), code);
        },
    };
    AddKat("M", {0, 0});
    AddStaffel(1, {"", ""});
    for (const auto& file : files) {
        options.DeleteBahnVerteilung = false;
        for (const char* table : {"Bahnen", "BahnTeil"}) WK.Table(table).EmptyTable();
        ImportBahnen(file(true, "45"));
        for (int leg = 1; leg <= 2; ++leg) WK.Set("TeilnSt", leg, {{"Var", "A"}, {"TbNr", leg}});
        const QString before = Posten();
        options.DeleteBahnVerteilung = true;
        ImportBahnen(file(false, "49"), iaNeu);
        EXPECT_EQ(Karten().section(": ", 1), before == "31, 45" ? "1/2" : "1/1");
        EXPECT_EQ(Kombis(), "- -");
    }
}

// Replacing a control (45 by 49) is the most frequent correction.
TEST_F(CorrectedCourses, RunnersWithAReplacedControlOnTheirMapAreNamed) {
    const auto file = [this](const QByteArray& code) {
        return BahnCSV(";1;Lang;;;0;2;2\n\n1;1;A;;1;;31;" + code + "\n1;1;B;;1;;32\n" +
                       "1;2;A;;1;;100\n1;2;B;;1;;100\n//***\n" + ";2;Kurz;;;0;1;1\n\n2;1;A;;1;;" +
                       code + ";100\n//***\n");
    };
    ImportBahnen(file("45"));
    AddStaffel(AddKat("H21", {1, 1}, {{"Xtra2", true}}), {"AB", "BA"});
    AddLaeufer(AddStaffel(1, {"BB", "AA"}), 201, "AA", "N.N."); // a spare map
    AddStaffel(AddKat("D21", {2, 1}), {"", "AA"});              // "Kurz" has no forks
    AddStaffel(2, {"", "BB"}, {{"StartNr", 0}});
    ImportBahnen(file("45"));
    EXPECT_EQ(Karten(), "");
    ImportBahnen(file("49"));
    EXPECT_EQ(Karten(), "Kurz: 3/1, Lang AA: 2/2, 3/2, Lang AB: 1/1");
    EXPECT_THAT(
        Protokoll(),
        Contains(Says("Laeufer, die jetzt andere Posten haben als zuvor: Karten vergleichen|4")));
}

// The file assigns two courses to the class, but doesn't say for which legs.
TEST_F(CorrectedCourses, CoursesAssignedToLegsByUsersAreKept) {
    for (const TFormat format : {V2, V3}) {
        for (const char* table : {"Bahnen", "BahnTeil", "Kat"}) WK.Table(table).EmptyTable();
        AddKat("M", {0, 0, 0});
        const QString file = Datei(format, {{"Lang", "A 31"}, {"Kurz", "A 32"}});
        ImportBahnen(file);
        const int lang = WK.Find("Bahnen", "Bez", "Lang"), kurz = WK.Find("Bahnen", "Bez", "Kurz");
        const auto legs = [](int a, int b, int c) {
            return QString("M %1 %2 %3").arg(a).arg(b).arg(c);
        };
        EXPECT_EQ(KatBahnen(), "M");
        EXPECT_EQ(Genannt("Fehlende Bahnzuordnungen").join(' '), "M/1 M/2 M/3");
        WK.Set("Kat", 1, {{"BahnNr1", lang}, {"BahnNr2", kurz}, {"BahnNr3", kurz}});
        ImportBahnen(file);
        EXPECT_EQ(KatBahnen(), legs(lang, kurz, kurz));
        EXPECT_EQ(Strecken(), "");
        ImportBahnen(file, iaNeu);
        EXPECT_EQ(Strecken(), "M, Strecke 1: Lang -> Keine Bahn, M, Strecke 2: Kurz -> Keine Bahn, "
                              "M, Strecke 3: Kurz -> Keine Bahn");
    }
}

// The second file assigns the course "Kurz" only to leg 1. So legs 2 and 3 get the course "Lang".
TEST_F(CorrectedCourses, ALegLosesACourseThatTheFileAssignsToAnotherLeg) {
    AddKat("M", {0, 0, 0});
    ImportBahnen(Datei(V3, {{"Kurz", "A 32"}}));
    QByteArray file = Content(Datei(V3, {{"Kurz", "A 32"}, {"Lang", "A 31"}}));
    const QByteArray name = "<ClassName>M</ClassName>";
    ImportBahnen(
        XML(file.insert(file.indexOf(name) + name.size(), "<AllowedOnLeg>1</AllowedOnLeg>")));
    EXPECT_EQ(Strecken(), "M, Strecke 2: Kurz -> Lang, M, Strecke 3: Kurz -> Lang");
}

TEST_F(CorrectedCourses, LegsWhoseCourseTheFileReplacesAreNamed) {
    AddKat("M", {0, 0});
    AddKat("W", {0, 0});
    const QString file = Datei(V2, {{"Lang", "A 31, B 32", {"M"}}, {"Kurz", "B 33, A 34", {"W"}}});
    ImportBahnen(file);
    const QString before = KatBahnen();
    AddStaffel(1, {"#1", "#2"});
    for (const int leg : {1, 2}) {
        const QVariant lang = WK.Value("Kat", 1, Kat::BahnNr(leg));
        WK.Set("Kat", 1, {{Kat::BahnNr(leg), WK.Value("Kat", 2, Kat::BahnNr(leg))}});
        WK.Set("Kat", 2, {{Kat::BahnNr(leg), lang}});
    }
    ImportBahnen(file);
    EXPECT_EQ(KatBahnen(), before);
    EXPECT_EQ(Strecken(), "M, Strecke 1: Kurz -> Lang, M, Strecke 2: Kurz -> Lang, "
                          "W, Strecke 1: Lang -> Kurz, W, Strecke 2: Lang -> Kurz");
    EXPECT_EQ(Kombis(), "#1 #2");
    EXPECT_EQ(Karten(), "Lang #1 A: 1/1, Lang #2 B: 1/2");
}

TEST_F(CorrectedCourses, RunnersWhoseCombinationAnImportChangesAreNamed) {
    const int kat =
        AddKat("H21", {AddBahn("Lang", 2, 2), AddBahn("Kurz", 0, 4)}, {{"Xtra2", true}});
    for (const char* kombi : {"AB", "BA"}) {
        const int team = AddStaffel(kat, {kombi, "#1"});
        AddLaeufer(team, 201, "#1");
        AddLaeufer(team, 202, "#2");
    }
    AddStaffel(kat, {"", ""});
    const auto import = [&](const QByteArray& lines, bool isKurz) {
        ImportVerteilung(CSV((isKurz ? "QV0022;\n" : "QV0020;\n") + lines),
                         {.IsKurzFormat = isKurz});
        return Genannt("Laeufer, die eine andere Kombination").join(", ");
    };
    const QByteArray file = ";1;AB;#1\n;2;BA;#1\n";
    EXPECT_EQ(import(file + ";3;AB;#1", true), ""); // team 3 had no combination yet
    EXPECT_THAT(Protokoll(), Contains("Kombinationen|0|2|0"));
    EXPECT_EQ(import(";1;BA;#1\n;2;AB;#1\n", true), "Lang AB: 2/1, Lang BA: 1/1");
    EXPECT_THAT(Protokoll(), Contains("Kombinationen|0|2|0"));
    // The extra runner 1/*2 had the same map as runner 1/2, so the import changes both.
    EXPECT_EQ(import(";1;AB;#3", true), "Kurz #3: 1/2, 1/*2, Lang AB: 1/1");
    EXPECT_EQ(import(";2;;;;;;X;2;3;;;;;;;#1\n;2;;;;;;X;2;1;;;;;;;#2", false),
              "Kurz #1: 2/*2, Kurz #2: 2/2, 2/*2");
}

TEST_F(CorrectedCourses, RunnersWhoseControlsATextFileChangesAreNamed) {
    const int kat = AddKat("H21", {0, 0});
    for (int team = 0; team < 2; ++team) AddStaffel(kat, {"", ""});
    const auto line = [](const QByteArray& runner, const QByteArray& code) {
        return ";;" + runner + ";4.1;100;S1;0.300;" + code + ";0.150;F1\n";
    };
    const auto file = [&](const QByteArrayList& codes) {
        return CSV(line("1.1", codes[0]) + line("1.2", codes[1]) + line("2.1", codes[2]) +
                   line("2.2", codes[3]));
    };
    ImportBahnen(file({"31", "32", "32", "31"}));
    ImportBahnen(file({"41", "32", "32", "41"}));
    EXPECT_EQ(Kombis(), "#3 #2 #2 #3");
    EXPECT_EQ(Karten(), "H21 OCAD Bahn #3: 1/1, 2/2");
    EXPECT_THAT(Genannt("Kombinationen, die"), IsEmpty());
    ImportBahnen(file({"41", "32", "41", "32"}));
    EXPECT_EQ(Karten(), "H21 OCAD Bahn #2: 2/2, H21 OCAD Bahn #3: 2/1");
}

} // namespace
