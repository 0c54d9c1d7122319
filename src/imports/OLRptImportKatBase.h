// The base class of the windows that import classes into a competition or an archive. It writes the
// number, names and type of each class. If a class gets another number, its teams or runners get it
// too. The option "Loeschen und neu erzeugen" deletes only unused classes, and updates the others.
#pragma once

#include "imports/KatMatch.h"
#include "imports/NumberedRecords.h"
#include "imports/OLRptImportBase.h"

class TOLRptImportKatBaseForm : public TOLRptImportBaseForm {
protected:
    struct TKatTables {
        const char* Kategorien;
        const char* Typen;
        const char* Members; // table of teams or runners, indexed by class
        TInitRecord InitKat;
        int TypField; // field of a line with the class type
    };
    TOLRptImportKatBaseForm(QWidget* owner, const char* name, const TImportInfo& info,
                            const TKatTables& tables);

    void InitImport() override;
    TVerluste CountRecordsToDelete() override;
    bool AcceptFile() override;
    void BeforeImport() override;
    void ImportLine(const TImportLine& line) override;
    void AfterImport() override;
    void WriteTotals() override;
    void WriteWarnings() override;
    QString AdviceFor(const QString& reason) const override {
        return reason == "Kategorie unbekannt" ? AddMissingText : QString();
    }

    // --- For each line, in this order ---

    virtual void CheckKat(const TImportLine& line) const {} // calls Reject() to refuse the line
    // Writes the line's values to the class being edited, except its number and names, which are
    // set already.
    virtual void SetKatFields(const TImportLine& line) = 0;
    virtual void MoveMembersToKatNr(int from, int to);
    // Returns true for all fields of a new class.
    bool MustWriteField(const TImportLine& line, int field) const {
        return KatDB.State() == dsInsert || line.OverwritesField(field);
    }

    // --- Deleting ---

    QList<int> KatsWithoutMembers(); // without teams or runners; excludes the reserve class
    virtual void DeleteKat();        // deletes KatDB's current record, which has no members

    TKarteiTable& KatDB;
    TKarteiTable& KatTypDB;
    TKarteiTable& TeilnDB; // sorted by class

private:
    TKatKey ParseKatKeyOrReject(const TImportLine& line) const;
    QSet<int> KatNrsOfFile() const;
    QString KatText(); // "12 H21 Herren", of KatDB's current record

    const TKatTables tables_;

    // State of the run:
    std::optional<TKatMatch> match_;
    QStringList neuKatTypList;
    QStringList KatKurzFehlerList; // classes whose stored name differs from the file
    QStringList KatNrLost;         // class numbers of teams or runners for which no class exists
};
