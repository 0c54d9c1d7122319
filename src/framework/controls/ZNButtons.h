// Push buttons, also with the look of a link, and two kinds of buttons that show only a picture.
#pragma once

#include "framework/controls/GraphicButton.h"

// A button as wide as its picture and caption. For another width, call setFixedWidth().
class TZNButton : public TZNGraphicButton {
public:
    explicit TZNButton(QWidget* parent = nullptr);

    // A link has no background. Under the mouse it is blue and underlined.
    void SetLinkButton(bool link);
    bool LinkButton() const { return link_; }
    // Makes a link stand out. Does nothing for other buttons.
    void SetHighlightLink(bool highlight);

    // With word wrap, the button grows in height if a layout has too little width for its caption.
    void SetWordWrap(bool wrap);
    int heightForWidth(int width) const override;
    QSize minimumSizeHint() const override;

protected:
    void DrawContent(QPainter& canvas, const QRect& rect, TZNState state) override;

private:
    int WidthWithoutCaption() const;

    bool link_ = false;
    bool wraps_ = false;
};

// An indicator light for the state of a connection. It can be clicked.
class TZNCSLed : public TZNGraphicButton {
public:
    explicit TZNCSLed(QWidget* parent = nullptr);

    void SetLedStatus(int status); // see DrawLed() for the colours
    int LedStatus() const { return status_; }

protected:
    void DrawContent(QPainter& canvas, const QRect& rect, TZNState state) override;

private:
    int status_ = 0;
};

// The icon in a title bar that a window draws itself. Name it "FormIcon", so that CopyFormIcon
// finds it.
class TZNFormIcon : public TZNGraphicButton {
public:
    explicit TZNFormIcon(QWidget* parent = nullptr);

    void CopyPicture(const TZNGraphicButton& source);

protected:
    void DrawBackground(QPainter& canvas, TZNState state) override;
};
