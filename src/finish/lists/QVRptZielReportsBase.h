// The base of the lists that show who has a result and who doesn't. Each list opens with all
// runners selected.
#pragma once

#include "finish/lists/ZielListForm.h"

class TQVRptZielReportsBaseForm : public TZielListForm {
protected:
    TQVRptZielReportsBaseForm(QWidget* owner, const char* name, const TListInfo& info);

    void RestoreSelections() override { SelectEverybody(); }
    void AfterWrite() override;
};
