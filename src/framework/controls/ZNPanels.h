// The panels from which windows are built.
//
// A panel arranges the controls in its Items in the order in which they were added. A hidden
// control leaves no gap, and a group box is as high as its contents. For other arrangements, add a
// layout to Items.
#pragma once

#include "framework/controls/forms/Event.h"
#include "framework/controls/look/StyledPanel.h"

class TZNFoldHeader;

// The base class of group boxes and slide panels: a panel with a header that opens and closes it.
class TZNFoldPanel : public TGuarded<QWidget> {
public:
    QVBoxLayout* Items;

    TEvent<> OnChangeOpenState; // opened or closed by the user or by the program

    void SetIsOpen(bool open);
    bool IsOpen() const { return open_; }

    void SetCaption(const QString& caption);
    QString Caption() const;
    void SetHeaderHeight(int height);
    int HeaderHeight() const { return headerHeight_; }
    void SetHeaderFont(const QFont& font);
    QFont HeaderFont() const;

protected:
    explicit TZNFoldPanel(QWidget* parent);

    void SetCanFold(bool canFold); // also shows or hides the arrow on the header
    bool CanFold() const { return canFold_; }
    virtual void UpdateSizeLimits() = 0; // called if the open state or the header's height changes

    friend TZNFoldHeader;
    virtual TArrowDirection ArrowDirection() const = 0;
    virtual int CaptionAngle() const { return 0; }

    QVBoxLayout* Body; // header and items; the derived panel adds it to its layout
    TZNFoldHeader* Header;

private:
    void UpdateHeaderHeight();

    QWidget* content_;
    int headerHeight_ = 27;
    bool canFold_ = true;
    bool open_ = true;
};

class TZNGroupbox : public TZNFoldPanel {
public:
    explicit TZNGroupbox(QWidget* parent = nullptr);
    explicit TZNGroupbox(const QString& caption, QWidget* parent = nullptr);

    void SetUserCanFold(bool show); // without the button, the box is always open
    void SetHighlightHeader(bool highlight);
    void SetHasWhiteGround(bool isWhite); // white; has a frame only if it can be closed

protected:
    void UpdateSizeLimits() override;
    TArrowDirection ArrowDirection() const override { return IsOpen() ? adUp : adDown; }
    void PaintEvent(QPaintEvent* e) override;

private:
    bool HasFrame() const { return !hasWhiteGround_ || CanFold(); }

    bool hasWhiteGround_ = false;
};

class TZNStatusLine : public TZNStyledPanel {
public:
    explicit TZNStatusLine(QWidget* parent = nullptr);

    void InitLayout(const std::vector<QWidget*>& fields);

private:
    QHBoxLayout* items_;
};

// A panel with a frame. It is white for work areas, and has another colour for title bars.
class TZNWorkPanel : public TZNStyledPanel {
public:
    explicit TZNWorkPanel(QWidget* parent = nullptr);
};

// A heading above some of the entries of a group.
class TZNHeaderPanel : public TZNStyledPanel {
public:
    explicit TZNHeaderPanel(QWidget* parent = nullptr);

    void SetHighlightHeader(bool highlight);

    QSize sizeHint() const override { return {CaptionWidth() + 12, 21}; }
};

class TZNTextPanel : public TZNStyledPanel {
public:
    explicit TZNTextPanel(QWidget* parent = nullptr);

    QSize sizeHint() const override { return {std::max(60, CaptionWidth() + 12), 21}; }
};

// Scrolls one large widget, set with setWidget(). The mouse wheel doesn't scroll it, because the
// controls inside use the wheel.
class TZNScrollbox : public TGuardedArea<QScrollArea> {
public:
    explicit TZNScrollbox(QWidget* parent = nullptr);

protected:
    void WheelEvent(QWheelEvent* e) override;
};
