// Base of the overviews of start times and bib numbers, with a line for each selected class. If
// the selection is sorted by start time, classes with the same time form a group.
#pragma once

#include "reports/window/ListForm.h"
#include "startlists/rules/StartData.h"

class TStartPlanListForm : public TListForm {
protected:
    // The list in which the user selects classes shows ownColumn between the class's names and its
    // type.
    TStartPlanListForm(QWidget* owner, const char* name, const TListInfo& info,
                       const TGridColumnDef& ownColumn);

    virtual void AfterKatLine() {}                       // called after each line of a group
    virtual void AfterGroup() {}                         // called after the last line of a group
    const TStartKat& AktKat() const { return *aktKat_; } // the class whose line is being written

    void FillAuswahl() override;
    void BeforeWrite() override;
    void WriteRecord(int katNr, TGridRecord row) override;
    void AfterWrite() override;
    TZNGridColumn* GetZeitColumn() override;

    // Returns the contents of the field `text` in all records, by the field `key`.
    QHash<int, QString> ReadNames(const QString& tableName, const QString& key,
                                  const QString& text);

    TKarteiTable& KatDB = AddTable(Kat::Table);

private:
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& KatTypDB = AddTable(KatTyp::Table);
    QHash<int, QString> typNames_; // class types, for the selection
    TStartData startData_;
    const TStartKat* aktKat_ = nullptr;
    bool IsStartZReport = false;
    std::optional<int> aktStartZ; // of the group being written
};
