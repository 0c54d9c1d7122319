#include "framework/config/ImportHandler.h"

#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

bool TImportHandler::ReadFromIni() {
    const IniFile ini(IniFilename);
    CSVFilename = ToForwardSlashes(ini.ReadString("Import", "CSV"));
    XMLFilename = ToForwardSlashes(ini.ReadString("Import", "XML"));
    const int type = ini.ReadInteger("Import", "ImportType", int(TExportTyp::XML));
    ImportTyp = type >= 0 && type <= 3 ? TExportTyp(type) : TExportTyp::CSV;
    ImportAction = ini.ReadInteger("Import", "Action", iaAddUpdate);
    CSVLabel = ini.ReadString("Import", "CSVLabel");
    ImportIdentField = ini.ReadString("Import", "IdentField");
    ImportOptions.clear();
    for (const QString& key : ini.Keys("ImportOptions")) {
        const QString option = ini.ReadString("ImportOptions", key);
        if (!option.isEmpty()) ImportOptions += option;
    }
    return ini.Existed();
}

void TImportHandler::WriteToIni() {
    IniFile ini(IniFilename);
    ini.WriteString("Import", "CSV", ToSystemPath(CSVFilename));
    ini.WriteString("Import", "XML", ToSystemPath(XMLFilename));
    ini.WriteInteger("Import", "ImportType", static_cast<int>(ImportTyp));
    ini.WriteInteger("Import", "Action", ImportAction);
    ini.WriteString("Import", "IdentField", ImportIdentField);
    ini.WriteString("Import", "CSVLabel", CSVLabel);
    ini.EraseSection("ImportOptions");
    for (int i = 0; i < ImportOptions.size(); ++i) {
        ini.WriteString("ImportOptions", "L" + QString::number(i), ImportOptions[i]);
    }
    ini.Save();
}
