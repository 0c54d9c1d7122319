// Base of the lists that check the start times and the draw. Each lists its errors in sections.
#pragma once

#include "reports/window/ListForm.h"

class TStartCheckForm : public TListForm {
protected:
    TStartCheckForm(QWidget* owner, const char* name, const TListInfo& info);

    void WriteTitle(const QString& title); // already translated; a blank line follows
    void EndSection(bool hasFaults);
    // Writes a section with lines of this layout. Translates the title.
    void WriteKatsWithoutStart(const QString& title, int layout);

    TKarteiTable& KatDB = AddTable(Kat::Table);

private:
    void WriteHeaderText(const QString& text);
};
