// The base class of all panels, with a fill colour, a frame on chosen sides, and a caption.
#pragma once

#include "framework/basics/ZNML.h"
#include "framework/controls/ZNControlsBase.h"
#include "framework/controls/forms/GuardedWidget.h"

class TZNStyledPanel : public TGuarded<QWidget>, public IMLTexts {
public:
    static constexpr Qt::Edges AllSides =
        Qt::TopEdge | Qt::LeftEdge | Qt::RightEdge | Qt::BottomEdge;

    explicit TZNStyledPanel(QWidget* parent = nullptr);

    void SetFill(const QColor& color); // transparent shows the parent
    QColor Fill() const { return fill_; }
    void SetFrame(const QColor& color, Qt::Edges sides = AllSides, int width = 1);

    // An "&" in the caption marks no keyboard shortcut.
    void SetCaption(const QString& caption);
    QString Caption() const { return caption_; }
    void SetCaptionAlignment(Qt::Alignment alignment);
    int CaptionWidth() const;

    std::vector<Text> MLTexts() override;

protected:
    void PaintEvent(QPaintEvent* e) override;

private:
    QColor fill_ = Qt::transparent;
    QColor frame_ = Look::Frame;
    Qt::Edges sides_ = AllSides;
    int frameWidth_ = 1;
    QString caption_;
    Qt::Alignment alignment_ = Qt::AlignCenter;
};
