// The list "Startgelder nach Vereinen": for each club a statement with its teams and its bill, then
// a page with the totals. Each club has one receipt and one exported record.
#pragma once

#include "entries/lists/QVRptMldMeldungenClubs.h"
#include "entries/lists/Quittungen.h"

class TQVRptMldStartgeldClubsForm : public TQVRptMldMeldungenClubsForm {
public:
    explicit TQVRptMldStartgeldClubsForm(QWidget* owner);

    TLeereQuittungen Quittungen{*this};

    QString GetCSVHeader() override;
    QString GetCSVRecord(int clubNr) override;
    void WriteLabels() override;
    void WriteLabelFields(int clubNr) override;

protected:
    void DefineLabelFields() override;
    void BeforeWrite() override;
    void WriteRecord(int clubNr, TGridRecord row) override;
    void WriteTeamLine(TReportFelder& zeile, const TMldStaffel& staffel, int lfdNr) override;
    void AfterWrite() override;

private:
    // `number` is the number of a special fee, or 0.
    void WriteSummaryLine(const QString& text, std::optional<TCents> betrag, int number = 0);

    TRechnung gesamt_; // of all listed clubs
};
