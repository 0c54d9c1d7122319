// A panel at the edge of a window, such as the settings of a work window. The user opens and closes
// it with its header, and drags its inner border to resize it.
//
// Add the panel to the edge of a Qt layout. It sets its own width or height there.
#pragma once

#include "framework/controls/ZNPanels.h"

class TZNSlidePanel : public TZNFoldPanel {
public:
    explicit TZNSlidePanel(Qt::Edge placement, QWidget* parent = nullptr);

    TEvent<> OnResizeFinished;

    // The width of an open panel at the left or right edge, or the height of one at the top or
    // bottom. Always within the limits.
    void SetOpenedSize(int size);
    int OpenedSize() const;
    void SetOpenedLimits(int min, int max);
    int MinOpenedSize() const { return minOpened_; }

    // Without the button, only the program opens and closes the panel.
    void SetShowSlideButton(bool show);

    // The panel's object name is the section in the settings file. By default, the panel is open
    // and 200 pixels wide or high.
    void ReadFromIni(const QString& iniFileName);
    void WriteToIni(const QString& iniFileName) const; // a failure throws EFileError

protected:
    void UpdateSizeLimits() override;
    TArrowDirection ArrowDirection() const override;
    int CaptionAngle() const override;
    void PaintEvent(QPaintEvent* e) override;

private:
    class TGrip;

    bool IsAtSide() const { return placement_ == Qt::LeftEdge || placement_ == Qt::RightEdge; }
    void DragEdgeTo(QPoint global);

    const Qt::Edge placement_;
    TGrip* grip_;
    QSize opened_{200, 200}; // the settings file stores width and height
    int minOpened_ = 100;
    int maxOpened_ = QWIDGETSIZE_MAX;
};

// The panel with the settings at the left of work and report windows.
TZNSlidePanel* CreateSettingsPanel(const char* name, QWidget* parent);
constexpr int SlideHeaderHeight = 25; // for all slide panels in these windows
