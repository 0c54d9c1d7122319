// What the checks of the start's organisation and of the draw share: sections with a title and what
// is wrong, written in one pass.
#pragma once

#include "reports/window/ListForm.h"

class TStartCheckForm : public TListForm {
protected:
    TStartCheckForm(QWidget* owner, const char* name, const TListInfo& info);

    void WriteTitle(const QString& title); // as it is to be read; a blank line follows
    void EndSection(bool hasFaults);
    // A whole section, with lines of that layout. The title is native.
    void WriteKatsWithoutStart(const QString& title, int layout);

    TKarteiTable& KatDB = AddTable(Kat::Table);

private:
    void WriteHeaderText(const QString& text);
};
