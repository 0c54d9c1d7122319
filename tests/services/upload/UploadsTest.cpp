#include "data/competition/LogVerzWKs.h"
#include "platform/files/IniFile.h"
#include "services/eventor/EMWKDaten.h"
#include "services/olevents/olEventsWindows.h"
#include "services/oresults/OResultsUploads.h"
#include "services/upload/EventorUploads.h"
#include "support/engine/DiskLimit.h"
#include "support/services/UploadTest.h"

#include <QXmlStreamReader>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

static constexpr char Done[] = "HTTP Hochladen wurde komplett ausgefuehrt.";

class Uploads : public UploadTest {
protected:
    Uploads() { Eventor.EvIdNr = 4711; }

    // Returns the texts of these elements in the last uploaded file.
    QStringList Elements(const QString& name) const {
        const QByteArray body = Server.Requests.back().Body;
        const QByteArray file = body.mid(body.indexOf("<?xml"));
        QXmlStreamReader xml(file.left(file.lastIndexOf('>') + 1));
        QStringList texts;
        while (!xml.atEnd()) {
            if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == name) {
                texts += xml.readElementText(QXmlStreamReader::IncludeChildElements).simplified();
            }
        }
        EXPECT_FALSE(xml.hasError()) << xml.errorString().toStdString();
        return texts;
    }

    TEMWKDaten Eventor{WK.Verz()};
};

TEST_F(Uploads, EachWindowUploadsItsListToItsEvent) {
    AddPunch(WK, "Bern", 1, 31, "12");
    const auto check = [&](TBaseReportForm*, const QByteArray& path, const char* root,
                           const char* element, const char* text) {
        SCOPED_TRACE(window->objectName().toStdString());
        Server.Answer(path, "fine");
        EXPECT_EQ(Upload(), Done);
        EXPECT_EQ(Server.RequestLine(), "POST " + path);
        EXPECT_EQ(Elements(root).size(), 1);
        EXPECT_THAT(Elements(element), testing::Contains(text));
        if (path.contains("races")) {
            EXPECT_EQ(Server.Header("Authorization"), "Bearer token-7");
        } else if (path.contains("import")) {
            EXPECT_THAT(Body(), HasSubstr("<Event>\r\n<Id>4711</Id>"));
        } else {
            EXPECT_THAT(Body(), HasSubstr("name=\"apiKey\"\r\n\r\nkey-7\r\n"));
        }
    };
    const QByteArray race = "/api/iof/v1/races/7/";
    check(Show<TQVRptEventorUploadStlForm>(), "/api/import/startlist", "StartList", "Family",
          "Jona2");
    check(Show<TQVRptEventorUploadErgForm>(), "/api/import/resultlist", "ResultList", "Time",
          "1680");
    check(Show<TQVRptolEventsUploadStlForm>(), race + "startlist", "StartList", "Family", "Jona2");
    check(Show<TQVRptolEventsUploadErgForm>(), race + "resultlist", "ResultList", "Time", "1680");
    check(Show<TQVRptolEventsUploadSpErgForm>(), race + "resultlist", "ResultList", "SplitTime",
          "31 720");
    check(Show<TQVRptolEventsUploadFpForm>(), "/api/xml/v1/races/7/radiocontrollist",
          "RadioControlList", "ControlCode", "31");
    check(Show<TQVRptOResultsUploadStlForm>(), "/start-lists", "StartList", "Family", "Jona2");
    check(Show<TQVRptOResultsUploadErgForm>(), "/results", "ResultList", "Time", "1680");
    check(Show<TQVRptOResultsUploadSpErgForm>(), "/results", "ResultList", "SplitTime", "31 720");
    check(Show<TQVRptOResultsUploadFpForm>(), "/courses", "RadioControlList", "ControlCode", "31");
    EXPECT_EQ(LogFiles("ORes_*_Up.xml").size(), 4);
    EXPECT_EQ(LogFiles("olEv_*_Down.html").size(), 4);
}

// While leg 2 is running, waiting runners could read their forks on the web.
TEST_F(Uploads, ForksAreUploadedOnlyAfterTheirRuns) {
    for (const char* fork : {"A", "B"}) {
        WK.Add("BahnTeil", {{"BahnNr", 1}, {"TbNr", 1}, {"Var", fork}, {"CodeNr1", 31}});
    }
    WK.Set("Kat", 1, {{"BahnNr1", 1}, {"BahnNr2", 1}});
    for (int idNr = 1; idNr <= WK.Count("TeilnSt"); idNr++) WK.Set("TeilnSt", idNr, {{"Var", "A"}});
    AddCard(WK, "Bern2"); // only a test
    Server.Answer("/start-lists", "");
    Server.Answer("/results", "");
    Show<TQVRptOResultsUploadStlForm>();
    EXPECT_EQ(Upload(), Done);
    EXPECT_THAT(Elements("Course"), IsEmpty());
    Show<TQVRptOResultsUploadErgForm>();
    EXPECT_EQ(Upload(), Done);
    EXPECT_THAT(Elements("Course"), ElementsAre("1 A 0 1", "1 A 0 1", "1 A 0 1"));
    EXPECT_THAT(Elements("SplitTime"), IsEmpty());
}

