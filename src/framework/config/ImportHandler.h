// The settings of one import. Its dialog and its run share them through a settings file.
#pragma once

#include "framework/config/ExportTyp.h"

#include <QString>
#include <QStringList>

// What an import does with existing records. Settings files store the numbers.
enum TImportAction {
    iaNeu,       // deletes all existing records first
    iaUpdate,    // updates existing records, adds none
    iaAdd,       // keeps existing records, adds new ones
    iaAddUpdate, // updates existing records, adds new ones
    iaAddAlle,   // adds all records without looking for existing ones
};

class TImportHandler {
public:
    explicit TImportHandler(const QString& iniFilename) : IniFilename(iniFilename) {}

    bool ReadFromIni(); // false: there is no file, and the default settings are set
    void WriteToIni();  // a failure throws EFileError

    TExportTyp ImportTyp = TExportTyp::XML; // the usual format of lists
    QString CSVFilename;
    QString XMLFilename;
    QString IniFilename;
    int ImportAction = iaAddUpdate;
    QString ImportIdentField;
    QStringList ImportOptions; // texts of the chosen options, for the import's log
    bool HasCSVHeader = true;
    QString CSVLabel; // required start of the CSV file's first line; empty: any
};
