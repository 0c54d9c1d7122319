// The control that shows a report, with one row for each line.
#pragma once

class TZNReportWriter;

class IReportPreview {
public:
    virtual ~IReportPreview() = default;

    // Sets the report to show, or nullptr when the report is destroyed.
    virtual void SetReportWriter(TZNReportWriter* writer) = 0;

    // The report is built between these two calls, which process events. Meanwhile a log window
    // shows each new line, and any other preview only a text such as "Aktualisiere...".
    virtual void BeginUpdate(bool isLogWindow) = 0;
    virtual void EndUpdate(bool isLogWindow) = 0;

    // Called for every new line of a log window, so it must be quick. ScrollToEnd makes the lines
    // visible.
    virtual void LineAppended() = 0;
    virtual void FirstLinesRemoved(int count) = 0;
    virtual void ScrollToEnd() = 0;

    virtual void LinesCleared() = 0;
    // Called after CalcSizes, and when a line is wider than all before.
    virtual void SizesChanged() = 0;
    virtual void Repaint() = 0;
};
