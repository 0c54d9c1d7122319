// The lists of courses: "Bahnen" with their parts and controls, and "Teilnehmerzahlen pro Bahn".
#pragma once

#include "courses/lists/BahnListForm.h"
#include "courses/rules/BahnCounts.h"

// Writes the selected courses, then their count.
class TBahnenListForm : public TBahnListForm {
protected:
    TBahnenListForm(QWidget* owner, const char* name, const QString& title, int reportId);

    virtual void WriteAktBahn(int bahnNr) = 0; // the course is the current record of BahnenDB

    void BeforeWrite() override;
    void WriteRecord(int bahnNr, TGridRecord row) override;
    void AfterWrite() override;

    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& KatDB = AddTable(Kat::Table);

private:
    int Anz = 0;
};

class TQVRptBahnBahnenForm : public TBahnenListForm {
public:
    explicit TQVRptBahnBahnenForm(QWidget* owner);

protected:
    void AdjustColumnHeaders() override;
    void WriteAktBahn(int bahnNr) override;

private:
    void WriteTeil(bool simpleModus, int anzTb);

    TKarteiTable& BahnteilDB = AddTable(BahnTeil::Table, BahnTeil::ByTbNrVar);
};

class TQVRptBahnBahnenTzForm : public TBahnenListForm {
public:
    explicit TQVRptBahnBahnenTzForm(QWidget* owner);

    TZNCheckbox* fld_MitKat;

protected:
    void BeforeWrite() override;
    void WriteAktBahn(int bahnNr) override;

private:
    void WriteCounts(int layout, const TKatAnz& count, int bahnNr);

    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table, TeilnSt::ByStLNr);
    std::optional<TBahnCounts> zahlen_;
};
