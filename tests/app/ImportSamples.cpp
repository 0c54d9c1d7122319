#include "ImportSamples.h"

#include <map>
#include <vector>

// Creates a file with one record and a head line for its columns.
static QByteArray CSV(const char* label, const std::map<int, QByteArray>& fields) {
    QByteArray head = label, line;
    int column = 1;
    for (const auto& [field, text] : fields) {
        for (; column < field; ++column) {
            head += ';';
            line += ';';
        }
        head += "Spalte";
        line += text;
    }
    return head + ";\r\n" + line + ";\r\n";
}

static QByteArray List(const char* root, const QByteArray& content) {
    return QByteArray("<") + root + " iofVersion=\"3.0\" creator=\"Test\">" + content + "</" +
           root + ">";
}

static const QByteArray Altdorf = "<Organisation><Id>1</Id><Name>OLG Altdorf</Name></Organisation>";
static const QByteArray H21 = "<Class><Id>1</Id><Name>H21</Name></Class>";

std::span<const TImportSample> ImportSamples() {
    static const std::vector<TImportSample> samples{
        {"QV0001_V12", "team",
         CSV("QV0001_V12", {{2, "101"},
                            {14, "1"},
                            {15, "OLG"},
                            {16, "Altdorf"},
                            {20, "1"},
                            {21, "H21"},
                            {27, "Zelt"}}),
         "Text1: Text1 -> Zelt"},
        {"QV0003_V12", "class", CSV("QV0003_V12", {{2, "1"}, {3, "H21"}, {4, "Elite"}}),
         "KatLang: H21 -> Elite"},
        {"QV0004", "club", CSV("QV0004", {{2, "1"}, {3, "OLG"}, {4, "Altdorf"}, {14, "Gasse 2"}}),
         "Strasse: Strasse -> Gasse 2"},
        {"QV0018_V12", "runner",
         CSV("QV0018_V12", {{2, "101"}, {5, "1"}, {7, "Altdorf1"}, {9, "1985"}}),
         "Jgg: 1980 -> 1985"},
        {"KJ0031_V12", "card", CSV("KJ0031_V12", {{2, "IOF1"}, {6, "8000001"}}),
         "ChipNr: 500101 -> 8000001"},
        {"", "Finnish team", "=\r\nH21,101,OLG Altdorf,Eins,,,\r\nToni Altdorf1\r\n=\r\n",
         "StBez: Altdorf -> Eins", "=\r\nH21,101,OLG Altdorf,,,,\r\nFritz Fremd\r\n=\r\n"},
        {nullptr, "entry list",
         List("EntryList",
              "<TeamEntry><Id>901</Id>" + Altdorf +
                  "<TeamEntryPerson><Person><Name><Family>Altdorf1</Family>"
                  "<Given>Toni</Given></Name><BirthDate>1985-05-02</BirthDate></Person>"
                  "<Leg>1</Leg></TeamEntryPerson>" +
                  H21 + "</TeamEntry>"),
         "Jgg: 1980 -> 1985",
         List("EntryList", "<TeamEntry><Id>901</Id><Name>2</Name>" + Altdorf +
                               "<TeamEntryPerson><Person><Name><Family>Fremd</Family>"
                               "<Given>Fritz</Given></Name></Person><Leg>1</Leg>"
                               "</TeamEntryPerson>" +
                               H21 + "</TeamEntry>")},
        {nullptr, "class list",
         List("ClassList", "<Class><Id>1</Id><Name>Elite</Name><ShortName>H21</ShortName></Class>"),
         "KatLang: H21 -> Elite"},
        {nullptr, "club list",
         List("OrganisationList",
              "<Organisation><Id>1</Id><Name>OLG Altdorf</Name><ParentOrganisationId>Region"
              "</ParentOrganisationId><Address><Street>Gasse 2</Street></Address>"
              "</Organisation>"),
         "Strasse: Strasse -> Gasse 2"},
        {"QV0015", "course", "QV0015;\r\n\r\n\r\n;1;Lang;5;7;X;2;1;\r\n\r\n//***\r\n",
         "StartCodeNr: 7 -> 5"},
        {"QV0020", "combination", CSV("QV0020", {{2, "101"}, {9, "1"}, {10, "1"}, {17, "#2"}}),
         "TbNr: 1 -> 2"},
        {"AM0009a", "archive's runner",
         CSV("AM0009a", {{4, "DBIdNr"}, {5, "Altdorf"}, {7, "1985"}}), "Jgg: 7 -> 1985"},
        {"AM0010", "archive's club",
         CSV("AM0010", {{2, "1"}, {3, "OLG"}, {4, "Altdorf"}, {14, "Gasse 2"}}),
         "Strasse: Strasse -> Gasse 2"},
        {"AM0011_V12", "archive's class", CSV("AM0011_V12", {{2, "1"}, {3, "H21"}, {4, "Elite"}}),
         "KatLang: H21 -> Elite"},
        {nullptr, "competitor list",
         List("CompetitorList",
              "<Competitor><Person><Id>DBIdNr</Id><Name><Family>Altdorf</Family>"
              "<Given>Kim</Given></Name><BirthDate>1985-05-02</BirthDate></Person></Competitor>"),
         "Jgg: 7 -> 1985"},
        {nullptr, "course data",
         List("CourseData", "<RaceCourseData><Course><Name>Lang 1</Name><CourseFamily>Lang"
                            "</CourseFamily><Climb>90</Climb></Course></RaceCourseData>"),
         "BahnHm: 7 -> 90"},
        {nullptr, "course assignment",
         List("CourseData",
              "<RaceCourseData><TeamCourseAssignment><BibNumber>101</BibNumber>"
              "<TeamMemberCourseAssignment><Leg>1</Leg><CourseName>Lang 2</CourseName>"
              "<CourseFamily>Lang</CourseFamily></TeamMemberCourseAssignment>"
              "</TeamCourseAssignment></RaceCourseData>"),
         "TbNr: 1 -> 2"},
    };
    return samples;
}
