/*
 * Shows the stored station readings in a selection grid and writes a report line for a reading.
 * The constructor sets up both: the grid columns, and the report fields as functions that read the
 * current record of SIStationDB when they are called. BeforeWrite has to fill punchCounts_ before
 * the first line is written, because the count field just looks its number up there. AfterWrite
 * adds the total below the list.
 */
#include "finish/stations/QVRptZielSIStationen.h"

#include "data/competition/QVWKDaten.h"
#include "finish/stations/PunchRows.h"
#include "platform/system/System.h"
#include "reports/window/WithoutLabels.h"

// A board version of 3 becomes "BSF3"; a null value leaves the bare "BSF".
static QString HardwareText(const QVariant& boardVersion) {
    return "BSF" + boardVersion.toString();
}

static QString DateText(const QVariant& time) {
    return time.toDateTime().toString(GetUserLocale().ShortDateFormat);
}

// A null time converts to an invalid QDateTime, for which toString returns an empty string, so
// both parts and the whole text are empty.
static QString DateTimeText(const QVariant& time) {
    return DateText(time) + time.toDateTime().toString(" HH:mm:ss");
}

TQVRptZielSIStationenForm::TQVRptZielSIStationenForm(QWidget* owner)
    : TListForm(owner, "QVRptZielSIStationenForm",
                {.Title = "SI-Stationen", .ReportId = 5090002, .Help = 5090}) {
    HideLabels(*this);
    miExport->hide();
    miFormate->hide();
    DefineTableAuswahl(SIStation::Table, {.Key = SIStation::IdNr, .SortBy = {SIStation::IdNr}},
                       {{SIStation::IdNr, "Eingabereihenfolge", 125},
                        {SIStation::CodeNr, "Codenr", 65},
                        {SIStation::ModeId, "Funktion", 110},
                        {SIStation::Boardnumber, "Ser.-Nr.", 80},
                        {SIStation::SILesezeit, "Gelesen um", 135},
                        {SIStation::BoardVersion, "Hardware", 75},
                        {SIStation::SoftVersion, "Software", 75},
                        {SIStation::ProdDate, "Datum", 85}});
    TZNGridView& view = *tvReportAuswahl;
    ShowAsStationMode(view.Column(SIStation::ModeId));
    for (const auto& [field, format] : {std::pair(SIStation::BoardVersion, &HardwareText),
                                        {SIStation::SILesezeit, &DateTimeText},
                                        {SIStation::ProdDate, &DateText}}) {
        // The field and the formatter are captured by value, because the loop variables are gone
        // when the grid asks for a text.
        view.Column(field).OnGetDisplayText = [&view, field, format](TGridRecord row,
                                                                     QString& text) {
            text = format(view.Value(row, field));
        };
    }

    // The fields below copy this function, which holds just the form's pointer. It therefore reads
    // the record that is current at the time of the call.
    const auto value = [this](const char* field) { return SIStationDB.FieldByName(field).Value(); };
    constexpr int UnknownBoardVersion = 3;
    SetRecordTable(SIStationDB, SIStation::IdNr);
    Line(1).Add({
        {Feld::Anzahl,
         [=, this] {
             // A station without punches isn't in the hash, and value() then gives 0. Two readings
             // of the same serial number show the same count.
             return QString::number(punchCounts_.value(value(SIStation::Boardnumber).toInt()));
         }},
        {Feld::Boardnumber, Number(SIStationDB, SIStation::Boardnumber)},
        {Feld::CodeNr, Number(SIStationDB, SIStation::CodeNr)},
        {Feld::StationMode, [=] { return GetSIStationModeName(value(SIStation::ModeId).toInt()); }},
        {Feld::Lesezeit, FormattedField(SIStationDB, SIStation::SILesezeit, DateTimeText)},
        {Feld::ProdDate, FormattedField(SIStationDB, SIStation::ProdDate, DateText)},
        {Feld::Hardware,
         [=] {
             // Without a valid configuration the stored version is ignored and the report prints
             // "BSF3".
             const bool isKnown = value(SIStation::CfgValid).toBool();
             return HardwareText(isKnown ? value(SIStation::BoardVersion) : UnknownBoardVersion);
         }},
        {Feld::SoftVersion, Text(SIStationDB, SIStation::SoftVersion)},
    });
}

void TQVRptZielSIStationenForm::BeforeWrite() {
    // Without this, a second run of the report would add its punches to the counts of the first.
    punchCounts_.clear();
    for (const TStationPunch& punch : ReadStationPunches(*AktWK())) {
        ++punchCounts_[punch.Boardnumber];
    }
}

void TQVRptZielSIStationenForm::AfterWrite() {
    ReportWriter.WriteLeer();
    ReportWriter.WriteLog(MLText("Anzahl SI-Stationen") + ":  " + fld_Anz->Caption());
    ReportWriter.WriteLeer();
}
