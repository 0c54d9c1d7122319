// A button that shows a colour and lets people choose another one from a grid below it.
#pragma once

#include "framework/controls/GraphicButton.h"

class TZNColorButton : public TZNGraphicButton {
public:
    explicit TZNColorButton(QWidget* parent = nullptr);

    TEvent<> OnColorChanged; // whoever changed it

    void SetColorValue(const QColor& color);
    QColor ColorValue() const { return color_; }

    // Where the grid lies to the button: left, right or centred.
    Qt::Alignment ColorGridAlignment = Qt::AlignLeft;

    void Click() override;

protected:
    void DrawBackground(QPainter& canvas, TZNState state) override;

private:
    QColor color_ = Qt::black;
};
