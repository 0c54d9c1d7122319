// Labels, progress bars, pictures, track bars and splitters.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

enum TEllipsisKind {
    ekNone,
    ekEnd,  // "Altdorf Orientier…"
    ekPath, // "C:/Users/…/Altdorf": keeps the last part if it fits
};
QString ShortenText(const QFontMetrics& metrics, const QString& text, TEllipsisKind kind,
                    int width);

// A label that never interprets its text as HTML. The palette's WindowText is its colour.
class TZNLabel : public TGuarded<QLabel> {
public:
    explicit TZNLabel(QWidget* parent = nullptr);
    explicit TZNLabel(const QString& text, QWidget* parent = nullptr);

    // Allows a layout to shorten the text. Only for labels with one line.
    void SetEllipsis(TEllipsisKind kind);

    QSize minimumSizeHint() const override;

protected:
    void PaintEvent(QPaintEvent* e) override;

private:
    TEllipsisKind ellipsis_ = ekNone;
};

class TZNProgressbar : public TGuarded<QProgressBar> {
public:
    explicit TZNProgressbar(QWidget* parent = nullptr);

    QColor ProgressColor{0x33, 0xE0, 0x33}; // call update() after changes
    QColor TrackColor{0xF4, 0xF8, 0xFB};

    void SetStatusText(const QString& text); // the text must be translated already
    QString StatusText() const { return statusText_; }
    void SetEllipsis(TEllipsisKind kind);

    // Moves a light along the bar, for work of unknown duration.
    void StartAnimation();
    void StopAnimation();

    QSize sizeHint() const override { return {100, 21}; }
    QSize minimumSizeHint() const override { return {20, 12}; }

protected:
    void PaintEvent(QPaintEvent* e) override;

private:
    QString statusText_;
    TEllipsisKind ellipsis_ = ekNone;
    QTimer animation_;
    int step_ = 0;
};

// A slider whose thumb jumps to the clicked position.
class TZNTrackBar : public TGuarded<QSlider> {
public:
    explicit TZNTrackBar(QWidget* parent = nullptr);

    QSize sizeHint() const override { return {150, 21}; }
    QSize minimumSizeHint() const override { return {40, 21}; }

protected:
    void PaintEvent(QPaintEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;
    void MouseMoveEvent(QMouseEvent* e) override;
    void MouseReleaseEvent(QMouseEvent* e) override;

private:
    double ThumbCentre() const;
    void MoveThumbTo(int x);
};

// Shows a picture as large as it fits. Pictures from image lists and SVG files are sharp at every
// scale.
class TZNImage : public TGuarded<QWidget> {
public:
    explicit TZNImage(QWidget* parent = nullptr);

    void SetPicture(const QIcon& picture);

protected:
    void PaintEvent(QPaintEvent* e) override;

private:
    QIcon picture_;
};

class TZNSplitter : public TGuarded<QSplitter> {
public:
    explicit TZNSplitter(Qt::Orientation orientation, QWidget* parent = nullptr);
};
