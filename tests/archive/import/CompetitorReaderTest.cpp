#include "archive/import/XMLIOFCompetitor.h"
#include "support/imports/Reader.h"

using testing::ElementsAre;

namespace {

class CompetitorReader : public ReaderTest {
protected:
    QStringList Read(const QByteArray& document) {
        TXMLImportIOFCompetitor reader(folder.path());
        return Scan(reader, document);
    }
    // Reads all cases from one list: no value may leak into the next.
    void Check(const QByteArray& attributes,
               const std::vector<std::pair<QByteArray, QString>>& cases) {
        QByteArray document = "<CompetitorList" + attributes + '>';
        QStringList expected;
        for (const auto& [content, fields] : cases) {
            document += "<Competitor>" + content + "</Competitor>";
            expected += fields;
        }
        const QStringList lines = Read(document + "</CompetitorList>");
        EXPECT_EQ(Fields(lines), expected);
        EXPECT_EQ(lines.last().count(';'), 37);
    }
};

} // namespace

TEST_F(CompetitorReader, ReadsIOF3) {
    Check(" iofVersion='3.0'",
          {{"<Person sex='K'><Id type='IOF'>9</Id><Id>A1</Id><Name><Family>O;\"N\"</Family>"
            "<Given>A</Given><Given>B</Given></Name><BirthDate>1987-05-02</BirthDate></Person>",
            "4=A1 5=O;\"N\" 6=A B 7=1987 8=F 37=9"},
           {"<Person><Name><Family>Ek</Family></Name><Address><CareOf>X</CareOf></Address>"
            "<Contact type='FaxNumber'>12</Contact></Person>",
            "5=Ek 26=Ek 34=12"},
           {"<Person><Name><Family>Al</Family></Name></Person><Organisation><Id>3</Id>"
            "<MediaName>OK;</MediaName><Country code='SWE'/><Address><City>Lund</City></Address>"
            "</Organisation>",
            "5=Al 9=3 11=OK; 12=SWE"},
           {"<Organisation><Id>3</Id><Name>A</Name><Country code='SWE'/></Organisation>"
            "<Organisation><Id>4</Id><ShortName>B</ShortName></Organisation>",
            "9=3 11=A 12=SWE"},
           {"<ControlCard>1</ControlCard><ControlCard punchingSystem='daze'>2</ControlCard>"
            "<ControlCard punchingSystem='other'>3</ControlCard>",
            "2=1 3=2"},
           {"<ControlCard punchingSystem='SPORTident'>3</ControlCard>", "2=3"},
           {"<Class><Id>5</Id><Name>H21</Name></Class><Class><Id>6</Id><Name>H35</Name></Class>",
            "15=5 16=H21 17=H21"},
           {"<Class><Name>Offen</Name></Class>", "16=Offen 17=Offen"},
           {"<Score type='RankingPosition'>7</Score><Score>8.5</Score>", "18=7 19=8.5"}});
    EXPECT_THAT(ignored, ElementsAre("Address"));
}

TEST_F(CompetitorReader, ReadsIOF2) {
    Check(
        "",
        {{"<Person sex='F'><PersonName><Family>O;\"N\"</Family></PersonName><PersonId>4</PersonId>"
          "<BirthDate><Date>87</Date></BirthDate><Address street='S' city='C' zipCode='Z'/>"
          "<Tele phoneNumber='1' mobilePhoneNumber='2' faxNumber='3' mailAddress='M'/></Person>",
          "4=4 5=O;\"N\" 7=87 8=F 26=O;\"N\" 28=S 30=Z 31=C 32=1 33=2 34=3 35=M"},
         {"<Person><BirthDate>1990-01</BirthDate></Person><ClubId>2</ClubId>", "7=1990 9=2"},
         {"<Club><ClubId>3</ClubId><Name>Lang</Name><ShortName>L</ShortName><Country>"
          "<CountryId value='SUI'/><Name>Schweiz</Name></Country><Address city='C'>"
          "<CountryId value='GER'/></Address></Club>",
          "9=3 11=L 12=SUI"},
         {"<CCard><CCardId>1</CCardId><PunchingUnitType value='Daze'/></CCard>"
          "<CCard><PunchingUnitType value='SI'/><CCardId>2</CCardId></CCard>",
          "3=1"},
         {"<PreSelectedClass><ClassId>5</ClassId></PreSelectedClass><PreSelectedClass>"
          "<ClassId>6</ClassId></PreSelectedClass><Rank><RankPosition>7</RankPosition>"
          "<RankValue>8</RankValue></Rank>",
          "15=5 18=7 19=8"}});
}

TEST_F(CompetitorReader, RefusesOtherDocuments) {
    for (const char* document : {"<EntryList/>", "<CompetitorList iofVersion='2.0'/>"}) {
        EXPECT_THAT(Read(document), ElementsAre(Refused)) << document;
    }
}
