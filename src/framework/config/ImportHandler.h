// The settings of one import. Its dialog and its run share them through a settings file.
#pragma once

#include "framework/config/ExportTyp.h"

#include <QString>
#include <QStringList>

// What an import does with the records that are there. Settings files store the numbers.
enum TImportAction {
    iaNeu,       // deletes them first
    iaUpdate,    // changes them and adds none
    iaAdd,       // leaves them and adds the others
    iaAddUpdate, // changes them and adds the others
    iaAddAlle,   // adds everything without looking for them
};

class TImportHandler {
public:
    explicit TImportHandler(const QString& iniFilename) : IniFilename(iniFilename) {}

    bool ReadFromIni(); // false without a file; the settings are the default ones then
    void WriteToIni();  // a failure raises EFileError

    TExportTyp ImportTyp = TExportTyp::XML; // as lists usually come
    QString CSVFilename;
    QString XMLFilename;
    QString IniFilename;
    int ImportAction = iaAddUpdate;
    QString ImportIdentField;
    QStringList ImportOptions; // the chosen options as the run's log tells them
    bool HasCSVHeader = true;
    QString CSVLabel; // what the first line of the CSV file must begin with; empty: anything
};
