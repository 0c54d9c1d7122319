// The splash window, which is shown while the program starts, above all windows except its dialogs.
// It deletes itself.
#pragma once

#include "framework/controls/look/StyledPanel.h"

class TSplashForm : public TZNStyledPanel {
public:
    TSplashForm(); // shown on the screen where the main window was last closed

    // Call it when the program is ready. If the start was fast, the splash window stays visible for
    // a moment; the user can already work.
    void Finish();

protected:
    void MousePressEvent(QMouseEvent* e) override; // moves the window

private:
    void CenterOnScreen();

    QElapsedTimer shown_;
    QTimer dialogTimer_;
};

// Stores the position of the main window for the splash window of the next start.
void SaveSplashPos(const QWidget* mainForm);
