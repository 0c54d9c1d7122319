// What the overviews of the start's organisation and of the draw share: one line for each selected
// class, in groups as long as the selection is sorted by start time first.
#pragma once

#include "reports/window/ListForm.h"
#include "startlists/rules/StartData.h"

class TStartPlanListForm : public TListForm {
protected:
    // The column stands in the selection between the names and the type of the class.
    TStartPlanListForm(QWidget* owner, const char* name, const TListInfo& info,
                       const TGridColumnDef& ownColumn);

    virtual void AfterKatLine() {}                       // behind each line of a group
    virtual void AfterGroup() {}                         // behind its last one
    const TStartKat& AktKat() const { return *aktKat_; } // whose line is being written

    void FillAuswahl() override;
    void BeforeWrite() override;
    void WriteRecord(int katNr, TGridRecord row) override;
    void AfterWrite() override;
    TZNGridColumn* GetZeitColumn() override;

    // The texts of a table by its numbers.
    QHash<int, QString> ReadNames(const QString& tableName, const QString& key,
                                  const QString& text);

    TKarteiTable& KatDB = AddTable(Kat::Table);

private:
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& KatTypDB = AddTable(KatTyp::Table);
    QHash<int, QString> typNames_; // for the selection
    TStartData startData_;
    const TStartKat* aktKat_ = nullptr;
    bool IsStartZReport = false;
    std::optional<int> aktStartZ; // of the group being written
};
