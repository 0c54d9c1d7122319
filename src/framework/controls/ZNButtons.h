// Push buttons, also with the look of a link, and two relatives that show a picture only.
#pragma once

#include "framework/controls/GraphicButton.h"

// As wide as picture and caption; a window that wants another width fixes it.
class TZNButton : public TZNGraphicButton {
public:
    explicit TZNButton(QWidget* parent = nullptr);

    // A link has no ground, and is blue and underlined under the mouse.
    void SetLinkButton(bool link);
    bool LinkButton() const { return link_; }
    // Makes a link stand out. Nothing on other buttons.
    void SetHighlightLink(bool highlight);

    // A button that wraps its caption grows in height where a layout has too little width for it.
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

// The light that tells the state of a connection. It can be clicked.
class TZNCSLed : public TZNGraphicButton {
public:
    explicit TZNCSLed(QWidget* parent = nullptr);

    void SetLedStatus(int status); // colours: GetLedColor
    int LedStatus() const { return status_; }

protected:
    void DrawContent(QPainter& canvas, const QRect& rect, TZNState state) override;

private:
    int status_ = 0;
};

// The icon in a window's own title bar. The window names it "FormIcon", by which CopyFormIcon
// finds it.
class TZNFormIcon : public TZNGraphicButton {
public:
    explicit TZNFormIcon(QWidget* parent = nullptr);

    void CopyPicture(const TZNGraphicButton& source);

protected:
    void DrawBackground(QPainter& canvas, TZNState state) override;
};
