// What shows something: labels, progress bars and pictures; with them the track bar and the
// splitter.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

enum TEllipsisKind {
    ekNone,
    ekEnd,  // "Altdorf Orientier…"
    ekPath, // "C:/Users/…/Altdorf": the last part stays as long as it fits
};
QString ShortenText(const QFontMetrics& metrics, const QString& text, TEllipsisKind kind,
                    int width);

// Its text is never taken for HTML. WindowText of its palette colours it.
class TZNLabel : public TGuarded<QLabel> {
public:
    explicit TZNLabel(QWidget* parent = nullptr);
    explicit TZNLabel(const QString& text, QWidget* parent = nullptr);

    // Lets a layout make the label narrower than its text. Only for one line.
    void SetEllipsis(TEllipsisKind kind);

    QSize minimumSizeHint() const override;

protected:
    void PaintEvent(QPaintEvent* e) override;

private:
    TEllipsisKind ellipsis_ = ekNone;
};

// Range and value are Qt's. A text can stand on the bar.
class TZNProgressbar : public TGuarded<QProgressBar> {
public:
    explicit TZNProgressbar(QWidget* parent = nullptr);

    QColor ProgressColor{0x33, 0xE0, 0x33}; // update() shows changes
    QColor TrackColor{0xF4, 0xF8, 0xFB};

    void SetStatusText(const QString& text); // as it is to be read
    QString StatusText() const { return statusText_; }
    void SetEllipsis(TEllipsisKind kind);

    // A light runs along the bar while nobody knows how long it takes.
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

// Range and value are Qt's. The thumb jumps to where it is clicked.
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

// A picture as large as it fits, sharp at every scale when it comes from an image list or an SVG
// file.
class TZNImage : public TGuarded<QWidget> {
public:
    explicit TZNImage(QWidget* parent = nullptr);

    void SetPicture(const QIcon& picture);

protected:
    void PaintEvent(QPaintEvent* e) override;

private:
    QIcon picture_;
};

// Holds panels side by side or one above the other and lets people move the borders.
class TZNSplitter : public TGuarded<QSplitter> {
public:
    explicit TZNSplitter(Qt::Orientation orientation, QWidget* parent = nullptr);
};
