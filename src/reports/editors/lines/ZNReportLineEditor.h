// The editor for the layout of a report line: a header with a button for the columns, and a grid.
#pragma once

#include "framework/controls/ZNButtons.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/look/StyledPanel.h"
#include "reports/editors/lines/ZNReportLineColumnGrid.h"

class TZNReportLineEditor : public TGuarded<QWidget> {
public:
    // Pass a translated caption.
    TZNReportLineEditor(const QString& caption, TReportLineColumns columns, bool editErlaubt);
    ~TZNReportLineEditor() override;

    TReportLineColumns Columns;
    void AdjustHeight(); // call it after a change of Columns

    TZNLabel* lblCaption;
    TZNButton* btnColumns;
    TZNReportLineColumnGrid* ReportLine; // gets the focus of the whole editor
    TZNLabel* ColHintPanel;

    QPoint GetColumnsMenuCoord() const;
    QPoint GetLayoutMenuCoord() const; // at the last clicked column

protected:
    void MousePressEvent(QMouseEvent*) override { setFocus(); }

private:
    void BuildHeader(const QString& caption);
    void ShowNameHint(int column);
};
