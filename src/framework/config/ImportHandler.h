// The settings of one import. Its dialog and its run share them through a settings file.
#pragma once

#include <QString>
#include <QStringList>

enum class TExportTyp { CSV, XML, prtxt, XML3 };

class TImportHandler {
public:
    explicit TImportHandler(const QString& iniFilename) : IniFilename(iniFilename) {}

    bool ReadFromIni(); // false without a file; the settings are the default ones then
    void WriteToIni();  // a failure raises EFileError

    TExportTyp ImportTyp = TExportTyp::CSV;
    QString CSVFilename;
    QString XMLFilename;
    QString IniFilename;
    int ImportAction = 0;
    QString ImportIdentField;
    QStringList ImportOptions; // the chosen options as the run's log tells them
    bool HasCSVHeader = true;
};
