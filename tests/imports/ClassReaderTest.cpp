#include "imports/XMLIOFClass.h"
#include "support/imports/Reader.h"

using testing::ElementsAre;

namespace {

class ClassReader : public ReaderTest {
protected:
    QString Read(const QByteArray& document, bool isRelay, const QString& notesCreator = {}) {
        TXMLImportIOFClass reader(folder.path());
        reader.IsRelay = isRelay;
        reader.NotesCreator = notesCreator;
        return Scan(reader, document).join('\n');
    }
    static QByteArray V3(const QByteArray& classes, const QByteArray& creator = "") {
        return "<ClassList iofVersion='3.0' creator='" + creator + "'>" + classes + "</ClassList>";
    }
    static QByteArray V2(const QByteArray& classes) {
        return "<ClassData><IOFVersion version='2.0.3'/>" + classes + "</ClassData>";
    }
    static QByteArray Fee(const QByteArray& tag, const QByteArray& amount) {
        return '<' + tag + "><Amount>" + amount + "</Amount></" + tag.split(' ')[0] + '>';
    }
    using TCases = std::vector<std::pair<QByteArray, QString>>;
};

} // namespace

TEST_F(ClassReader, WritesRelayLines) {
    const TCases cases{
        {V3("<Class><Id>1</Id><Name>A;\"B\"</Name><ShortName>H</ShortName>"
            "<ClassType><Id>9</Id><Name>Elite</Name></ClassType><Leg maxNumberOfCompetitors='1'/>"
            "<Leg maxNumberOfCompetitors='3'><Name>N</Name></Leg><Leg/></Class>"),
         R"(;1;H;"A;""B""";3;0;X;0;0;0;0;0;0;0;0;"";"";"";Elite;;)"},
        {V3("<Class>" + QByteArray("<Leg maxNumberOfCompetitors='2'/>").repeated(11) + "</Class>"),
         R"(;;;;11;X;X;X;X;X;X;X;X;X;X;"";"";"";;;)"},
        {V3("<Class>" + Fee("TeamFee", "300") + Fee("Fee", "100") + Fee("TeamFee", "400") +
            "</Class>"),
         R"(;;;;;;;;;;;;;;;"300";"100";"400";;;)"},
        {V3("<Class>" + Fee("TeamFee", "300") + Fee("Fee", "100") + "</Class>", "eventor"),
         R"(;;;;;;;;;;;;;;;"300";"100";"100";;;)"},
        {V3("<Class>" + Fee("Fee type='Late'", "150") + "</Class>"),
         R"(;;;;;;;;;;;;;;;"";"";"";;;)"},
        {V2("<Class numberInTeam='4'><ClassId>2</ClassId><ClassShortName>D;</ClassShortName>" +
            Fee("EntryFee", "1") + Fee("EntryFee", "2") + Fee("EntryFee", "3") + "</Class>"),
         R"(;2;"D;";;4;;;;;;;;;;;"1";"";"3";;;)"},
    };
    for (const auto& [document, line] : cases) EXPECT_EQ(Read(document, true), line);
}

TEST_F(ClassReader, WritesPlainLines) {
    const auto race = [](const QByteArray& number, const QByteArray& content = {}) {
        return "<RaceClass raceNumber='" + number + "' maxNumberOfCompetitors='4" + number + "'>" +
               content + "</RaceClass>";
    };
    const TCases cases{
        {V3("<Class sex='K' minAge='1' maxAge='12' resultListMode='UnorderedNoTimes' "
            "maxNumberOfCompetitors='80'><Id>1</Id><Id>2</Id><Name>D (neu)</Name><Leg/></Class>"),
         R"(;1;;D (neu);"";0;F;1;12;;;;80;)"},
        {V3("<Class sex='B' resultListMode='default'>" + Fee("Fee type='Late'", "15") +
            Fee("Fee", "10") + "</Class>"),
         R"(;;;;"";X;B;;;15;;;;)"},
        {V3("<Class>" + race("9") + race("2", Fee("Fee", "7")) + "</Class>"),
         R"(;;;;"7";;;;;;;;49;)"},
        {V3("<Class>" + race("1", Fee("Fee", "7") + Fee("Fee", "8")) + "</Class>", "Eventor"),
         R"(;;;;"7";;;;;8;;;41;)"},
        {V3("<Class>" + race("2", Fee("Fee", "7") + Fee("Fee", "8")) + "</Class>", "Eventor"),
         R"(;;;;"7";;;;;;;;;)"},
        {V2("<ClassType><Name>T</Name></ClassType><Class sex='F' lowAge='35' highAge='39' "
            "timePresentation='N'><ClassId>3</ClassId><Name>\"D\"</Name>"
            "<ClassType><Name>T</Name></ClassType>"
            "<SubstituteClass><ClassId>4</ClassId></SubstituteClass></Class>"),
         R"(;3;;"""D""";"";0;F;35;39;;;;;)"},
    };
    for (const auto& [document, line] : cases) EXPECT_EQ(Read(document, false), line);
    EXPECT_THAT(ignored, ElementsAre("ClassType", "SubstituteClass"));

    EXPECT_EQ(
        Read(V3("<Class><Name>D (neu)</Name></Class>", "Melde.Example"), false, "melde.example"),
        R"(;;;D;"";;;;;;;;;)");
}

TEST_F(ClassReader, DeterminesTheVersionByTheRootElement) {
    for (const char* document : {"<ClubList/>", "<ClassList iofVersion='2.0'/>"}) {
        EXPECT_EQ(Read(document, true), Refused) << document;
    }
    for (const char* document :
         {"<ClassList><Class><Id>5</Id></Class></ClassList>",
          "<ClassData a='b'><Class><ClassId>5</ClassId></Class></ClassData>"}) {
        EXPECT_TRUE(Read(document, true).startsWith(";5;")) << document;
    }
}
