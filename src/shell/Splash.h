// What is seen while the program starts, above everything but its dialogs. It frees itself.
#pragma once

#include "framework/controls/look/StyledPanel.h"

class TSplashForm : public TZNStyledPanel {
public:
    TSplashForm(); // on the screen on which the main window was last closed

    // The program is ready. A fast one leaves people a moment to read; they can work meanwhile.
    void Finish();

protected:
    void MousePressEvent(QMouseEvent* e) override; // it can be moved

private:
    void CenterOnScreen();

    QElapsedTimer shown_;
    QTimer dialogTimer_;
};

// The main window writes where it is; the splash window of the next start reads it.
void SaveSplashPos(const QWidget* mainForm);
