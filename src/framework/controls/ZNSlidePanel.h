// The panel at an edge of a window that opens to its size and closes to a strip, such as the
// settings of a work window. People open and close it by its header and drag its inner border.
//
// It lies at the edge of a Qt layout and gives itself its width or height there.
#pragma once

#include "framework/controls/ZNPanels.h"

class TZNSlidePanel : public TZNFoldPanel {
public:
    explicit TZNSlidePanel(Qt::Edge placement, QWidget* parent = nullptr);

    TEvent<> OnResizeFinished; // by the user

    // The width of an open panel at the left or right, the height of one above or below. It stays
    // within the limits.
    void SetOpenedSize(int size);
    int OpenedSize() const;
    void SetOpenedLimits(int min, int max);
    int MinOpenedSize() const { return minOpened_; }

    void SetShowSlideButton(bool show); // without one only program code opens and closes it

    // In the section that bears the panel's object name. What is missing there is open, and 200
    // wide or high.
    void ReadFromIni(const QString& iniFileName);
    void WriteToIni(const QString& iniFileName) const; // a failure raises EFileError

protected:
    void UpdateLayout() override;
    TArrowDirection ArrowDirection() const override;
    int CaptionAngle() const override;
    void PaintEvent(QPaintEvent* e) override;

private:
    class TGrip;

    bool IsAtSide() const { return placement_ == Qt::LeftEdge || placement_ == Qt::RightEdge; }
    void DragTo(QPoint global);

    const Qt::Edge placement_;
    TGrip* grip_;
    QSize opened_{200, 200}; // the file keeps both
    int minOpened_ = 100;
    int maxOpened_ = QWIDGETSIZE_MAX;
};

// The panel with the settings at the left of work and report windows.
TZNSlidePanel* CreateSettingsPanel(const char* name, QWidget* parent);
constexpr int SlideHeaderHeight = 25; // of all slide panels in these windows
