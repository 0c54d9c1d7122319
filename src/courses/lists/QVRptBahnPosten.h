// Three lists of controls, without starts and marked routes: plain, with the number of visits, and
// with the courses and classes that visit each control.
#pragma once

#include "courses/lists/BahnListForm.h"
#include "courses/rules/BahnCounts.h"

class TQVRptBahnPostenForm : public TBahnListForm {
public:
    explicit TQVRptBahnPostenForm(QWidget* owner);

    void OpenTables() override;

protected:
    TQVRptBahnPostenForm(QWidget* owner, const char* name, const QString& title, int reportId);

    virtual void WritePosten(int codeNr); // the control is the current record of PosbesDB

    void BeforeWrite() override;
    void WriteRecord(int codeNr, TGridRecord row) override;
    void AfterWrite() override;

private:
    TKarteiTable& PosbesDB = AddTable(PosBes::Table);
    int Anz = 0;
};

class TQVRptBahnPostenTzForm : public TQVRptBahnPostenForm {
public:
    explicit TQVRptBahnPostenTzForm(QWidget* owner);

protected:
    void BeforeWrite() override;
    void WritePosten(int codeNr) override;

private:
    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table, TeilnSt::ByStLNr);
    TKarteiTable& BahnteilDB = AddTable(BahnTeil::Table, BahnTeil::ByTbNrVar);
    QHash<int, TPostenAnz> counts_;
};

class TQVRptBahnPostenKatForm : public TQVRptBahnPostenForm {
public:
    explicit TQVRptBahnPostenKatForm(QWidget* owner);

protected:
    void BeforeWrite() override;
    void WritePosten(int codeNr) override;

private:
    void WriteBahnAndKats(const TBahnDef& bahn);

    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnteilDB = AddTable(BahnTeil::Table);
    TBahnDefs bahnen_;
    TKatBahnenListe kats_;
    QHash<int, QSet<int>> posten_; // controls of all variants, by course
};
