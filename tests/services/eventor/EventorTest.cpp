// Eventor's readers, linking an event, and the link's data in uploads.
#include "base/Abort.h"
#include "services/eventor/EMXMLAuth.h"
#include "services/eventor/EMXMLEventlist.h"
#include "services/eventor/OLEventorCfg.h"
#include "services/eventor/OLEventorClubAssign.h"
#include "services/eventor/OLEventorWKAssign.h"
#include "support/imports/Reader.h"
#include "support/services/AssignRows.h"
#include "support/services/ServiceTest.h"

using Dialogs::Marked;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

QByteArray Event(int id, const QByteArray& name, const QByteArray& start, int races,
                 const QByteArray& form = " eventForm='RelaySingleDay'") {
    QByteArray event = "<Event" + form + "><EventId>" + QByteArray::number(id) +
                       "</EventId><Name>" + name + "</Name><StartDate><Date>" + start.left(10) +
                       "</Date><Clock>" + start.mid(11) +
                       "</Clock></StartDate><Organiser><Name>OK Orion</Name></Organiser>";
    for (int i = 1; i <= races; ++i) {
        event += "<EventRace><EventRaceId>" + QByteArray::number(id * 10 + i) +
                 "</EventRaceId><Name>Tag</Name></EventRace>";
    }
    return event + "</Event>";
}

QByteArray PersonWithRoles(const QByteArrayList& ids) {
    QByteArray person = "<Person sex='F'><OrganisationId>9</OrganisationId>";
    for (const QByteArray& id : ids)
        person += "<Role><OrganisationId>" + id + "</OrganisationId></Role>";
    return person + "</Person>";
}

using EventorReaders = ReaderTest;

class EventorCfg : public ServiceTest {
protected:
    using TCfg = TOLEventorCfgForm;
    static constexpr auto EventsPath = "/api/events?fromDate=2024-03-01&organisationIds=45";

    EventorCfg() {
        Server.Answer("/api/authenticatePerson", PersonWithRoles({"120", "45"}));
        Server.Answer(
            "/api/export/organisations?version=3.0",
            IOFList("OrganisationList", Organisation(7, "Bern") + Organisation(45, "Orion")));
        Server.Answer(EventsPath, "<EventList>" + Event(1, "Vår", "2024-04-01 09:00:00", 1) +
                                      Event(2, "Natt; Dag", "2024-05-02 00:15:00", 2) +
                                      "</EventList>");
    }

    static void LogIn(TCfg* form) {
        TypeInto(form, "fld_Username", "kimzeller");
        TypeInto(form, "fld_Password", "geheim");
        TypeInto(form, "fld_AnfDatum", "01.03.2024");
        TypeInto(form, "fld_EndeDatum", "");
    }
    static void FindClub(TCfg* form) {
        Dialogs::Use<TOLEventorClubAssignForm>([](auto* list) {
            EXPECT_THAT(Rows(list), ElementsAre("45|Orion", "120|Verband_120"));
            Click(list->btn_OK);
        });
        Click(FindPart(form, "btn_EvClub"));
    }
    static void FindEvent(TCfg* form, const std::function<void(TOLEventorWKAssignForm*)>& use) {
        Dialogs::Use<TOLEventorWKAssignForm>(use);
        Click(FindPart(form, "btn_Eventor"));
    }
    QStringList Stored() const {
        return Records("EventorCfg", {"IdNr", "WKBez", "WKNullzeit", "EvOrganisationId", "EvClub",
                                      "RaceIdNr1", "RaceIdNr2", "RaceIdNr3"});
    }

    TEMWKDaten Link{WK.Verz()};
};

} // namespace

TEST_F(EventorReaders, Events) {
    const auto lines = [&](const QByteArray& document) {
        TXMLImportEventorEvents reader(folder.path());
        return Scan(reader, document);
    };
    EXPECT_THAT(lines("<EventList>" + Event(1, "A; \"B\"", "2024-05-01 10:00:00", 2) +
                      Event(2, "C", "", 8, "") + "</EventList>"),
                ElementsAre("1;\"A; \"\"B\"\"\";2024-05-01;10:00:00;RelaySingleDay;11;12;;;;;",
                            "2;C;;;;21;22;23;24;25;26;"));
    EXPECT_THAT(lines("<EventList/>"), IsEmpty());
    EXPECT_THAT(lines("<Error><Event/></Error>"), ElementsAre(Refused));
}

