// The list "Bahnverteilung": each team's runners with course, forking, length and controls.
//
// The CSV export can be imported again, see import/VerteilungImport.h.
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

    // While `work` runs, the runner is the current record of TeilnStDB.
    void ForEachLaeufer(int stIdNr, const std::function<void(const TLaeuferKombi&)>& work);

    // Write the current runner of TeilnStDB.
    void WriteLaeufer();
    void WriteBahn(TReportFelder& zeile, const TBahnDef& bahn, const TKombi& kombi);
    QString CurrentLaeuferCSVLine(const TQVTeilnExport& team);

    const TQVExportDBs dbs_{TeilnDB, TeilnStDB, ClubDB, KatDB, &BahnTeilDB};
    bool IsExportBahnVerteilungKurz = false;
    // Caches, renewed by OpenTables().
    QHash<int, TLaeuferKombis> laeufer_; // runners who get a map, by team
    std::optional<TSollPosten> sollPosten_;
    std::map<std::tuple<int, QString, int>, TKombiLaenge> laengen_;
};
