// The base of report windows that keep a running log: lines are appended as things happen, and
// nothing ever builds them anew. F5 only reads the competition's settings again.
//
//     OpenTables(); // before each piece of work: opens those of Table(), or refreshes them
//     …
//     TReportFelder zeile(ReportWriter, 1);
//     zeile.WriteFeld(text, Feld::Text);
//     zeile.WriteList(idNr);
//     ScrollToNewestLine();
//
// Time format and status line are shown, export and label PDF hidden. A window without labels calls
// HideLabels. The tables are closed with the window.
#pragma once

#include "reports/window/ListForm.h"

class TLogForm : public TListForm {
public:
    // What stands before a message.
    static constexpr char ErrorMark[] = "*** ";
    static constexpr char RefusedMark[] = "!!! ";
    static constexpr char NoticeMark[] = "+++ ";
    static constexpr char Indent[] = "     "; // of a remark below an entry

protected:
    TLogForm(QWidget* owner, const char* name, const TListInfo& info = {});

    // A message, as it is to be read, and shown at once. Neither lets events through.
    void WriteMessage(const QString& text);
    void ScrollToNewestLine();

    // Has the window's time format from now on, and the competition's zero time.
    void SetZeitEditFormat(TZNWKZeitEdit* edit) const;

    void RefreshReport() override;
    void BeforeClose() override;

private:
    bool IsInit = true; // the log hasn't been shown yet
};
