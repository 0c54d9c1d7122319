// Checks cards against courses that were imported.
#include "chips/card/ChipSatz.h"
#include "courses/import/CourseImports.h"

namespace {

class ImportedCourses : public CourseImports {
protected:
    bool IsRight(int bahnNr, const QString& kombi, const QList<int>& punches) const {
        TChipSatz chip(WK.Daten());
        TKarteiTable teile = WK.Table("BahnTeil"), posReserv = WK.Table("PosReserv");
        teile.Open();
        posReserv.Open();
        chip.AddReservePosten(posReserv);
        chip.BerechneQVSollPosten(bahnNr, kombi, -1, teile);
        EXPECT_FALSE(chip.Sollposten.isEmpty());
        for (const int codeNr : punches) {
            chip.Stempel.Add(0, codeNr, (chip.Stempel.Count() + 1) * Zeit::Minute);
        }
        return chip.CheckCode();
    }
};

TEST_F(ImportedCourses, EachVariantEndsWithTheCommonControls) {
    const auto section = [](int nr, const QList<QByteArray>& controls) {
        QByteArray text =
            "<CourseSection><CourseSectionId>" + QByteArray::number(nr) + "</CourseSectionId>";
        for (int i = 0; i < controls.size(); ++i) {
            text += "<CourseBranch><CourseBranchId>" + QByteArray(1, char('A' + i)) +
                    "</CourseBranchId><CourseControl><ControlCode>" + controls[i] +
                    "</ControlCode></CourseControl></CourseBranch>";
        }
        return text + "</CourseSection>";
    };
    ImportBahnen(XML("<CourseData><Course><CourseName>Lang</CourseName><CourseId>0</CourseId>"
                     "<CourseSectionList>" +
                     section(1, {"31", "32", "33"}) + section(2, {"100"}) +
                     "</CourseSectionList></Course></CourseData>"));
    EXPECT_TRUE(IsRight(1, "CB", {33, 100}));
    EXPECT_FALSE(IsRight(1, "CB", {33}));
    EXPECT_FALSE(IsRight(1, "AA", {31}));
}

TEST_F(ImportedCourses, AControlWithANameAcceptsPunchesOfItsUnits) {
    ImportBahnen(RaceXML("<Control><Id>A</Id><PunchingUnitId>31</PunchingUnitId>"
                         "<PunchingUnitId>131</PunchingUnitId></Control><Course><Name>Lang</Name>"
                         "<CourseControl><Control>A</Control></CourseControl>"
                         "<CourseControl><Control>32</Control></CourseControl></Course>"));
    EXPECT_TRUE(IsRight(9001, "A", {31, 32}));
    EXPECT_TRUE(IsRight(9001, "A", {131, 32}));
    EXPECT_FALSE(IsRight(9001, "A", {32}));
}

TEST_F(ImportedCourses, ReimportedControlsKeepTheirSpareControls) {
    AddPosten({31, 32});
    WK.Add("PosReserv", {{"CodeNr", 31}, {"ReserveCodeNr", 131}});
    WK.Add("PosReserv", {{"CodeNr", 32}, {"ReserveCodeNr", 132}});
    options.ImportPostenNeu = true;
    ImportBahnen(BahnCSV(";1;Lang;;;0;1;1\n\n1;1;A;;;;31\n//***\n"), iaNeu);
    EXPECT_TRUE(IsRight(1, "A", {131}));
    EXPECT_FALSE(IsRight(1, "A", {132}));
    EXPECT_EQ(Stored("PosReserv", "CodeNr;ReserveCodeNr"), "31 131");
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Ersatzposten: " + MLText("Geloescht") + "|1||",
                                           QString("     32 -> 132")}));
}

} // namespace
