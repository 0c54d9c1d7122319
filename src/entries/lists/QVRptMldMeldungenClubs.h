// The list "Meldungen nach Vereinen", which can be mailed to each club.
#pragma once

#include "entries/lists/QVRptMldMeldungenBase.h"

class TQVRptMldMeldungenClubsForm : public TQVRptMldMeldungenBaseForm {
public:
    explicit TQVRptMldMeldungenClubsForm(QWidget* owner);

    // IOF XML 2.0.3 groups the teams by club. IOF XML 3.0 has no groups.
    void InitXMLExport() override;
    QString WriteXMLRecord(int idNr) override;
    QString WriteXMLGroup(int clubNr) override;

protected:
    TQVRptMldMeldungenClubsForm(QWidget* owner, const char* name, const TMldListe& liste);

    void WriteRecord(int clubNr, TGridRecord row) override;
    TReportFelder BuildClubHeader(const TMldClub& club);

private:
    bool IsXML3() const { return ReportWriter.ExportTyp == TExportTyp::XML3; }
};