TEST_F(EventorReaders, Roles) {
    const std::pair<QByteArray, const char*> rows[]{
        {PersonWithRoles({"120", "45", "x", "120"}), "45;120;"},
        {PersonWithRoles({}), ""},
        {"<html></html>", Refused},
    };
    for (const auto& [document, line] : rows) {
        TXMLImportEventorAuthenticate reader(folder.path());
        EXPECT_THAT(Scan(reader, document), ElementsAre(line));
    }
}

TEST_F(EventorCfg, LinksAnEventAfterTheLogin) {
    EXPECT_EQ(mrOk, InDialog<TCfg>([](TCfg* form) {
                  LogIn(form);
                  FindClub(form);
                  FindEvent(form, [](auto* list) {
                      EXPECT_THAT(Rows(list),
                                  ElementsAre("1|Vår|01.04.2024|9:00:00|RelaySingleDay",
                                              "2|Natt; Dag|02.05.2024|0:15:00|RelaySingleDay"));
                      const TZNGridView& view = *list->tvListe;
                      ClickAt(list->tvListe, view.RowRect(view.FocusedRow()).center(),
                              Qt::LeftButton, 2);
                  });
                  EXPECT_EQ(TextOf(form, "fld_EvNzDatum"), "02.05.2024");
                  Click(form->fld_Username);
                  Press(form, "Enter");
                  EXPECT_EQ(form->ModalResult(), mrNone);
                  Click(form->btn_OK);
              }));
    const QString stored = "2|Natt; Dag|90000|45|Orion|21|22|-1";
    EXPECT_THAT(Stored(), ElementsAre(stored));

    // OK without a search keeps the races, and stores a new password.
    InDialog<TCfg>([](TCfg* form) {
        EXPECT_EQ(TextOf(form, "fld_AnfDatum"), "01.03.2024");
        EXPECT_EQ(TextOf(form, "fld_EndeDatum"), "");
        TypeInto(form, "fld_Password", "geheimer");
        Click(form->btn_OK);
    });
    EXPECT_THAT(Stored(), ElementsAre(stored));
    EXPECT_EQ(AppCfg().EvPassword[eviSWE], "geheimer");

    for (const QString& folder : {AppCfg().AppSettingsVerz, WK.Verz()}) {
        for (QDirIterator files(folder, QDir::Files, QDirIterator::Subdirectories);
             files.hasNext();) {
            const QByteArray content = ReadWholeFile(files.next());
            EXPECT_FALSE(content.contains("geheim") || content.contains("kimzeller"))
                << files.filePath().toStdString();
        }
    }
}

TEST_F(EventorCfg, ZeroTimesAreShifted) {
    InDialog<TCfg>([](TCfg* form) {
        LogIn(form);
        FindClub(form);
        FindEvent(form, [](auto* list) {
            const auto shift = [list](const char* time) {
                TypeInto(list, "fld_TimeShift", time);
                Click(FindPart(list, "btn_SetTimeShift"));
                return Marked(list).isEmpty() ? Rows(list).at(1).section('|', 2, 3) : Marked(list);
            };
            EXPECT_EQ(shift("12:00"), "02.05.2024|12:15:00");
            EXPECT_EQ(shift("12:01"), "Maximale Zeitdifferenz: 12:00 Std.");
            EXPECT_EQ(shift(""), "Eingabe fehlt");
            FindPart(list, "fld_TimeShiftVorz")->setFocus();
            Press(list, "Down");
            EXPECT_EQ(shift("0:30"), "01.05.2024|23:45:00");
            Click(list->btn_OK);
        });
        EXPECT_EQ(TextOf(form, "fld_EvNullzeit"), "23:45:00");
        FindEvent(form, [](auto* list) {
            EXPECT_EQ(FindPart<QComboBox>(list, "fld_TimeShiftVorz")->currentText(), "-");
            EXPECT_EQ(FindPart<TZNWKZeitEdit>(list, "fld_TimeShift")->Wert(), 30 * Zeit::Minute);
        });
        EXPECT_EQ(TextOf(form, "fld_EvIdNr"), "2");
    });
    // Cancel keeps the new club, but not the event.
    EXPECT_THAT(Stored(), ElementsAre("||360000001|45|Orion|-1|-1|-1"));
}

