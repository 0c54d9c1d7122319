// The splash window, which is shown while the program starts. It deletes itself.
#pragma once

#include "framework/controls/look/StyledPanel.h"

class TSplashForm : public TZNStyledPanel {
public:
    TSplashForm(); // shown on the screen where the main window was last closed

    // Call it when the program is ready. After a fast start, the window stays for a moment.
    void Finish();

protected:
    void MousePressEvent(QMouseEvent* e) override; // moves the window

private:
    void CenterOnScreen();

    QElapsedTimer shown_;
    QTimer dialogTimer_;
};

// Stores the position for the splash window of the next start.
void SaveSplashPos(const QWidget* mainForm);
