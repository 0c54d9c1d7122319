// What a report needs of the control that shows it. The control has one row for each line of the
// report and draws it from there; it keeps no texts of its own.
#pragma once

class TZNReportWriter;

class IReportPreview {
public:
    virtual ~IReportPreview() = default;

    // The report that is shown from now on; null when it goes.
    virtual void SetReportWriter(TZNReportWriter* writer) = 0;

    // Between the two the report is built. A log window stays visible and grows line by line; any
    // other preview shows its caption instead of the lines until EndUpdate. Both let events
    // through.
    virtual void BeginUpdate(bool isLogWindow) = 0;
    virtual void EndUpdate(bool isLogWindow) = 0;

    // In log windows, for every line: must be quick. The last one is to be seen after ScrollToEnd.
    virtual void LineAppended() = 0;
    virtual void FirstLinesRemoved(int count) = 0;
    virtual void ScrollToEnd() = 0;

    virtual void LinesCleared() = 0;
    // CalcSizes ran, or a line was wider than all before: take maxZeilenBreite and HeaderHeight.
    virtual void SizesChanged() = 0;
    virtual void Repaint() = 0; // captions and lines
};
