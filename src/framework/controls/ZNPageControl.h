// Pages with tabs, and tab bars without pages. Translate captions before setting them.
#pragma once

#include "framework/controls/ZNControlsBase.h"
#include "framework/controls/forms/GuardedWidget.h"

// A tab bar without pages, such as the one that switches between a grid's views.
class TZNWorkTab : public TGuarded<QTabBar> {
public:
    explicit TZNWorkTab(QWidget* parent = nullptr);

    // Call this instead of setTabVisible(), which fails to arrange the tabs if the value doesn't
    // change.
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
