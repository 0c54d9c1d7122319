#include "entries/import/XMLImportIOFEntryRelay.h"
#include "support/imports/Reader.h"

using testing::ElementsAre;

namespace {

class EntryReader : public ReaderTest {
protected:
    QStringList Read(const QByteArray& document, bool isLegs = false) {
        TXMLImportIOFEntryRelay reader(folder.path(), TChipSystem::SportIdent);
        reader.IsLegs = isLegs;
        return Fields(Scan(reader, document));
    }
    static QByteArray Team(const QByteArray& content, const QByteArray& creator = "x") {
        return "<EntryList iofVersion='3.0' creator='" + creator + "'><TeamEntry>" + content +
               "</TeamEntry></EntryList>";
    }
};

} // namespace

TEST_F(EntryReader, RejectsOtherDocuments) {
    for (const char* document : {"<ResultList iofVersion='3.0'></ResultList>", "<ClubList/>",
                                 "<EntryList iofVersion='4.0'></EntryList>"}) {
        EXPECT_THAT(Read(document), ElementsAre("refused")) << document;
    }
}

TEST_F(EntryReader, SkipsUnknownElementsWithTheirContents) {
    EXPECT_THAT(Read(Team("<Extensions><Extensions></Extensions><Id>9</Id></Extensions>"
                          "<Race/><Name>A</Name>")),
                ElementsAre("", "4=A 23=0", "1=//***"));
    EXPECT_THAT(ignored, ElementsAre("Extensions", "Race"));
}

// Several clubs may have the same abbreviation.
TEST_F(EntryReader, AnAbbreviationAloneIsNotAClubsName) {
    const struct {
        const char *Short, *Name, *Team, *Club, *StBez;
    } cases[]{
        {"TV", "TV Kirchberg", "TV Kirchberg 1", "TV Kirchberg", "1"},
        {"TV", "TV Kirchberg", "TV 1", "TV Kirchberg", "1"},
        {"TuS", "TuS Kirchberg", "TuS 1", "TuS Kirchberg", "1"},
        {"TV", "", "TV 1", "TV", "1"},
        {"OK West", "Orienteringsklubben West", "OK West 1", "OK West", "1"},
        {"Altdorf", "OLG Altdorf", "Altdorf 1", "Altdorf", "1"},
        {"Altdorf", "OLG Altdorf", "OLG Altdorf 1", "Altdorf", "1"},
        {"OLGO", "Orientierungslaufgruppe Oberes Reusstal", "OLGO 1", "OLGO", "1"},
    };
    for (const auto& c : cases) {
        const QString team = QString("<Name>%1</Name><Organisation><Name>%2</Name><ShortName>%3"
                                     "</ShortName></Organisation>")
                                 .arg(c.Team, c.Name, c.Short);
        EXPECT_THAT(Read(Team(team.toUtf8())),
                    ElementsAre(QString("4=%1").arg(c.Club),
                                QString("4=%1 16=%2 23=0").arg(c.StBez, c.Club), "1=//***"));
    }
}

TEST_F(EntryReader, AddsUpSeveralFees) {
    EXPECT_EQ(
        Read(Team("<AssignedFee><Fee><Amount>30</Amount></Fee></AssignedFee><AssignedFee><Fee>"
                  "<Amount>12.5</Amount></Fee><PaidAmount>10</PaidAmount></AssignedFee>"))[1],
        "23=0 30=42.50 31=10");
}

TEST_F(EntryReader, ReadsExtensionsOfServices) {
    const QByteArray content =
        "<Organisation><Name>SK</Name><Country code='Other'/>"
        "<Address><CareOf>Jan Novak</CareOf></Address>"
        "<Role><Person><Name><Family>Novak</Family><Given>Jan</Given></Name></Person></Role>"
        "<Extensions><Abbreviation>ABC</Abbreviation></Extensions></Organisation>"
        "<Extensions><Note>12345678901234567890abc</Note><BibNumber>7</BibNumber></Extensions>";
    EXPECT_THAT(Read(Team(content, "oris")),
                ElementsAre("4=SK 7=ABC 8=Novak 9=Jan",
                            "16=SK 19=ABC 23=0 27=12345678901234567890 28=abc", "1=//***"));
    EXPECT_THAT(Read(Team(content, "olEvents")),
                ElementsAre("4=SK 8=Jan Novak 18=Novak 19=Jan", "2=7 16=SK 23=0", "1=//***"));
}

TEST_F(EntryReader, WritesALineForEachRunnerOnRequest) {
    EXPECT_THAT(
        Read(Team("<Id>4</Id><TeamEntryPerson><Person sex='K'><Name><Family>Ek</Family></Name>"
                  "<Address><City>Lund</City></Address></Person><Leg>1</Leg></TeamEntryPerson>"
                  "<TeamEntryPerson><Person><Name><Family>Al</Family></Name></Person>"
                  "<Leg>3</Leg><LegOrder>2</LegOrder></TeamEntryPerson>"),
             true),
        ElementsAre("3=4 4=0 5=1 7=Ek 10=F 19=Ek 24=Lund 33=1", "3=4 4=X 5=3 6=3 7=Al 33=1"));
}
