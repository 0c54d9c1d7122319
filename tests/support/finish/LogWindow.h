// Opens a log window with a competition, the shipped layouts and default settings.
#pragma once

#include "data/race/RaceLegs.h"
#include "framework/controls/look/ZNStyle.h"
#include "reports/publish/PublishedFields.h"
#include "reports/window/BaseReport.h"
#include "support/data/Race.h"
#include "support/framework/Windows.h"
#include "support/reports/LayoutFolders.h"

#include <gmock/gmock.h>

class LogWindowTest : public testing::Test {
protected:
    LogWindowTest() {
        InstallZNStyle();
        AppCfg().AppInstallVerz = QCoreApplication::applicationDirPath() + '/';
        AppCfg().CheckAppSettingsSubFolders();
        SetMainForm(&Main);
        Main.show();
    }
    ~LogWindowTest() override {
        for (const auto& form : forms_) FreeForm(form);
        Settle();
    }

    template <class Form>
    Form* Open() {
        Form* const form = CreateForm<Form>(&Main);
        forms_.push_back(form);
        read_.erase(form); // a deleted form may have had the same address
        form->show();
        SendMsg(form, TAfterVisibleMsg());
        Settle();
        return form;
    }

    // Returns the texts of the lines added since the last call, without empty ones.
    QStringList NewLines(const TBaseReportForm* form) {
        const TZNReportWriter& report = form->ReportWriter;
        QStringList lines;
        for (std::size_t& i = read_[form]; i < report.ZeilenListe.size(); ++i) {
            const TReportZeile& zeile = report.ZeilenListe[i];
            QStringList texts{zeile.Zeilentext};
            if (zeile.zTyp > ztListe) {
                const QStringList fields = texts.takeFirst().split('\t');
                for (const int column : ShownColumnsInOrder(report.ColumnsOfLineType(zeile.zTyp))) {
                    texts += fields.value(column);
                }
            }
            if (const QString line = texts.join(' ').simplified(); !line.isEmpty()) lines += line;
        }
        return lines;
    }

    // Returns the text of the visible error mark. Its field must have the focus.
    static QString Mark(const QWidget* form) {
        for (QWidget* child : form->findChildren<QWidget*>()) {
            const auto* const hint = dynamic_cast<TZNFehlerHintPanel*>(child);
            if (hint && hint->isVisible()) return hint->LastFehlertext;
        }
        return {};
    }

    // Returns the legs of a team, written as for AddRace(): "30 58/3 -".
    QString Legs(int team, int count) const {
        QStringList legs;
        for (int leg = 1; leg <= count; ++leg) {
            const TRaceZeit ziel{Wk.Value("Teiln", team, Teiln::Ziel(leg)).toInt(),
                                 Wk.Value("Teiln", team, Teiln::NCKen(leg)).toInt()};
            legs += RaceText(ziel.EffectiveResult().Wert) +
                    (ziel.NCKen ? QString("/%1").arg(ziel.NCKen) : QString());
        }
        return legs.join(' ');
    }
    QString StartOf(int team, int leg) const {
        const int start = Wk.Value("Teiln", team, Teiln::Start(leg)).toInt();
        return start == Zeit::Notstart ? "M" : RaceText(start);
    }
    int AddXtra(int team, int lNr, const QString& name, const QVariant& chipNr = {}) const {
        return Wk.Add(
            "TeilnSt",
            {{"StIdNr", team}, {"LNr", lNr}, {"Xtra", true}, {"Name", name}, {"ChipNr", chipNr}});
    }

    LayoutFolders Folders;
    Competition Wk = Competition::With();
    QWidget Main;

private:
    std::vector<QPointer<TZNForm>> forms_;
    std::map<const TZNForm*, std::size_t> read_;
};
