// A button that shows a colour. A click opens a grid with other colours to choose from.
#pragma once

#include "framework/controls/GraphicButton.h"

class TZNColorButton : public TZNGraphicButton {
public:
    explicit TZNColorButton(QWidget* parent = nullptr);

    TEvent<> OnColorChanged; // changed by the user or by the program

    void SetColorValue(const QColor& color);
    QColor ColorValue() const { return color_; }

    Qt::Alignment ColorGridAlignment = Qt::AlignLeft;

    void Click() override;

protected:
    void DrawBackground(QPainter& canvas, TZNState state) override;

private:
    QColor color_ = Qt::black;
};
