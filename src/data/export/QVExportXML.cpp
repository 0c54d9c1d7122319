/*
 * Turns one team into one element for an entry list, a start list or a result list. The three
 * lists share the same path: the list type picks the element names from tables and switches single
 * parts on or off. The team is read first, then each listed runner is written while his record is
 * current, and an entry ends with class and date. Elements appear in the order of the calls.
 */
#include "data/export/QVExportXML.h"

#include "data/rules/XtraLNr.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/Wertung.h"
#include "framework/formats/ReportValues.h"
#include "platform/system/System.h"

#include <cmath>

namespace {

// The three tables are indexed by TXMLListe, so their order must follow that enum. The first
// RaceElement is empty because WriteRunner opens no such element for entries.
const char* const TeamElement[]{"Entry", "TeamStart", "TeamResult"};
const char* const RunnerElement[]{"TeamCompetitor", "PersonStart", "PersonResult"};
const char* const RaceElement[]{"", "Start", "Result"};

// An OK without a time means that there is no result yet. A code that Wertung::Art doesn't know is
// written as its number, and an empty ncKen counts as code 0.
QString StatusText(const QString& ncKen, const QString& zeit) {
    const int code = ncKen.toInt();
    if (code == Wertung::OK && zeit.isEmpty()) return "Inactive";
    const Wertung::TArt* const art = Wertung::Art(code);
    return art ? art->IOF2 : QString::number(code);
}

// An empty time still gives the element, with an empty Clock in it.
void WriteClock(TXMLWriter& xml, const QString& name, const QString& zeit) {
    xml.Begin(name);
    xml.Value("Clock", zeit);
    xml.End();
}

void WriteTeamResult(TXMLWriter& xml, const TQVTeilnExport& t, int platz) {
    xml.Value("StartNumber", t.StartNr);
    WriteClock(xml, "StartTime", t.Start);
    WriteClock(xml, "FinishTime", t.Ziel);
    xml.Value("Time", t.Zeit);
    xml.ValueIfAny("ResultPosition", IntFeldToRptStr(platz));
    xml.EmptyElement("TeamStatus", {{"value", StatusText(t.NCKen, t.Zeit)}});
}

void WriteCCard(TXMLWriter& xml, const QString& chipNr, const QString& chipSystem) {
    xml.Begin("CCard");
    xml.Value("CCardId", chipNr);
    xml.EmptyElement("PunchingUnitType", {{"value", chipSystem}});
    xml.End();
}

// Writes the current runner of TeilnStDB.
void WriteRunner(TXMLWriter& xml, TXMLListe liste, const TQVWKDaten& wk, const TWKZeit& anzeige,
                 const TQVExportDBs& dbs, int legOrder) {
    // The id -1 reads the current record, so nothing may move TeilnStDB between the loop's step
    // and this call.
    const TQVTeilnStExport r = FillTeilnStExport(-1, anzeige, dbs);
    const bool isEntry = liste == xlEntry;
    const QVariant adressIdNr = dbs.TeilnStDB.FieldByName(TeilnSt::AdressIdNr).Value();
    xml.Begin(RunnerElement[liste]);
    WritePersonXML(xml, r,
                   isEntry ? FillAdressExport(adressIdNr, dbs.AdressDB) : TOLAdressExport());
    // Opened for starts and results only. The End() inside the last block for these lists closes
    // it, so both conditions must stay the same.
    if (!isEntry) xml.Begin(RaceElement[liste]);
    WriteCCard(xml, r.ChipNr, wk.GetCSXMLStr());
    if (!isEntry) WriteClock(xml, "StartTime", r.Start);
    if (liste == xlResult) {
        WriteClock(xml, "FinishTime", r.Ziel);
        xml.Value("Time", r.Zeit);
        xml.EmptyElement("CompetitorStatus", {{"value", StatusText(r.NCKen, r.Zeit)}});
    }
    xml.Value("TeamSequence", r.OrgLNr);
    xml.Value("TeamOrder", QString::number(legOrder));
    if (!isEntry) {
        const TQVBahnExport bahn = FillBahnExport(r, dbs);
        if (bahn.BahnNr > 0) {
            // Kilometres become whole metres, so 5.2 gives 5200. Rounding matters because a binary
            // product can lie just below the whole number.
            xml.Value("CourseLength", QString::number(std::lround(bahn.Laenge.Km * 1000)));
        } else if (liste == xlStart) {
            xml.Value("CourseLength", QString()); // required in a start by the standard
        }
        xml.End();
    }
    xml.End();
}

void WriteEntryClassAndDate(TXMLWriter& xml, const TQVTeilnExport& t) {
    xml.Begin("EntryClass", {{"sequence", "1"}});
    xml.Value("ClassId", t.KatNr);
    xml.Value("ClassShortName", t.KatKurz);
    xml.End();
    xml.Begin("EntryDate");
    // This is the day of the export, in the user's short date format.
    xml.Value("Date", QDate::currentDate().toString(GetUserLocale().ShortDateFormat));
    xml.End();
}

} // namespace

QString LoadExportXMLTeiln(TXMLListe liste, const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                           const TQVExportDBs& dbs, int platz, const TRaceLegs* reckoned) {
    const TQVTeilnExport t =
        FillTeilnExport(idNr, TWKZeit().Init(Zeit::Keine, format), dbs, reckoned);
    if (!t.TeilnOK) return {};
    // Times of day always need hours.
    const auto withHours = static_cast<TWKZeitFormat>(format | SSMMSS);
    const TWKZeit uhrzeit = TWKZeit().Init(Zeit::Keine, withHours, wk.NullZeit, true);

    TXMLWriter xml;
    xml.Begin(TeamElement[liste]);
    // Reads the team from TeilnDB's current record, so it must come after FillTeilnExport.
    xml.Value("TeamName", GetTeamBezText(dbs.TeilnDB, dbs.ClubDB));
    if (liste == xlResult) WriteTeamResult(xml, t, platz);
    ForEachListedTeilnSt(idNr, dbs.TeilnStDB, [&](const TTeilnStZeile& runner) {
        WriteRunner(xml, liste, wk, uhrzeit, dbs, runner.Order);
    });
    if (liste == xlEntry) WriteEntryClassAndDate(xml, t);
    xml.End();
    return xml.TextWithoutLineEnd();
}
