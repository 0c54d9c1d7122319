// Runs an import with a competition and a main window:
//
//     TImportHandler settings = Settings(2010015, CSV("QV0001_V12;\n;1;…"));
//     settings.ImportAction = iaNeu;
//     Run<TQVRptMldImportForm>(settings);
//     EXPECT_THAT(Protokoll(), Contains("Staffeln|1|0|0"));
#pragma once

#include "data/export/FeldIds.h"
#include "framework/config/ImportHandler.h"
#include "reports/window/SampleReport.h"
#include "support/data/Exports.h"
#include "tables/dataset/RecordReader.h"

#include <gmock/gmock.h>

class ImportTest : public testing::Test {
protected:
    ImportTest() {
        InstallZNStyle();
        AppCfg().AppInstallVerz = QCoreApplication::applicationDirPath() + '/';
        AppCfg().CSVDelimiter = 1;
        AppCfg().CSVStringDelimiter = 0;
        QDir().mkpath(AppCfg().GetAppSettingsSubVerz("Cfg"));
    }
    ~ImportTest() override {
        FreeForm(window);
        Settle();
    }

    // CSV() and XML() write the file and return its name.
    QString CSV(const QByteArray& content) const { return File("import.csv", content); }
    QString XML(const QByteArray& content) const { return File("import.xml", content); }

    static QString IniName(int code) {
        return GetReportIniDateiName(QString::number(code).rightJustified(9, '0'));
    }
    // Returns the settings that a dialog would make for the file.
    static TImportHandler Settings(int code, const QString& file, const QString& label = {}) {
        TImportHandler settings(IniName(code));
        const bool isXML = file.endsWith(".xml");
        settings.ImportTyp = isXML ? TExportTyp::XML : TExportTyp::CSV;
        (isXML ? settings.XMLFilename : settings.CSVFilename) = file;
        if (!isXML) settings.CSVLabel = label;
        return settings;
    }

    // Runs the import like the main window. Queue the answers to its boxes before.
    template <class Form>
    void Open(TImportHandler settings) {
        FreeForm(window);
        Settle();
        settings.WriteToIni();
        window = CreateForm<Form>(&Main);
        window->show();
        SendMsg(window, TAfterVisibleMsg());
        Settle();
    }
    template <class Form>
    void Run(const TImportHandler& settings) {
        AnswerNextBox(MLText("Ja"));
        Open<Form>(settings);
    }

    // Returns the protocol without blank lines, columns joined: "line|reason", "Staffeln|1|0|0".
    QStringList Protokoll() const {
        const TZNReportWriter& report = window->ReportWriter;
        QStringList lines;
        for (const auto& [zTyp, idNr, text] : report.ZeilenListe) {
            const auto column = [&](int feld, int index = 0) {
                return report.GetRptColumnText(zTyp - ztListe, text, feld, index);
            };
            if (zTyp == ztHeader) {
                lines += report.GetHeaderColumnText(text, Feld::Text);
            } else if (zTyp == ztLog) {
                lines += text;
            } else if (zTyp == ztListe + 1) {
                lines += column(Feld::ImportZeile) + '|' + column(Feld::ImportGrund);
            } else if (zTyp == ztListe + 2) {
                lines += QStringList{column(Feld::Text), column(Feld::Anzahl, 1),
                                     column(Feld::Anzahl, 2), column(Feld::Anzahl, 3)}
                             .join('|');
            }
        }
        return lines;
    }
    // Returns the reasons of the rejected lines in the protocol.
    QStringList Reasons() const {
        QStringList reasons;
        for (const QString& line : Protokoll()) {
            if (line.count('|') == 1) reasons += line.section('|', 1);
        }
        return reasons;
    }
    // Returns the fields of all records, joined by "|". Without `fields`, returns all fields.
    QStringList Records(const QString& tableName, QStringList fields = {},
                        const QString& index = {}) const {
        TKarteiTable table = WK.Table(tableName);
        table.SetIndexName(index);
        table.Open();
        if (fields.isEmpty()) {
            for (int i = 0; i < table.FieldCount(); ++i) fields += table.Fields(i).FieldName();
        }
        QStringList records;
        for (TRecordReader record(table, fields); record.Next();) {
            QStringList values;
            for (int i = 0; i < fields.size(); ++i) values += record.Value(i).toString();
            records += values.join('|');
        }
        return records;
    }

    const ExportSettings Formats;
    LayoutFolders Folders;
    Competition WK = Competition::With();
    TSampleMainForm Main;
    QPointer<TBaseReportForm> window;

private:
    QString File(const QString& name, const QByteArray& content) const {
        ReplaceFile(files_.filePath(name), content);
        return files_.filePath(name);
    }

    QTemporaryDir files_;
};
