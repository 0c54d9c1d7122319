// The list "Startgelder nach Staffeln": a line for each team, then one bill for all teams. The
// printed labels are receipts.
#pragma once

#include "entries/lists/QVRptMldMeldungenTeilnehmer.h"
#include "entries/lists/Quittungen.h"

class TQVRptMldStartgeldTeilnehmerForm : public TQVRptMldMeldungenTeilnehmerForm {
public:
    explicit TQVRptMldStartgeldTeilnehmerForm(QWidget* owner);

    TLeereQuittungen Quittungen{*this};

    QString GetCSVHeader() override;
    QString GetCSVRecord(int idNr) override;
    void WriteLabels() override;
    void WriteLabelFields(int idNr) override;

protected:
    void DefineLabelFields() override;
    void BeforeWrite() override { gesamt_ = {}; }
    void WriteTeamLine(TReportFelder& zeile, const TMldStaffel& staffel, int lfdNr) override;
    void AfterWrite() override;

private:
    TRechnung gesamt_; // of all listed teams
};
