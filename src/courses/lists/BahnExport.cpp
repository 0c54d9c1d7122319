#include "courses/lists/BahnExport.h"

#include "courses/rules/BahnDefs.h"
#include "data/competition/QVWKDaten.h"
#include "data/export/CSVWriter.h"
#include "data/export/QVExportCSV.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "framework/formats/ReportValues.h"

namespace {

QString BahnLine(const TDataSet& bahnenDB) {
    const auto value = [&](const char* field) { return bahnenDB.FieldByName(field).Value(); };
    return AktWK()->InitCSVLine() + CSVValueColumns({IntFeldToRptStr(value(Bahnen::BahnNr))}) +
           CSVTextColumns({value(Bahnen::Bez).toString()}) +
           CSVValueColumns({IntFeldToRptStr(value(Bahnen::StartCodeNr)),
                            IntFeldToRptStrNull(value(Bahnen::ZielStr)),
                            BoolFeldTo0X(value(Bahnen::SimpleModus)),
                            IntFeldToRptStrNull(value(Bahnen::AnzVar)),
                            IntFeldToRptStrNull(value(Bahnen::AnzTb))});
}

// "H21|" means that the class runs the course on all legs, "H21|2" only on leg 2.
QString KatLine(int bahnNr, TDataSet& katDB) {
    QStringList entries;
    for (const TKatBahnen& kat : ReadKatBahnen(katDB)) {
        const QList<int> legs = kat.LegsOn(bahnNr);
        if (!legs.isEmpty() && legs.size() == kat.AnzL()) {
            entries += kat.KatKurz + '|';
        } else {
            for (const int leg : legs) entries += kat.KatKurz + '|' + QString::number(leg);
        }
    }
    return CSVTextColumns(entries);
}

QString TeilLine(const TDataSet& bahnTeilDB) {
    const auto value = [&](const char* field) { return bahnTeilDB.FieldByName(field).Value(); };
    QStringList codes;
    for (const int codeNr : ReadQVBahnPostenFromDB(bahnTeilDB)) codes += IntFeldToRptStr(codeNr);
    codes.resize(MaxTeilPosten);
    return CSVValueColumns({IntFeldToRptStr(value(BahnTeil::BahnNr)),
                            IntFeldToRptStrNull(value(BahnTeil::TbNr)),
                            value(BahnTeil::Var).toString()}) +
           CSVTextColumns({value(BahnTeil::ImportVar).toString(),
                           FloatFeldToRptStr(value(BahnTeil::BahnKm), 3)}) +
           CSVValueColumns({IntFeldToRptStrNull(value(BahnTeil::BahnHm))}) + CSVValueColumns(codes);
}

} // namespace

QString GetBahnCSVHeader() {
    return AktWK()->InitCSVLabel("0015") + LoadExportCSVLabelBahn();
}

QString GetBahnCSVRecord(int bahnNr, TDataSet& bahnenDB, TDataSet& bahnTeilDB, TDataSet& katDB) {
    if (!bahnenDB.Locate(Bahnen::BahnNr, bahnNr)) return "???";
    QStringList lines{BahnLine(bahnenDB), KatLine(bahnNr, katDB)};
    FilterBahnTeile(bahnTeilDB, bahnNr);
    for (bahnTeilDB.First(); !bahnTeilDB.Eof(); bahnTeilDB.Next()) lines += TeilLine(bahnTeilDB);
    return (lines << "//***").join("\r\n");
}
