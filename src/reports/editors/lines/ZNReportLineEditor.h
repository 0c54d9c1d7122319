// One line layout in the editor: a strip with its title and the button for its list of columns,
// above the grid of the columns.
#pragma once

#include "framework/controls/ZNButtons.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/look/StyledPanel.h"
#include "reports/editors/lines/ZNReportLineColumnGrid.h"

class TZNReportLineEditor : public TGuarded<QWidget> {
public:
    // The caption is shown as it is.
    TZNReportLineEditor(const QString& caption, TReportLineColumns columns, bool editErlaubt);
    ~TZNReportLineEditor() override;

    TReportLineColumns Columns;
    void AdjustHeight(); // shows a change of them

    TZNLabel* lblCaption;
    TZNButton* btnColumns;
    TZNReportLineColumnGrid* ReportLine; // has the focus for the whole editor
    TZNLabel* ColHintPanel;

    // Where the window's menus open.
    QPoint GetColumnsMenuCoord() const;
    QPoint GetLayoutMenuCoord() const; // at the last clicked column

protected:
    void MousePressEvent(QMouseEvent*) override { setFocus(); }

private:
    void BuildHeader(const QString& caption);
    void ShowNameHint(int column);
};