TEST_F(EventorCfg, RejectsMissingAndInvalidInput) {
    InDialog<TCfg>([this](TCfg* form) {
        Click(FindPart(form, "btn_EvClub"));
        EXPECT_EQ(Marked(form), "Eingabe fehlt");
        LogIn(form);
        Click(FindPart(form, "btn_Eventor"));
        EXPECT_EQ(Marked(form), "Eingabe fehlt");
        EXPECT_TRUE(Server.Requests.empty());
        Click(form->btn_OK);
        EXPECT_EQ(Marked(form), "Bitte ordnen Sie den richtigen Wettkampf aus Eventor zu!");

        FindClub(form);
        Server.Answer(EventsPath, "<EventList/>");
        FindEvent(form, [](auto* list) { EXPECT_FALSE(list->btn_OK->isEnabled()); });
        Server.Answer(EventsPath, "<html><p>Wartung</html>");
        ShownBoxes();
        AnswerNextBox("OK");
        Click(FindPart(form, "btn_Eventor"));
        EXPECT_THAT(ShownBoxes(), ElementsAre("Fehlerhafte oder falsche XML-Datei"));
    });
}

TEST_F(EventorCfg, ANewLinkStartsWithTheLastClubAndEachInstallationHasItsLogin) {
    AppCfg().LastEvInstallId = eviAUS;
    AppCfg().LastEvOrganisationId = 3;
    AppCfg().LastEvClub = "Yalanga";
    AppCfg().EvUsername[eviAUS] = "toni";
    AppCfg().EvUsername[eviSWE] = "kim";
    InDialog<TCfg>([](TCfg* form) {
        EXPECT_EQ(form->fld_EvClub->text(), "Yalanga");
        EXPECT_EQ(form->fld_Username->text(), "toni");
        form->fld_EvInstallId->setFocus();
        Press(form, "Up");
        EXPECT_EQ(form->fld_Username->text(), "kim");
    });
}

TEST_F(EventorCfg, TheEventsIdIsUploadedWithTheList) {
    const QByteArray v3 = "<L>\r\n <Event>\r\n%<Name>Z\xFCrich</Name>\r\n<Event>\r\n";
    const QByteArray v2 = "<L>\r\n<IOFVersion version=\"2.0.3\" />\r\n%<Event>\r\n";
    const struct {
        QByteArray List;
        int Etappe;
        const char* Added;
    } rows[]{
        {v3, -1, "<Id>7</Id>\r\n"},
        {v3, 2, "<Id>7</Id>\r\n"},
        {v2, -1, "<EventId>7</EventId>\r\n"},
        {v2, 2, "<EventId>7</EventId>\r\n<EventRaceId>72</EventRaceId>\r\n"},
        {v2, 7, "<EventId>7</EventId>\r\n"},
    };
    Link.EvIdNr = 7;
    Link.EvRaceIdNr = {71, 72};
    for (const auto& row : rows) {
        const QString file = XML(QByteArray(row.List).replace('%', ""));
        InjectEventId(file, Link, row.Etappe);
        EXPECT_EQ(ReadWholeFile(file), QByteArray(row.List).replace('%', row.Added));
    }
}

TEST_F(EventorCfg, UploadsReportTheirResult) {
    Link.EvIdNr = 7;
    Server.Answer("/api/import/startlist", "ok");
    AnswerNextBox("OK");
    Link.EvPostStartlist(XML("<Event>\n</Event>"));
    EXPECT_EQ(Server.RequestLine(), "POST /api/import/startlist");
    EXPECT_EQ(Server.Requests.back().Body, "<Event>\n<Id>7</Id>\r\n</Event>");
    EXPECT_THAT(ShownBoxes(), ElementsAre("HTTP Hochladen wurde komplett ausgefuehrt."));

    const auto refusal = [&](const QByteArray& reason, const QString& file) {
        Server.Answer("/api/import/resultlist", "no", 400, "Error-Message: " + reason + "\r\n");
        AnswerNextBox("OK");
        EXPECT_THROW(Link.EvPostResults(file), EAbort);
        return ShownBoxes().join('#');
    };
    const QString file = XML("<Event>\n");
    EXPECT_EQ(refusal("No class., No club'", file), "No class\nNo club");
    EXPECT_TRUE(refusal("", file).endsWith("400: HTTP Syntaxfehler in der Abfrage"));
    EXPECT_EQ(refusal("", "/none.xml"), "Datei konnte nicht geoeffnet werden: /none.xml");
    EXPECT_EQ(FormatUploadError(QString(2500, 'x')),
              QString(1999, 'x') + "\n.....>>.....>>.....>>..... + ");
}
