// Pages with tabs, and tabs alone.
//
// Captions of tabs are translated by who sets them.
#pragma once

#include "framework/controls/ZNControlsBase.h"
#include "framework/controls/forms/GuardedWidget.h"

// The tabs alone, such as those over the levels of a grid.
class TZNWorkTab : public TGuarded<QTabBar> {
public:
    explicit TZNWorkTab(QWidget* parent = nullptr);

    // Use this one: Qt's forgets to lay the tabs out when it is told twice.
    void SetTabVisible(int index, bool visible);

protected:
    QSize tabSizeHint(int index) const override;
    void PaintEvent(QPaintEvent* e) override;
    bool EventFilter(QObject* watched, QEvent* e) override;

private:
    TZNState TabState(int index) const;
};

class TZNPageControl : public TGuarded<QTabWidget> {
public:
    explicit TZNPageControl(QWidget* parent = nullptr);

protected:
    void PaintEvent(QPaintEvent* e) override;
};
