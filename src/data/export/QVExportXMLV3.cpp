/*
 * Builds the elements for teams, single runners, classes and courses. For a team, the data is read
 * first, BeginTeam opens the element, WriteRunner adds each listed runner, and class or fees
 * follow before the element is closed. A TExportContext carries the settings, the tables and the
 * one writer through these steps, so the order of calls is the order of elements. Several steps
 * read current records of the tables and therefore depend on the reads before them.
 */
#include "data/export/QVExportXMLV3.h"

#include "data/export/ClubExport.h"
#include "data/export/KatExport.h"
#include "data/race/RaceReader.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/formats/ReportValues.h"

#include <cmath>

// --- Times ---

TWKZeitFormat XMLZeitFormat(TWKZeitFormat format) {
    // A format with fractions keeps them and gains minutes and seconds. Other formats are replaced
    // by plain SSMMSS.
    return HasWKZeitFraction(format) ? static_cast<TWKZeitFormat>(format | SSMMSS) : SSMMSS;
}

// Returns date and time of day. A time after midnight gets the next date.
static QString XMLDateTimeText(const TQVWKDaten& wk, int wert, TWKZeitFormat format) {
    // `wert` counts hundredths of a second from NullZeit. With a NullZeit of 10:00 (3600000) and a
    // `wert` of 15 hours (5400000), the sum is 9000000, or 90000000 ms after midnight: 01:00 on
    // the next day.
    TWKZeit zeit = TWKZeit().Init(AddWKZeit(wert, wk.NullZeit), format);
    // Callers rely on the empty text for a missing time, since ValueIfAny then leaves out the
    // element.
    if (zeit.IsNull()) return {};
    // Changes Wert, so it must come before the milliseconds are computed from it.
    zeit.RoundTime();
    const QDateTime midnight(wk.NzDatum.date(), QTime(0, 0), Qt::UTC); // without summer time
    return DateTimeToXMLStr(midnight.addMSecs(qint64(zeit.Wert) * 10));
}

// --- Runners ---

