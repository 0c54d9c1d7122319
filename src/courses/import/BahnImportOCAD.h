// Imports courses and their distribution from OCAD's text export, which has a line for each runner:
//
//     ;;101.2;4.250;120;S1;0.300;31;0.410;32;0.150;F1
//
// Each class gets a course in simple mode, with a variant for each different list of controls.
#pragma once

#include "courses/import/BahnImport.h"
#include "courses/import/ImportStaffeln.h"

class TBahnImportOCAD : public TBahnImport {
public:
    explicit TBahnImportOCAD(const TBahnImportContext& context)
        : TBahnImport(context), staffeln_(DBs) {}

    void CheckRecord(const TImportLine& first) override;
    void ImportRecord(const TRecord& record) override;

private:
    struct TStaffelLeg {
        TImportStaffeln::TStaffel* Staffel = nullptr;
        int Leg = 0;
    };
    // Increments `unknown` if the runner doesn't exist.
    TStaffelLeg FindLaeuferOrReject(const TImportLine& line, int& unknown);
    bool LocateAndCheckBahn(const TStaffelLeg& laeufer); // false if the class needs a new course
    void ImportBahn(const TImportLine& line, const QString& ziel, const TStaffelLeg& laeufer);
    int ImportVariante(const TImportLine& line, const QList<int>& posten);

    TImportStaffeln staffeln_;
};
