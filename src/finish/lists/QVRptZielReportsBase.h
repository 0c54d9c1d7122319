// The base of the lists of runners by the state of their result. Each opens with all runners
// selected.
#pragma once

#include "finish/lists/ZielListForm.h"

class TQVRptZielReportsBaseForm : public TZielListForm {
protected:
    TQVRptZielReportsBaseForm(QWidget* owner, const char* name, const TListInfo& info);

    void RestoreSelections() override { SelectEverybody(); }
    void AfterWrite() override;
};