namespace {

// Both tables are indexed by TXMLListe and must keep its order.
const char* const TeamElement[]{"TeamEntry", "TeamStart", "TeamResult"};
const char* const RunnerElement[]{"TeamEntryPerson", "TeamMemberStart", "TeamMemberResult"};

// Lives for one export. It holds references, so the caller's race data and tables must outlast it.
// Format has already been through XMLZeitFormat.
struct TExportContext {
    const TQVWKDaten& WK;
    TWKZeitFormat Format;
    const TQVExportDBs& DBs;
    TXMLWriter XML = {};
};

void WriteCourse(TExportContext& e, const TQVTeilnStExport& r) {
    const TQVBahnExport bahn = FillBahnExport(r, e.DBs);
    // Runners without a course get no Course element at all.
    if (bahn.BahnNr <= 0) return;
    e.XML.Begin("Course");
    e.XML.Value("Id", QString::number(bahn.BahnNr));
    e.XML.Value("Name", bahn.Laenge.Kombi);
    e.XML.Value("Length", QString::number(std::lround(bahn.Laenge.Km * 1000)));
    // A climb of 0 is left out, while length and number of controls are written even if they are
    // 0.
    if (bahn.Laenge.Hm > 0) e.XML.Value("Climb", QString::number(bahn.Laenge.Hm));
    e.XML.Value("NumberOfControls", QString::number(bahn.Laenge.AnzPosten));
    e.XML.End();
}

void WriteLegAndLegOrder(TExportContext& e, const TQVTeilnStExport& r, int legOrder) {
    e.XML.Value("Leg", r.OrgLNr);
    e.XML.Value("LegOrder", QString::number(legOrder));
}

// In a chasing start, returns the runner's own start. Otherwise returns the team's start, since
// handover times aren't known before the race.
int StartInStartList(TExportContext& e, const TQVTeilnExport& t, const TQVTeilnStExport& r) {
    // Zeit::Keine is larger than real times, so "<" asks whether there is a start. KatOK is tested
    // first because ReadKatOfTeam needs the team's class. If leg 3 is a restart leg, its runner
    // gets his own start, while the runner of leg 2 gets the team's, even if he has one himself.
    const bool isRestart = t.KatOK && r.XMLStart < Zeit::Keine &&
                           ReadKatOfTeam(e.DBs.TeilnDB, e.DBs.KatDB).IsRestartLeg(r.xmlOrgLNr);
    return isRestart ? r.XMLStart : t.XMLStart;
}

void WriteStart(TExportContext& e, const TQVTeilnExport& t, const TQVTeilnStExport& r,
                int legOrder) {
    e.XML.Begin("Start");
    WriteLegAndLegOrder(e, r, legOrder);
    e.XML.ValueIfAny("StartTime", XMLDateTimeText(e.WK, StartInStartList(e, t, r), e.Format));
    WriteCourse(e, r);
    e.XML.ValueIfAny("ControlCard", r.ChipNr);
    e.XML.End();
}

void WriteOverallResult(TExportContext& e, const TErgWert& gesamt) {
    e.XML.Begin("OverallResult");
    // A missing time, gap or place is left out, but the status is written in each case.
    e.XML.ValueIfAny("Time", WKZeitToSekStr(gesamt.Wert, e.Format));
    e.XML.ValueIfAny("TimeBehind", WKZeitToSekStr(gesamt.Diff, e.Format));
    e.XML.ValueIfAny("Position", IntFeldToRptStr(gesamt.Pl));
    e.XML.Value("Status", NcKenToIOFStatus(gesamt.NCKen));
    e.XML.End();
}

// Returns "Active" while the runner is on the course, otherwise "Inactive". A team that never
// started is inactive, even if a restart has given it a start.
QString StatusWithoutResult(const TExportContext& e, int start,
                            const std::optional<TErgWert>& gesamt) {
    // The start is checked before MomentAt turns it into a date and time. In a running race, a
    // start at 10:30 gives "Inactive" at 10:15 and "Active" at 10:45. A missing total doesn't
    // prevent "Active".
    const bool isOut = e.DBs.IsProvisional && start < Zeit::Keine &&
                       TRaceDay(e.WK).MomentAt(start) <= QDateTime::currentDateTime() &&
                       !(gesamt && gesamt->NCKen == Wertung::NichtAngetreten);
    return isOut ? "Active" : "Inactive";
}

void WriteResult(TExportContext& e, const TQVTeilnStExport& r, int legOrder,
                 const TXMLRunnerResult& lauf) {
    // The IOF schema prescribes the sequence of the elements in here, so a new one must go to its
    // proper place and not simply to the end.
    e.XML.Begin("Result");
    WriteLegAndLegOrder(e, r, legOrder);
    e.XML.ValueIfAny("StartTime", XMLDateTimeText(e.WK, r.XMLStart, e.Format));
    e.XML.ValueIfAny("FinishTime", XMLDateTimeText(e.WK, r.xmlZiel, e.Format));
    e.XML.ValueIfAny("Time", WKZeitToSekStr(r.xmlZeit, e.Format));
    e.XML.ValueIfAny("Position", IntFeldToRptStr(lauf.Platz), {{"type", "Leg"}});
    // Code 0 without a time means that nothing is known yet. Any other code counts as a result,
    // even without a time.
    const bool hasResult = r.xmlncKen != 0 || r.xmlZeit < Zeit::Keine;
    e.XML.Value("Status", hasResult ? NcKenToIOFStatus(r.xmlncKen)
                                    : StatusWithoutResult(e, r.XMLStart, lauf.Gesamt));
    if (lauf.Gesamt) WriteOverallResult(e, *lauf.Gesamt);
    // Exports the course only with a result, since online services must not know a fork before
    // somebody has run it.
    if (hasResult) WriteCourse(e, r);
    // The split times are finished XML lines, not a text value.
    e.XML.Lines(lauf.SplitTimes);
    e.XML.ValueIfAny("ControlCard", r.ChipNr);
    e.XML.End();
}

// Writes the current runner of TeilnStDB.
void WriteRunner(TExportContext& e, TXMLListe liste, const TQVTeilnExport& t, int legOrder,
                 const TXMLRunnerResult& lauf) {
    const TWKZeit anzeige = TWKZeit().Init(Zeit::Keine, e.Format, e.WK.NullZeit, true);
    const TQVTeilnStExport r = FillTeilnStExport(-1, anzeige, e.DBs);
    // Must be read while the runner's record is still the current one.
    const QVariant adressIdNr = e.DBs.TeilnStDB.FieldByName(TeilnSt::AdressIdNr).Value();
    e.XML.Begin(RunnerElement[liste]);
    e.XML.Lines(LoadExportXMLV3Person(r, adressIdNr, e.DBs.AdressDB));
    // In an entry, leg and card stand directly in the person's element. The other lists put them
    // into a Start or Result element, and only results use `lauf`.
    if (liste == xlEntry) {
        WriteLegAndLegOrder(e, r, legOrder);
        e.XML.ValueIfAny("ControlCard", r.ChipNr);
    } else if (liste == xlStart) {
        WriteStart(e, t, r, legOrder);
    } else {
        WriteResult(e, r, legOrder, lauf);
    }
    e.XML.End();
}

// --- Teams ---

void BeginTeam(TExportContext& e, TXMLListe liste, const TQVTeilnExport& t) {
    // Leaves the team's element open, so the caller must close it with End(). The entry number is
    // the element's own "Id" in an entry and a reference in the other lists. Club addresses go
    // only into entries.
    const bool isEntry = liste == xlEntry;
    e.XML.Begin(TeamElement[liste]);
    e.XML.ValueIfAny(isEntry ? "Id" : "EntryId", t.EntryIdNr);
    e.XML.Value("Name", GetTeamBezText(e.DBs.TeilnDB, e.DBs.ClubDB));
    e.XML.Lines(ClubXMLV3Element(e.DBs.TeilnDB.FieldByName(Teiln::ClubNr).Value(), e.DBs.ClubDB,
                                 isEntry ? e.DBs.AdressDB : nullptr));
    if (!isEntry) e.XML.ValueIfAny("BibNumber", t.StartNr);
}

void WriteAssignedFee(TExportContext& e, const QString& name, const QVariant& amount) {
    // Only a null amount is dropped here. An amount of 0 goes on to WriteFeeXMLV3.
    if (amount.isNull()) return;
    e.XML.Begin("AssignedFee");
    WriteFeeXMLV3(e.XML, "Fee", name, amount);
    e.XML.End();
}

QVariant XtraFee(const TQVTeilnExport& t, TDataSet& katDB, int runnerCount) {
    // With 5 listed runners, 3 legs and a fee of 4, there are 2 extra runners and the result is 8.
    // Without extra runners or a fee, the result is null, and WriteAssignedFee writes nothing.
    // katDB must stand on the team's class.
    const int xtraCount = runnerCount - t.AnzL.toInt();
    if (!t.KatOK || xtraCount <= 0) return {};
    const double fee = katDB.FieldByName(Kat::StartgeldXtra).AsFloat() * xtraCount;
    return fee > 0 ? QVariant(fee) : QVariant();
}

} // namespace

