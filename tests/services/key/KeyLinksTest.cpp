// Linking an event by its token or key, and downloads with the token.
#include "platform/files/IniFile.h"
#include "services/olevents/OLolEventsCfg.h"
#include "services/olevents/olEventsWindows.h"
#include "services/oresults/OLOResultsCfg.h"
#include "services/oresults/OResultsUploads.h"
#include "support/services/UploadTest.h"

#include <QDirIterator>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

constexpr auto EventListPath = "/api/iof/v1/eventlist";
constexpr auto OtherEvent = R"({"id":12,"name":"Cup; \"Finale\"","organizer":"OLG Uri",)"
                            R"("date":"2024-06-01T10:30:15","place":"Altdorf","isRelay":true})";

class KeyLinks : public UploadTest {
protected:
    // Searches for the key and returns the messages.
    static QString Search(QWidget* form, const QString& key, bool isRefused = false) {
        const bool isToken = FindPart(form, "fld_olEvWKToken");
        TypeInto(form, isToken ? "fld_olEvWKToken" : "fld_OResWKApiKey", key);
        ShownBoxes();
        if (isRefused) AnswerNextBox("Enter");
        Click(FindPart(form, isToken ? "btn_TokenSuchen" : "btn_ApiKeySuchen"));
        return ShownBoxes().join('|');
    }
    static QString Shown(QWidget* form) {
        QStringList texts;
        for (const char* edit : {"fld_WebWKIdNr", "fld_WebWKBez", "fld_WebWKClub", "fld_WebWKTyp",
                                 "fld_WebWKNullzeit"}) {
            texts += TextOf(form, edit);
        }
        return texts.join('|');
    }
    QStringList FilesWith(const QByteArray& text) const {
        QStringList names;
        for (QDirIterator file(WK.Verz(), QDir::Files, QDirIterator::Subdirectories);
             file.hasNext();) {
            if (ReadWholeFile(file.next()).contains(text)) names += file.fileName();
        }
        return names;
    }
};

} // namespace

TEST_F(KeyLinks, TheTokenFindsItsFirstEvent) {
    const QString longName = "Cup; " + QString(70, 'x');
    Server.Answer(EventListPath, IOFList("EventList", QString(R"(
        <Event><Id>12</Id><Name>%1</Name><Form>Relay</Form>
          <StartTime><Date>2024-06-01</Date><Time>10:30:00+02:00</Time></StartTime>
          <Organiser><Id>3</Id><Name>OLG; Uri</Name></Organiser><Race><Name>Lauf</Name></Race></Event>
        <Event><Id>13</Id><Name>Other</Name></Event>)")
                                                          .arg(longName)));
    EXPECT_EQ(InDialog<TOLolEventsCfgForm>([&](auto* form) {
                  EXPECT_EQ(Search(form, " token-12 "), "");
                  EXPECT_EQ(Shown(form), "12|" + longName + "|OLG; Uri|Relay|10:30:00");
                  Click(form->btn_OK);
              }),
              mrOk);
    EXPECT_EQ(Server.Header("Authorization"), "Bearer token-12");
    EXPECT_THAT(FilesWith("token-12"), IsEmpty());

    const TolEvWKDaten again(WK.Verz());
    EXPECT_EQ(again.olEvWKToken, "token-12");
    EXPECT_EQ(again.Event.IdNr, 12);
    EXPECT_EQ(again.Event.Bez, longName.left(60));
    EXPECT_EQ(again.Event.NzDatum, QDate(2024, 6, 1));
    EXPECT_EQ(again.Event.NullZeit, 630 * Zeit::Minute);
}

TEST_F(KeyLinks, AFailedSearchKeepsTheLinkedEvent) {
    const auto check = [&](QWidget* form, const QByteArray& path, int status,
                           const QByteArray& reply, const char* box) {
        Server.Answer(path, reply, status);
        EXPECT_EQ(Search(form, "a/b?", true), box);
        EXPECT_EQ(Shown(form), "7|Pokal|||0:00:00");
    };
    InDialog<TOLolEventsCfgForm>([&](auto* form) {
        check(form, EventListPath, 403, "no", "Das Token ist auf Brandelis nicht bekannt!");
        check(form, EventListPath, 200, ClassList({"H21"}), "Fehlerhafte oder falsche XML-Datei");
        check(form, EventListPath, 200, "<EventList/>", "Falsches Format der Import-Datei");
        Search(form, " ");
        EXPECT_EQ(Dialogs::Marked(form), "Eingabe fehlt");
    });
    InDialog<TOLOresultsCfgForm>([&](auto* form) {
        check(form, "/events/a%2Fb%3F", 404, "no", "Der Api-Key ist auf Quendoria nicht bekannt!");
        check(form, "/events/a%2Fb%3F", 200, "<html>", "Falsches Format der Import-Datei");
    });
}

