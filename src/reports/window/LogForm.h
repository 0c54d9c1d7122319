// The base class of report windows that show a log. Lines are appended as events happen. F5 only
// reads the competition's settings again.
//
//     OpenTables(); // before each piece of work: opens or refreshes the tables
//     …
//     TReportFelder zeile(ReportWriter, 1);
//     zeile.WriteFeld(text, Feld::Text);
//     zeile.WriteList(idNr);
//     ScrollToNewestLine();
//
// A window without labels calls HideLabels. The tables are closed with the window.
#pragma once

#include "reports/window/ListForm.h"

class TLogForm : public TListForm {
public:
    // Marks at the beginning of messages.
    static constexpr char ErrorMark[] = "*** ";
    static constexpr char RefusedMark[] = "!!! ";
    static constexpr char NoticeMark[] = "+++ ";
    static constexpr char Indent[] = "     "; // for a remark below an entry

protected:
    TLogForm(QWidget* owner, const char* name, const TListInfo& info = {});

    // Appends a translated message and shows it at once. Doesn't process events.
    void WriteMessage(const QString& text);
    void ScrollToNewestLine();

    // Sets the edit to the window's time format and the competition's zero time.
    void SetZeitEditFormat(TZNWKZeitEdit* edit) const;

    void RefreshReport() override;
    void BeforeClose() override;

private:
    bool IsInit = true; // the log hasn't been shown yet
};
