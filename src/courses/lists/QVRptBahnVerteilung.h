// The list "Bahnverteilung": each team's runners with course, combination, length and controls.
//
// It exports what the import of distributions reads: "QV0020" with a line for each runner, and
// "QV0022" with one for each team.
#pragma once

#include "courses/lists/VerteilungListForm.h"
#include "data/export/QVExport.h"
#include "data/rules/courses/StaffelKombis.h"

class TQVRptBahnVerteilungForm : public TVerteilungListForm {
public:
    explicit TQVRptBahnVerteilungForm(QWidget* owner);

    TZNMenuItem* miExportStandardFormat;
    TZNMenuItem* miExportBahnVerteilungKurz;

    void OpenTables() override;
    QString GetCSVHeader() override;
    QString GetCSVRecord(int idNr) override;
    void WriteLabelFields(int idNr) override;

protected:
    void DefineLabelFields() override;
    void AdjustColumnHeaders() override;
    void WriteRecord(int idNr, TGridRecord row) override;

private:
    void BuildExportMenu();
    const TKombiLaenge& KombiLength(int bahnNr, const TKombi& kombi);

    // TeilnStDB stands on each of the team's runners in turn.
    void ForEachLaeufer(int idNr, const std::function<void(const TLaeuferKombi&)>& work);

    // Of the runner that TeilnStDB stands on
    void WriteLaeufer();
    void WriteBahn(TReportFelder& zeile, const TBahnDef& bahn, const TKombi& kombi);
    QString GetLaeuferCSVLine(const TQVTeilnExport& team);

    const TQVExportDBs dbs_{TeilnDB, TeilnStDB, ClubDB, KatDB, &BahnTeilDB};
    bool IsExportBahnVerteilungKurz = false;
    // All since the tables were opened.
    QHash<int, TLaeuferKombis> laeufer_; // by team; who gets a map
    std::optional<TSollPosten> sollPosten_;
    std::map<std::tuple<int, QString, int>, TKombiLaenge> laengen_;
};