QString LoadExportXMLV3Teiln(TXMLListe liste, const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                             const TQVExportDBs& dbs, const TXMLRunnerResults& laeufe) {
    const TQVTeilnExport t = FillTeilnExport(idNr, TWKZeit().Init(Zeit::Keine, format), dbs);
    if (!t.TeilnOK) return {};
    TExportContext e{wk, XMLZeitFormat(format), dbs};
    BeginTeam(e, liste, t);
    const int runnerCount =
        ForEachListedTeilnSt(idNr, dbs.TeilnStDB, [&](const TTeilnStZeile& runner) {
            // For a runner missing from `laeufe`, value() gives a default result: place 0, no
            // total and no split times.
            WriteRunner(e, liste, t, runner.Order, laeufe.value(runner.IdNr));
        });
    if (liste == xlEntry) {
        e.XML.Lines(KatXMLV3Element(dbs.TeilnDB.FieldByName(Teiln::KatNr).Value(), dbs.KatDB));
    }
    // Takes the field itself and not the text in `t`, so that a null amount can be recognised.
    WriteAssignedFee(e, "Actual", dbs.TeilnDB.FieldByName(Teiln::IstStartgeld).Value());
    // Needs the number of runners, so it can't come before the loop.
    if (liste != xlEntry) WriteAssignedFee(e, "Xtra", XtraFee(t, dbs.KatDB, runnerCount));
    e.XML.End();
    return e.XML.TextWithoutLineEnd();
}

