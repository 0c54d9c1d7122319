// What the runs that import classes into a competition and into an archive share: finding the
// class, its number, names and type, and the protocol. A class that is found by its short name and
// gets another number takes its teams or runners along.
#pragma once

#include "imports/KatMatch.h"
#include "imports/NumberedRecords.h"
#include "imports/OLRptImportBase.h"

class TOLRptImportKatBaseForm : public TOLRptImportBaseForm {
protected:
    struct TKatTables {
        const char* Kategorien;
        const char* Typen;
        const char* Members; // teams or runners, with an index of their class
        TInitRecord InitKat;
        int TypField; // of a line
    };
    TOLRptImportKatBaseForm(QWidget* owner, const char* name, const TImportInfo& info,
                            const TKatTables& tables);

    void InitImport() override;
    bool AcceptFile() override;
    void BeforeImport() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;

    // --- For each line, in this order ---

    virtual void CheckKat(const TImportLine& line) const {} // may refuse it
    // All other fields, into the record being edited; that has its number and names already.
    virtual void SetKatFields(const TImportLine& line) = 0;
    virtual void MoveMembers(int from, int to);
    // An XML list leaves empty what it doesn't state, and a class that is there keeps it. In a CSV
    // line an empty field empties that of the class.
    bool IsStated(const TImportLine& line, int field) const;

    TKarteiTable& KatDB;
    TKarteiTable& KatTypDB;
    TKarteiTable& TeilnDB; // in the order of the classes

private:
    TKatKey CheckedKey(const TImportLine& line) const;

    const TKatTables tables_;

    // Of the present run.
    QStringList neuKatTypList;
    QStringList KatKurzFehlerList; // classes that are stored under other names
    QStringList KatNrLost;         // numbers that members have, and no class
};