TEST_F(KeyLinks, AKeyIsLinkedOnlyWithOK) {
    Server.Answer("/events/key-12", OtherEvent);
    Server.Answer("/start-lists", "");
    for (const bool isOK : {false, true}) {
        InDialog<TOLOresultsCfgForm>([&](auto* form) {
            Search(form, "key-12");
            EXPECT_EQ(Shown(form), "12|Cup; \"Finale\"|OLG Uri|omtype_Relay|10:30:15");
            Click(isOK ? form->btn_OK : form->btn_Cancel);
        });
        Show<TQVRptOResultsUploadStlForm>();
        EXPECT_EQ(TextOf(window, "fld_WebWKIdNr"), isOK ? "12" : "7");
        Upload();
        EXPECT_THAT(Body(), HasSubstr(isOK ? "key-12" : "key-7"));
    }
    EXPECT_EQ(TOResWKDaten(WK.Verz()).Event.Location, "Altdorf");
    EXPECT_THAT(FilesWith("key-"), IsEmpty());
}

TEST_F(KeyLinks, ACancelledSearchKeepsTheToken) {
    Server.Answer(EventListPath, IOFList("EventList", "<Event><Id>12</Id></Event>"));
    Server.Answer("/api/iof/v1/races/7/classlist", ClassList({"H21"}));
    InDialog<TOLolEventsCfgForm>([&](auto* form) {
        Search(form, "token-12");
        EXPECT_EQ(Server.Header("Authorization"), "Bearer token-12");
        Click(form->btn_Cancel);
    });
    Show<TQVRptolEventsUploadStlForm>();
    Upload();
    EXPECT_EQ(Server.Header("Authorization"), "Bearer token-7");
    ASSERT_TRUE((Download<TOLolEventsDownloadKatForm, TQVRptolEventsDownloadKatForm>(83320001)));
    EXPECT_EQ(TolEvWKDaten(WK.Verz()).olEvWKToken, "token-7");
}

TEST_F(KeyLinks, OKRequiresASearchThatFoundAnEventWithADate) {
    Server.Answer("/events/key-13", R"({"id":13,"date":"soon"})");
    for (const bool isSearched : {false, true}) {
        EXPECT_NE(InDialog<TOLOresultsCfgForm>([&](auto* form) {
                      TypeInto(form, "fld_OResWKApiKey", "key-13");
                      if (isSearched) Search(form, "key-13");
                      Click(form->btn_OK);
                      EXPECT_EQ(Dialogs::Marked(form),
                                "Bitte ordnen Sie den richtigen Wettkampf aus Quendoria zu!");
                  }),
                  mrOk);
    }
    EXPECT_EQ(OResults.OResWKApiKey, "key-7");
}

TEST_F(KeyLinks, AnUnencryptedTableIsReadAndEncryptedByTheNextOK) {
    CreateOrReplaceLayoutTable(WK.Verz(), "OResultsCfg",
                               {{{"WKIdNr", ftInteger},
                                 {"WKDBVersion", ftString, 10},
                                 {"WKApiKey", ftString, 96},
                                 {"WKNzDatum", ftDateTime}},
                                {}});
    WK.Add("OResultsCfg", {{"WKIdNr", 5},
                           {"WKDBVersion", "V120AA"},
                           {"WKApiKey", "old-key"},
                           {"WKNzDatum", QDate(2023, 1, 1).startOfDay()}});
    ASSERT_EQ(FilesWith("old-key").size(), 1);
    EXPECT_EQ(InDialog<TOLOresultsCfgForm>([](auto* form) { Click(form->btn_OK); }), mrOk);
    EXPECT_THAT(FilesWith("old-key"), IsEmpty());
    EXPECT_EQ(TOResWKDaten(WK.Verz()).OResWKApiKey, "old-key");
}

TEST_F(KeyLinks, StagingHasItsOwnHostAndIsDisplayed) {
    IniFile ini(AppCfg().GetIniDateiName());
    ini.WriteBool("Brandelis", "Staging", true);
    ini.Save();
    const TolEvWKDaten staging(WK.Verz());
    Server.Answer(EventListPath, "<EventList/>");
    staging.olEvGetEventList("token-7");
    EXPECT_EQ(Server.HostKey, "TestBrandelis");
    EXPECT_EQ(TextOf(Show<TQVRptolEventsUploadFpForm>(), "fld_IsolEvStaging"), "STAGING!!");
}

TEST_F(KeyLinks, ClassesEntriesAndNamesAreDownloaded) {
    const auto entries = [&](const QString& runner) {
        Server.Answer("/api/iof/v1/races/7/entrylist",
                      IOFList("EntryList", TeamEntry(501, {}, runner), "olEvents"));
    };
    Server.Answer("/api/iof/v1/races/7/classlist", ClassList({"H21", "Offen"}));
    ASSERT_TRUE((Download<TOLolEventsDownloadKatForm, TQVRptolEventsDownloadKatForm>(83320001)));
    EXPECT_THAT(Records("Kat", {"KatKurz"}), ElementsAre("H21", "D21", "Offen"));
    EXPECT_THAT(Protokoll(), Contains("Wettkampf Brandelis: 7 Pokal"));

    entries("Zeller");
    ASSERT_TRUE((Download<TQVolEventsDownloadMldForm, TQVRptolEventsDownloadMldForm>(83330001)));
    EXPECT_THAT(Records("Teiln", {"EntryIdNr"}), Contains("501"));

    entries("Ersatz");
    ASSERT_TRUE(
        (Download<TQVolEventsDownloadStreckenForm, TQVRptolEventsDownloadStreckenForm>(83390001)));
    EXPECT_THAT(Records("TeilnSt", {"Name"}), Contains("Ersatz"));
    EXPECT_EQ(Server.Header("Authorization"), "Bearer token-7");
}
