// A small race that is linked to event 7 of olEvents and to an event of OResults.
#pragma once

#include "data/competition/WKFolders.h"
#include "reports/output/WebDispatch.h"
#include "services/olevents/olEventsWKDaten.h"
#include "services/oresults/OResultsWKDaten.h"
#include "support/chips/Devices.h"
#include "support/data/RacePunches.h"
#include "support/services/ServiceTest.h"

class UploadTest : public ServiceTest {
protected:
    UploadTest() {
        InstallPublishAndExportOutputs();
        AddRace(WK, R"(
            H21 AnzL=2
                Altdorf  30 58  StartNr=1
                Bern     31 -   StartNr=2
            D21 AnzL=2 RestartZ2=50
                Jona     35 80  StartNr=11 Start2=50
        )");
        AddRadioControls(WK, "H21", 1, {31});
        olEvents.CreateOrReplaceCfgDB();
        olEvents.Event = {.IdNr = 7, .Bez = "Pokal", .NzDatum = {2024, 5, 12}, .NullZeit = 0};
        olEvents.olEvWKToken = "token-7";
        olEvents.WriteCfgOrRestoreDefaults();
        OResults.CreateOrReplaceCfgDB();
        OResults.Event = olEvents.Event;
        OResults.OResWKApiKey = "key-7";
        OResults.WriteCfgOrRestoreDefaults();
    }
    ~UploadTest() override {
        FreeForm(window);
        Settle();
    }

    // Replaces the open window.
    template <class Form>
    Form* Show() {
        FreeForm(window);
        Settle();
        Form* const form = CreateForm<Form>(&Main);
        window = form;
        form->show();
        SendMsg(form, TAfterVisibleMsg());
        Settle();
        return form;
    }
    // Uploads and returns the texts of the boxes shown.
    std::string Upload() {
        AnswerNextBox("Enter");
        Click(window->miExport);
        return ShownBoxes().join('|').toStdString();
    }
    std::string Body() const { return Server.Requests.back().Body.toStdString(); }
    QStringList LogFiles(const QString& mask) const {
        return QDir(GetLogVerzName(WK.Verz())).entryList({mask}, QDir::Files);
    }

    TolEvWKDaten olEvents{WK.Verz()};
    TOResWKDaten OResults{WK.Verz()};
};
