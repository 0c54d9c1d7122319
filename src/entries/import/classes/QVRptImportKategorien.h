// Imports classes from a file of the layout "QV0003_V12" or an IOF XML list. Then adjusts all teams
// to the legs of their class.
#pragma once

#include "data/schema/FieldNames.h"
#include "imports/OLRptImportKatBase.h"

#include <set>

class TQVRptImportKategorienForm : public TOLRptImportKatBaseForm {
public:
    explicit TQVRptImportKategorienForm(QWidget* owner);

protected:
    TQVRptImportKategorienForm(QWidget* owner, const char* name, const TImportInfo& info);

    TVerluste CountRecordsToDelete() override; // includes the radio controls of deleted classes
    void InitImport() override;
    QString GetExportCSVColumns() const override;
    std::unique_ptr<TXMLImport> CreateXMLImport() override;
    void DeleteKat() override;
    void CheckKat(const TImportLine& line) const override;
    void SetKatFields(const TImportLine& line) override;
    void MoveMembersToKatNr(int from, int to) override;
    void AfterImport() override;
    void WriteWarnings() override;

private:
    struct TLegs {
        int AnzL = 0;
        std::set<int> Xtra; // legs with extra runners
        bool operator==(const TLegs&) const = default;
    };
    TLegs LegsOfKat() const;
    TLegs LegsOfTeam() const;
    TLegs LegsOfLine(const TImportLine& line, TLegs former) const;
    TLegs AddFormerLegsIfOccupied(TLegs legs);
    void SetOrKeepFee(const char* tableField, const TImportLine& line, int lineField);

    TKarteiTable& TeilnStDB = Tables.Add(TeilnSt::Table, tuRead, TeilnSt::ByStLNr);
    TKarteiTable& SpKatDB = Tables.Add(SpKat::Table, tuShared, SpKat::ByKatNr);

    // State of the import:
    QStringList KeptStreckenList, KeptStartgeldList, NewStartgeldList;
    QStringList KatNrAnzL; // classes whose teams were adjusted
    int TeilnNeuAnzL = 0;  // number of these teams
};
