// The list "Kategorien": the classes with their legs and fees.
#pragma once

#include "reports/window/BaseReport.h"
#include "tables/engine/KarteiTable.h"

class TQVRptMldKategorienForm : public TBaseReportForm {
public:
    explicit TQVRptMldKategorienForm(QWidget* owner);

    void OpenTables() override;
    void CloseTables() override;
    QString GetCSVHeader() override;
    QString GetCSVRecord(int katNr) override;
    void WriteLabelFields(int katNr) override;

protected:
    void InitForm() override;
    void DefineLabelFields() override;
    void LinkTables() override;
    void FillAuswahl() override;
    void CloseAuswahl() override;
    void WriteRecord(int katNr, TGridRecord row) override;

private:
    bool LoadKat(ILabelFields& felder, int katNr, bool asCurrency);
    // Of the class that KatDB stands on
    QString GetKatTypText();
    QString GetXtraText(); // the legs with extra runners: "1,3"

    TKarteiTable AuswKatDB{{}, "Kat"};
    TKarteiTable KatDB{{}, "Kat"};
    TKarteiTable KatTypDB{{}, "KatTyp"};
};