QString LoadExportXMLV3TeilnSt(const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                               const TQVExportDBs& dbs, const TXMLRunnerResult& lauf) {
    const TWKZeit anzeige = TWKZeit().Init(Zeit::Keine, format);
    const TQVTeilnStExport r = FillTeilnStExport(idNr, anzeige, dbs);
    if (!r.TeilnStOK) return {};
    // The runner's record leads to his team. This is valid only after the check of TeilnStOK,
    // since the field comes from the current record.
    const int stIdNr = dbs.TeilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
    const TQVTeilnExport t = FillTeilnExport(stIdNr, anzeige, dbs);
    if (!t.TeilnOK) return {};
    TExportContext e{wk, XMLZeitFormat(format), dbs};
    BeginTeam(e, xlResult, t);
    e.XML.Begin(RunnerElement[xlResult]);
    // Without an address number and table, the person is written without an address.
    e.XML.Lines(LoadExportXMLV3Person(r, {}, nullptr));
    WriteResult(e, r, 1, lauf);
    e.XML.End();
    e.XML.End();
    return e.XML.TextWithoutLineEnd();
}

// --- Classes and courses ---

static QString FunkpostenText(const QList<int>& codes) {
    // The codes 31 and 45 give "SplitTimeControls: 31,45". The text ends up in an XML comment
    // inside the leg's element.
    QStringList texts;
    for (const int code : codes) texts += QString::number(code);
    return "SplitTimeControls: " + texts.join(',');
}

QString LoadExportXMLV3KatExt(const TQVWKDaten& wk, const QVariant& katNr, TDataSet& katDB,
                              const TXMLFunkposten& funkposten) {
    const TOLKatExport kat = LoadKatExport(katNr, katDB);
    if (!kat.KatOK) return {};
    const auto value = [&](const QString& field) { return katDB.FieldByName(field).Value(); };
    TXMLWriter xml;
    xml.Begin("Class");
    xml.Value("Id", kat.KatNr);
    xml.Value("Name", kat.KatLang);
    xml.Value("ShortName", kat.KatKurz);
    bool hasXtra = false;
    // The limit keeps Kat::Xtra(lNr) within the legs the program supports. An empty field gives 0
    // and therefore no legs.
    const int anzL = std::min(value(Kat::AnzL).toInt(), MaxLegs);
    for (int lNr = 1; lNr <= anzL; ++lNr) {
        const bool isXtra = value(Kat::Xtra(lNr)).toBool();
        const auto codes = funkposten.find(lNr);
        // The element carries no leg number, so a reader can tell legs only by their order. That's
        // why a leg without attributes or radio controls needs its element too.
        xml.EmptyElement("Leg",
                         isXtra ? XMLAttributes{{"maxNumberOfCompetitors", "9"}} : XMLAttributes(),
                         codes == funkposten.end() ? QString() : FunkpostenText(codes->second));
        hasXtra |= isXtra;
    }
    WriteFeeXMLV3(xml, "TeamFee", "Default", value("Startgeld"));
    WriteFeeXMLV3(xml, "TeamFee", "Startfee 2", value("Startgeld2"));
    // The fee for extra runners makes sense only if at least one leg allows them.
    if (hasXtra) WriteFeeXMLV3(xml, "Fee", "Xtra", value("StartgeldXtra"));
    const QVariant start = value(Kat::StartZ1);
    const QString firstStart =
        XMLDateTimeText(wk, start.isNull() ? Zeit::Keine : start.toInt(), SSMMSSHH);
    // A class without a start time becomes Zeit::Keine above, which gives an empty text and no
    // RaceClass.
    if (!firstStart.isEmpty()) {
        xml.Begin("RaceClass");
        xml.Value("FirstStart", firstStart);
        xml.End();
    }
    xml.End();
    return xml.TextWithoutLineEnd();
}

QString LoadExportXMLV3BahnAsKat(int bahnNr, TDataSet& bahnenDB) {
    // Locate moves bahnenDB, and the name below is read from the record it has found.
    if (!bahnenDB.Locate(Bahnen::BahnNr, bahnNr)) return {};
    TXMLWriter xml;
    xml.Begin("Class");
    xml.Value("Id", QString::number(bahnNr));
    xml.Value("Name", bahnenDB.FieldByName(Bahnen::Bez).AsString());
    xml.End();
    return xml.TextWithoutLineEnd();
}
