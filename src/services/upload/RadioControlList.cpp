#include "services/upload/RadioControlList.h"

#include "data/export/XMLWriter.h"
#include "data/schema/FieldNames.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "tables/dataset/Dataset.h"

#include <map>

namespace {

constexpr char Root[] = "RadioControlList";

QString PrologAndRootStartTag(const QString& schema) {
    return QString("<?xml version=\"1.0\" encoding=\"utf-8\"?>\r\n"
                   " <%1 xmlns=\"%2\"\r\n"
                   " xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\" apiVersion=\"1.0\"\r\n"
                   " createTime=\"%3\"\r\n"
                   " creator=\"Tessarivandel %4\">\r\n")
        .arg(Root, XMLEscape(schema), DateTimeToXMLStr(QDateTime::currentDateTime()),
             XMLEscape(GetAppVersionText()));
}

void WriteControlsAndMoveToNextKat(TXMLWriter& xml, TDataSet& spKatDB) {
    const auto number = [&](const char* field) { return spKatDB.FieldByName(field).AsInteger(); };
    std::map<std::pair<int, int>, QString> texts; // a duplicate control gets the first text
    xml.Begin("RadioControls");
    for (const int katNr = number(SpKat::KatNr); !spKatDB.Eof() && number(SpKat::KatNr) == katNr;
         spKatDB.Next()) {
        const int lNr = number(SpKat::LNr), codeNr = number(SpKat::CodeNr);
        texts.try_emplace({lNr, codeNr}, spKatDB.FieldByName(SpKat::Text).AsString());
        xml.Begin("RadioControlStation");
        xml.Value("ControlCode", QString::number(codeNr));
        xml.Value("LegNo", QString::number(lNr));
        xml.Value("Description", texts[{lNr, codeNr}]);
        xml.End();
    }
    xml.End();
}

} // namespace

QString RadioControlListXML(TDataSet& spKatDB, TDataSet& katDB, const QString& schema) {
    TXMLWriter xml;
    for (spKatDB.First(); !spKatDB.Eof();) {
        const int katNr = spKatDB.FieldByName(SpKat::KatNr).AsInteger();
        if (katNr <= 0 || !katDB.Locate(Kat::KatNr, katNr)) {
            spKatDB.Next();
            continue;
        }
        xml.Begin("Class");
        xml.Value("Id", QString::number(katNr));
        xml.Value("ShortName", katDB.FieldByName(Kat::KatKurz).AsString());
        WriteControlsAndMoveToNextKat(xml, spKatDB);
        xml.End();
    }
    return PrologAndRootStartTag(schema) + xml.Text() + XMLRootEndTag(Root) + "\r\n";
}

QString RadioXMLNamespace(const QString& service) {
    return IniFile(ProgramFolder() + "defaults.ini").ReadString("RadioControlSchemas", service);
}