TEST_F(Uploads, SettingsOfThePrintedListAreNeitherUsedNorChanged) {
    IniFile ini(IniName(ErgCode::Kat));
    for (const char* key : {"ShowLegs", "Extended"}) ini.WriteBool("Settings", key, false);
    ini.Save();
    auto* const form = Show<TQVRptOResultsUploadErgForm>();
    form->ReportWriter.ExportUniqueFileNames = true;
    form->ReportWriter.XMLExportUtf8 = false;
    Click(form->fld_MitNamen);
    EXPECT_TRUE(form->fld_MitNamen->isChecked() && form->fld_ErgKatOffzExt->isChecked());
    Server.Answer("/results", "");
    EXPECT_EQ(Upload(), Done);
    EXPECT_THAT(Body(), AllOf(HasSubstr("encoding=\"utf-8\""), HasSubstr("Altdorf2")));
    EXPECT_EQ(LogFiles("*.xml").size(), 1);
    EXPECT_EQ(form->ReportWriter.ExportTyp, TExportTyp::CSV);

    EXPECT_TRUE(form->Close());
    EXPECT_FALSE(IniFile(IniName(ErgCode::Kat)).ReadBool("Settings", "ShowLegs", true));
}

TEST_F(Uploads, IncompleteListsAreNotUploaded) {
    Server.Answer("/start-lists", "");
    Show<TQVRptOResultsUploadStlForm>();
    {
        const TDiskLimit full(200);
        EXPECT_THAT(Upload(), HasSubstr("_Up.xml"));
    }
    EXPECT_THAT(LogFiles("*"), testing::ElementsAre(LogVerzWKsFile));

    const QString table = PathAsOnDisk(WithSlash(WK.Verz()) + "TeilnSt.DAT");
    ASSERT_TRUE(QFile::rename(table, table + ".away"));
    AnswerNextBox("Enter");
    Click(window->miRefresh);
    (void)ShownBoxes();
    EXPECT_THAT(Upload(), HasSubstr("TeilnSt")); // creates the list again, which fails
    EXPECT_THAT(Server.Requests, IsEmpty());

    ASSERT_TRUE(QFile::rename(table + ".away", table));
    EXPECT_EQ(Upload(), Done);
}

TEST_F(Uploads, EventorGetsShiftedStartTimes) {
    Server.Answer("/api/import/startlist", "");
    auto* const form = Show<TQVRptEventorUploadStlForm>();
    const auto starts = [&](const char* shift) {
        TypeInto(form, "fld_TimeShift", shift);
        EXPECT_EQ(Upload(), Done);
        QStringList times = Elements("StartTime").mid(1); // without the event's start time
        times.removeDuplicates();
        return times.replaceInStrings(QRegularExpression(R"(^2024-05-|:00(\.000)?$)"), "");
    };
    EXPECT_THAT(starts("0:00"), ElementsAre("12T10:00", "12T10:50"));
    Click(form->TimeShift.fld_TimeShift);
    Press(form, "Shift+Tab", "Down");
    EXPECT_THAT(starts("1:00"), ElementsAre("12T09:00", "12T09:50"));
    EXPECT_THAT(starts("12:00"), ElementsAre("11T22:00", "11T22:50"));

    TypeInto(form, "fld_TimeShift", "12:01");
    Click(form->miExport);
    EXPECT_EQ(Dialogs::Marked(form), "Maximale Zeitdifferenz: 12:00 Std.");
    EXPECT_EQ(LogFiles("*.xml").size(), 3);
    EXPECT_EQ(AppCfg().TimeShiftIso8601Hour, -12);
}

TEST_F(Uploads, RadioControlsAreUploadedAsStored) {
    WK.Set("Kat", 1, {{"KatKurz", "H&&<21"}});
    const auto add = [&](int katNr, int lNr, int pNr, int codeNr, const QString& text) {
        WK.Add("SpKat",
               {{"KatNr", katNr}, {"LNr", lNr}, {"PNr", pNr}, {"CodeNr", codeNr}, {"Text", text}});
    };
    add(2, 1, 1, 50, "Brücke & Bach");
    add(1, 2, 1, 101, "Turm");
    add(1, 2, 2, 101, "again");
    add(0, 0, 9, 10, "finish");
    add(77, 1, 1, 60, "of a class that has gone");
    Server.Answer("/api/xml/v1/races/7/radiocontrollist", "");
    Show<TQVRptolEventsUploadFpForm>();
    EXPECT_EQ(window->ReportWriter.CountzTypRecords(ztListe + 1), 6);
    EXPECT_EQ(Upload(), Done);
    EXPECT_THAT(Elements("ShortName"), ElementsAre("H&<21", "D21"));

    QString xml = QString::fromUtf8(Server.Requests.back().Body);
    EXPECT_EQ(xml.count('\n'), xml.count("\r\n"));
    xml.remove('\r').replace(QRegularExpression(R"((createTime="|Tessarivandel )[^"]+)"), "\\1…");
    EXPECT_EQ(xml.toStdString(),
              ReadWholeFile(QV_SOURCE_DIR "/tests/services/upload/stored/radio.xml").toStdString());
}
