// The preview of a report window: the captions of the columns, and below them the lines, which it
// draws from the report. While the report is built a text stands in their place.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"
#include "reports/model/ReportPreview.h"

class QScrollBar;
class TZNLabel;

class TZNReportGrid : public TGuarded<QWidget>, public IReportPreview {
public:
    explicit TZNReportGrid(QWidget* parent = nullptr);

    TZNLabel* fld_Text; // what stands there instead of the lines
    void SetTextStyle(const QColor& color, bool italic);

    void FocusView();                      // arrows and page keys scroll it then
    QScrollBar& VerticalScrollBar() const; // counts pixels; a new report begins at the top

    void SetReportWriter(TZNReportWriter* writer) override;
    void BeginUpdate(bool isLogWindow) override;
    void EndUpdate(bool isLogWindow) override;
    void LineAppended() override;
    void FirstLinesRemoved(int count) override;
    void ScrollToEnd() override;
    void LinesCleared() override;
    void SizesChanged() override;
    void Repaint() override;

protected:
    void PaintEvent(QPaintEvent* e) override;

private:
    class THeader;
    class TView;
    void ShowLines(bool show);

    THeader* header_;
    TView* view_;
};
