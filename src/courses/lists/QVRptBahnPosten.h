// The lists of controls, without starts and marked routes: as they are, with their visits, and with
// the courses and classes that pass them.
#pragma once

#include "courses/lists/BahnListForm.h"
#include "courses/rules/BahnZahlen.h"

class TQVRptBahnPostenForm : public TBahnListForm {
public:
    explicit TQVRptBahnPostenForm(QWidget* owner);

    void OpenTables() override;

protected:
    TQVRptBahnPostenForm(QWidget* owner, const char* name, const QString& title, int reportId);

    virtual void WritePosten(int codeNr); // PosbesDB stands on it

    void BeforeWrite() override;
    void WriteRecord(int codeNr, TGridRecord row) override;
    void AfterWrite() override;

private:
    TKarteiTable& PosbesDB = Table(PosBes::Table);
    int Anz = 0;
};

class TQVRptBahnPostenTzForm : public TQVRptBahnPostenForm {
public:
    explicit TQVRptBahnPostenTzForm(QWidget* owner);

protected:
    void BeforeWrite() override;
    void WritePosten(int codeNr) override;

private:
    TKarteiTable& KatDB = Table(Kat::Table);
    TKarteiTable& TeilnDB = Table(Teiln::Table);
    TKarteiTable& TeilnStDB = Table(TeilnSt::Table, TeilnSt::ByStLNr);
    TKarteiTable& BahnteilDB = Table(BahnTeil::Table, BahnTeil::ByTbNrVar);
    QHash<int, TPostenAnz> counts_;
};

class TQVRptBahnPostenKatForm : public TQVRptBahnPostenForm {
public:
    explicit TQVRptBahnPostenKatForm(QWidget* owner);

protected:
    void BeforeWrite() override;
    void WritePosten(int codeNr) override;

private:
    void WriteBahn(const TBahnDef& bahn);

    TKarteiTable& KatDB = Table(Kat::Table);
    TKarteiTable& BahnenDB = Table(Bahnen::Table);
    TKarteiTable& BahnteilDB = Table(BahnTeil::Table);
    TBahnDefs bahnen_;
    TKatBahnenListe kats_;
    QHash<int, QSet<int>> posten_; // of each course, in any variant
};
