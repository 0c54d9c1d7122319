// What the runs that import classes into a competition and into an archive share: finding the
// class, its number, names and type, and the protocol. A class that is found by its short name and
// gets another number takes its teams or runners along. "Loeschen und neu erzeugen" deletes those
// that have none; the others stay, and are changed by their line.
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

    virtual void CheckKat(const TImportLine& line) const {} // may refuse it
    // All other fields, into the record being edited; that has its number and names already.
    virtual void SetKatFields(const TImportLine& line) = 0;
    virtual void RenumberMembers(int from, int to);
    // A new class gets all fields of its line.
    bool MustWriteField(const TImportLine& line, int field) const {
        return KatDB.State() == dsInsert || line.IsStated(field);
    }

    // --- Deleting ---

    QList<int> UnusedKats();  // without those of the program's own
    virtual void DeleteKat(); // that KatDB stands on; it has no members

    TKarteiTable& KatDB;
    TKarteiTable& KatTypDB;
    TKarteiTable& TeilnDB; // in the order of the classes

private:
    TKatKey ParseKatKey(const TImportLine& line) const;
    QSet<int> KatNrsOfFile() const;
    QString KatText(); // "12 H21 Herren" of the class that KatDB stands on

    const TKatTables tables_;

    // Of the present run.
    std::optional<TKatMatch> match_;
    QStringList neuKatTypList;
    QStringList KatKurzFehlerList; // classes that are stored under other names
    QStringList KatNrLost;         // numbers that members have, and no class
};
