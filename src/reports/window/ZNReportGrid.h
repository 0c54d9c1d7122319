// The preview in a report window. While the report is built, a text replaces the lines.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"
#include "reports/model/ReportPreview.h"

class QScrollBar;
class TZNLabel;

class TZNReportGrid : public TGuarded<QWidget>, public IReportPreview {
public:
    explicit TZNReportGrid(QWidget* parent = nullptr);

    TZNLabel* fld_Text; // shown instead of the lines
    void SetHintTextStyle(const QColor& color, bool italic);

    void FocusView();                      // so that arrow and page keys scroll the lines
    QScrollBar& VerticalScrollBar() const; // in pixels; a new report begins at the top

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
    void ShowLinesOrText(bool showLines);

    THeader* header_;
    TView* view_;
};
