#include "framework/basics/XMLAllg.h"

#include "base/Abort.h"
#include "framework/basics/TextReader.h"
#include "platform/files/Files.h"

#include <QDir>
#include <QTemporaryDir>
#include <QXmlStreamReader>
#include <gmock/gmock.h>

using testing::ElementsAre;

// --- Writing ---

TEST(XMLAllg, SpecialCharactersInNamesAreEscaped) {
    const QString name = "A && B & <C> \"D\" 'Ö' \x01";
    const QString read = "A & B & <C> \"D\" 'Ö' ";
    QXmlStreamReader xml(XMLTagAttr3("Team", {"a", name}, {"b", ""}, {"c", "1"}) +
                         XMLTagValue("Name", name) + XMLEmptyTagAttr("Leg", "x", name) +
                         XMLEndTag("Team"));
    ASSERT_TRUE(xml.readNextStartElement());
    EXPECT_EQ(xml.attributes().value("a"), read);
    EXPECT_EQ(xml.attributes().value("c"), QString("1"));
    ASSERT_TRUE(xml.readNextStartElement());
    EXPECT_EQ(xml.readElementText(), read);
    ASSERT_TRUE(xml.readNextStartElement());
    EXPECT_EQ(xml.attributes().value("x"), read);
    xml.skipCurrentElement();
    EXPECT_FALSE(xml.readNextStartElement());
    EXPECT_FALSE(xml.hasError()) << xml.errorString().toStdString();
}

TEST(XMLAllg, HeadsContainVersionAndEncoding) {
    QXmlStreamReader iof2(XMLPrologIOF2("ResultList", false) + XMLRootEndTag("ResultList"));
    EXPECT_EQ(iof2.readNext(), QXmlStreamReader::StartDocument);
    EXPECT_EQ(iof2.documentEncoding(), QString("windows-1252"));
    ASSERT_TRUE(iof2.readNextStartElement());
    EXPECT_EQ(iof2.name(), QString("ResultList"));
    ASSERT_TRUE(iof2.readNextStartElement());
    EXPECT_EQ(iof2.attributes().value("version"), QString("2.0.3"));

    QXmlStreamReader iof3(XMLPrologIOF3("EntryList", true, "QV 1.0") + XMLRootEndTag("EntryList"));
    EXPECT_EQ(iof3.readNext(), QXmlStreamReader::StartDocument);
    EXPECT_EQ(iof3.documentEncoding(), QString("utf-8"));
    ASSERT_TRUE(iof3.readNextStartElement());
    EXPECT_EQ(iof3.namespaceUri(), QString("http://www.orienteering.org/datastandard/3.0"));
    EXPECT_EQ(iof3.attributes().value("iofVersion"), QString("3.0"));
    EXPECT_EQ(iof3.attributes().value("creator"), QString("Tessarivandel QV 1.0"));
}

TEST(XMLAllg, ConvertsCountriesAndResultCodes) {
    EXPECT_EQ(XMLCountryId("sui"), "<CountryId value=\"SUI\"/>\r\n");
    for (const char* nation : {"XYZ", "CH", "SUI;SVK", ""})
        EXPECT_EQ(XMLCountryId(nation), "<CountryId value=\"other\"/>\r\n");
    EXPECT_EQ(NcKenToIOFStatus(6), "OverTime");
    EXPECT_EQ(NcKenToIOFStatus(7), "Inactive");
}

TEST(XMLAllg, DatesAndTimes) {
    const QDateTime start(QDate(2024, 5, 4), QTime(10, 0, 0, 50));
    EXPECT_EQ(DateTimeToXMLStr(start), "2024-05-04T10:00:00.050");
    EXPECT_EQ(XMLStrToDateTime("2024-05-04T10:00:00.050"), start);
    EXPECT_EQ(XMLStrToDateTime("2024-05-04T10:00:00Z"),
              QDateTime(QDate(2024, 5, 4), QTime(10, 0), Qt::UTC).toLocalTime());
    EXPECT_EQ(XMLStrToDate("2024-05-04+02:00"), QDate(2024, 5, 4));
    EXPECT_EQ(XMLStrToTime("10:00:00+02:00"), QTime(10, 0));
    EXPECT_FALSE(XMLStrToDateTime("soon").isValid());
    EXPECT_FALSE(XMLStrToTime("25:00:00").isValid());
    EXPECT_EQ(DateTimeToXMLStr({}), "");
}

