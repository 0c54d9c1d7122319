// Opens report windows of the start lists, and reads their lines. The windows have the shipped
// layouts.
#pragma once

#include "data/export/FeldIds.h"
#include "reports/window/BaseReport.h"
#include "support/reports/LayoutFolders.h"
#include "support/startlists/Boards.h"

class StartReportTest : public StartTest {
protected:
    StartReportTest() {
        InstallZNStyle();
        AppCfg().AppInstallVerz = QCoreApplication::applicationDirPath() + '/';
        QDir().mkpath(AppCfg().GetAppSettingsSubVerz("Cfg"));
        SetMainForm(&Main);
        Main.resize(1200, 740);
        Main.show();
    }
    ~StartReportTest() override {
        FreeForm(window);
        Settle();
    }

    template <class Form>
    Form* Open() {
        FreeForm(window);
        Form* const form = CreateForm<Form>(&Main);
        window = form;
        window->show();
        SendMsg(window, TAfterVisibleMsg());
        Settle();
        Picture(window, window->objectName());
        return form;
    }
    // Returns the non-empty fields of each line, headers with "# ": "# H21 (2)", "1|Altdorf".
    QStringList Lines(const std::vector<int>& feldIds) const {
        const TZNReportWriter& report = window->ReportWriter;
        QStringList lines;
        for (const auto& [typ, idNr, text] : report.ZeilenListe) {
            if (typ != ztHeader && typ <= ztListe) continue;
            QStringList texts;
            for (const int id : feldIds) {
                texts += report.ColumnsOfLineType(typ).GetRptColumnText(text, id, 0);
            }
            texts.removeAll("");
            if (!texts.isEmpty()) lines += (typ == ztHeader ? "# " : "") + texts.join('|');
        }
        return lines;
    }
    // Returns the remarks between a report's lines, without blank ones.
    QStringList Remarks() const {
        QStringList lines;
        for (const auto& [typ, idNr, text] : window->ReportWriter.ZeilenListe) {
            if (typ == ztLog && !text.trimmed().isEmpty()) lines += text;
        }
        return lines;
    }

    LayoutFolders Folders;
    TBoardMainForm Main;
    QPointer<TBaseReportForm> window;
};