TEST(XMLAllg, StartTimesAreShiftedByHoursAndMinutes) {
    const struct {
        int Hours, Minutes;
        const char* Time;
    } rows[] = {{0, 0, "2024-05-04T00:30:00.000"},
                {1, 30, "2024-05-04T02:00:00.000"},
                {-1, 30, "2024-05-03T23:00:00.000"},
                {-1, -30, "2024-05-03T23:00:00.000"},
                {0, -30, "2024-05-04T00:00:00.000"}};
    for (const auto& row : rows) {
        QString line = "<A/><StartTime>2024-05-04T00:30:00.000</StartTime><B/>";
        ShiftXMLStartTime(line, row.Hours, row.Minutes);
        EXPECT_EQ(line, QString("<A/><StartTime>%1</StartTime><B/>").arg(row.Time));
    }
    for (const char* other :
         {"<StartTime></StartTime>", "</StartTime><StartTime>", "<Time>1</Time>"}) {
        QString line = other;
        ShiftXMLStartTime(line, 1, 0);
        EXPECT_EQ(line, other);
    }
}

// --- Reading ---

namespace {

// Records each call as a line, and skips elements called "Extensions".
class Recorder : public TXMLImport {
public:
    using TXMLImport::TXMLImport;
    void DoStartTag(const QString& tag, const XMLAttributes& attributes) override {
        if (tag == "Wrong") Abort();
        if (IgnoreTag) return;
        if (IsTag(tag, "extensions")) ExplicitIgnoreTag(tag);
        Calls += "<" + tag + Text(attributes) + ">";
        CheckIgnoreTag(tag);
    }
    void DoEndTag(const QString& tag) override {
        if (!ExplicitIgnoreEndTag(tag) && !IgnoreTag) Calls += "</" + tag + ">";
    }
    void DoEmptyTag(const QString& tag, const XMLAttributes& attributes) override {
        if (!IgnoreTag) Calls += "<" + tag + Text(attributes) + "/>";
    }
    void DoContent(const QString& text) override {
        if (!IgnoreTag) Calls += text;
    }
    void DoComment(const QString& text) override { Calls += "!" + text; }

    QStringList Calls;

private:
    static QString Text(const XMLAttributes& attributes) {
        QString text;
        for (const auto& [name, value] : attributes) text += " " + name + "=" + value;
        return text;
    }
};

class XMLReading : public testing::Test {
protected:
    bool Read(const QByteArray& document) {
        const QString name = folder.filePath("in.xml");
        ReplaceFile(name, document);
        reader.Calls.clear();
        TZNXmlScanner scanner;
        scanner.LoadFromFile(name);
        scanner.Execute(reader);
        return !scanner.Stopped();
    }

    QTemporaryDir folder;
    Recorder reader{folder.path()};
};

} // namespace

TEST_F(XMLReading, HandlersAreCalledInDocumentOrder) {
    EXPECT_TRUE(Read("<?xml version='1.0' encoding='UTF-8' standalone='yes'?>\n"
                     "<!DOCTYPE ClubList SYSTEM \"IOFdata.dtd\">\n"
                     "<ClubList iofVersion='3.0' xmlns:x='urn:x'>\n"
                     "  <Name>OLG  &amp; <![CDATA[<Bern>]]>\n &#228;</Name> <Nat value='SUI'/>\n"
                     "  <x:Id></x:Id><!--c-->\n"
                     "  <Extensions><Name>no</Name></Extensions><extensions>no</extensions>\n"
                     "</ClubList>\n"));
    EXPECT_THAT(reader.Calls,
                ElementsAre("<ClubList iofVersion=3.0 xmlns:x=urn:x>", "<Name>", "OLG & <Bern> ä",
                            "</Name>", "<Nat value=SUI/>", "<x:Id>", "</x:Id>", "!c",
                            "<Extensions>", "<extensions>", "</ClubList>"));
    EXPECT_EQ(reader.XMLDocType, "ClubList");
    EXPECT_EQ(reader.XMLVersion, "1.0");
    EXPECT_EQ(reader.Encoding, "UTF-8");
    EXPECT_TRUE(reader.Standalone);
    EXPECT_THAT(reader.TagList, ElementsAre("Extensions"));
}

TEST_F(XMLReading, ReadsEveryEncoding) {
    const QString name = "Zürich";
    const QByteArray ansi = "Z\xFCrich";
    const QString utf16 = QChar(0xFEFF) + ("<N>" + name + "</N>");
    const std::pair<const char*, QByteArray> rows[] = {
        {"plain", "<N>" + name.toUtf8() + "</N>"},
        {"marked", "\xEF\xBB\xBF<N>" + name.toUtf8() + "</N>"},
        {"UTF-16", QByteArray(reinterpret_cast<const char*>(utf16.utf16()), utf16.size() * 2)},
        {"8-bit", "<?xml version='1.0' encoding='windows-1252'?><N>" + ansi + "</N>"},
        {"8-bit, but says UTF-8", "<?xml version='1.0' encoding='utf-8'?><N>" + ansi + "</N>"},
        {"DOS", "<?xml version='1.0' encoding='ibm850'?><N>Z\x81rich</N>"},
    };
    for (const auto& [encoding, document] : rows) {
        EXPECT_TRUE(Read(document)) << encoding;
        EXPECT_THAT(reader.Calls, ElementsAre("<N>", name, "</N>")) << encoding;
    }
    EXPECT_EQ(reader.Encoding, "ibm850");
    EXPECT_TRUE(Read("<N/>"));
    EXPECT_EQ(reader.Encoding, "utf-8");
}

TEST_F(XMLReading, StopsAtInvalidOrRefusedXML) {
    for (const char* document : {"", "text", "<A><B></A>", "<A>1 & 2</A>", "<A>", "<Wrong></Wrong>",
                                 "<?xml version='1.0' encoding='unheard-of'?><A></A>"})
        EXPECT_FALSE(Read(document)) << document;
    EXPECT_TRUE(Read("<A></A>"));
}

// The file is read in blocks. It is so long that blocks end at many different places of the
// repeated element.
TEST_F(XMLReading, ALongDocumentIsReadLikeAShortOne) {
    constexpr int Count = 4000;
    const QString longText(200'000, u'ü');
    QString text = "<L>";
    QStringList calls{"<L>"};
    for (int i = 0; i < Count; ++i) {
        const QString name = QString(i % 7, u'ü') + QString::number(i);
        text += "<P n='" + name + "'><!-- > --><E/><N>" + name + " &amp;<![CDATA[>]]></N></P>\r\n";
        calls << "<P n=" + name + '>' << "! > "
              << "<E/>"
              << "<N>" << name + " &>"
              << "</N>"
              << "</P>";
    }
    text += "<T a='" + longText + "'>" + longText + "</T></L>";
    calls << "<T a=" + longText + '>' << longText << "</T>"
          << "</L>";

    const QString utf16 = QChar(0xFEFF) + text;
    for (const QByteArray& document :
         {text.toUtf8(), "<?xml version='1.0' encoding='windows-1250'?>" + text.toLatin1(),
          QByteArray(reinterpret_cast<const char*>(utf16.utf16()), utf16.size() * 2)}) {
        EXPECT_TRUE(Read(document));
        EXPECT_TRUE(reader.Calls == calls) << document.left(20).toStdString();
    }
    EXPECT_FALSE(Read(text.toUtf8().chopped(1)));
    EXPECT_FALSE(Read(text.toUtf8() + QByteArray(100'000, ' ') + "<L/>"));
    EXPECT_THROW(Read(text.toUtf8() + "\xFC"), EEncodingError);
}

TEST_F(XMLReading, ManyLinesComeBackAsTheyWereWritten) {
    QStringList lines;
    for (int i = 0; i < 100'000; ++i) lines += i % 3 ? QString(i % 11, u'ř') + "😀" : QString();
    for (const QString& line : lines) reader.WriteLine(line);
    EXPECT_GT(QFileInfo(reader.Tempfilename).size(), 0) << "they are all in memory";
    reader.Finalize();
    EXPECT_EQ(reader.LineCount(), lines.size());
    EXPECT_TRUE(TTextReader(reader.Tempfilename).ReadLines() == lines);

    TXMLImport homeless(folder.filePath("none"));
    for (const QString& line : lines) homeless.WriteLine(line);
    EXPECT_THROW(homeless.Finalize(), EFileError);
}

TEST_F(XMLReading, FirstContactOfEachTypeIsUsed) {
    TXMLAdresse adresse;
    const auto store = [&](const char* type, const char* text) {
        adresse.ContactType = type;
        return TXMLImport::SetAdresseContact(adresse, text);
    };
    EXPECT_TRUE(store("PhoneNumber", "1"));
    EXPECT_FALSE(store("PhoneNumber", "2"));
    EXPECT_FALSE(store("phonenumber", "3"));
    EXPECT_TRUE(store("EmailAddress", "a@b"));
    EXPECT_EQ(adresse.Tel, "1");
    EXPECT_EQ(adresse.EMail, "a@b");
    EXPECT_EQ(adresse.ContactType, "");
}

TEST_F(XMLReading, TemporaryFileIsDeletedWithItsReader) {
    {
        TXMLImport first(folder.path()), second(folder.path());
        first.WriteLine("Zürich");
        first.Finalize();
        second.Finalize();
        EXPECT_EQ(ReadWholeFile(first.Tempfilename), "Zürich\r\n");
        EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 2);
    }
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 0);
}

TEST_F(XMLReading, EveryRecordOfALargeFileIsReadOnce) {
    QByteArray document = "<EntryList>";
    int count = 0;
    for (; document.size() < 1'000'000; ++count) {
        document += "<Person sex=\"F\"><Name><Family>Müller</Family><Given>Anna</Given></Name>"
                    "<Nat value=\"SUI\"/></Person>\n";
    }
    document += "</EntryList>";
    EXPECT_TRUE(Read(document));
    EXPECT_EQ(reader.Calls.count("Müller"), count);
}
