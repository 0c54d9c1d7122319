// The panels that give windows their structure.
//
// Panels lay out what is added to their Items, in its order, and follow every change of it: a
// control that is hidden leaves no gap, and a group box is as high as its content. Other
// arrangements go into Items as a layout of their own.
#pragma once

#include "framework/controls/forms/Event.h"
#include "framework/controls/look/StyledPanel.h"

class TZNFoldHeader;

// A panel with a header that opens and closes it: what group boxes and slide panels share.
class TZNFoldPanel : public TGuarded<QWidget> {
public:
    QVBoxLayout* Items;

    TEvent<> OnChangeOpenState; // whoever opened or closed it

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

    void SetCanFold(bool canFold); // shows the arrow on the header
    bool CanFold() const { return canFold_; }
    virtual void UpdateLayout() = 0; // after a change of the open state or of the header's height

    friend TZNFoldHeader;
    virtual TArrowDirection ArrowDirection() const = 0;
    virtual int CaptionAngle() const { return 0; }

    QVBoxLayout* Body; // header and items; the panel puts it where it belongs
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

    void SetShowOpenButton(bool show); // without one it is always open
    void SetHighlightHeader(bool highlight);
    void SetIsOptionPanel(bool optionPanel); // white, and without a frame unless it can be closed

protected:
    void UpdateLayout() override;
    TArrowDirection ArrowDirection() const override { return IsOpen() ? adUp : adDown; }
    void PaintEvent(QPaintEvent* e) override;

private:
    bool HasFrame() const { return !optionPanel_ || CanFold(); }

    bool optionPanel_ = false;
};

// The line at the bottom of a window.
class TZNStatusLine : public TZNStyledPanel {
public:
    explicit TZNStatusLine(QWidget* parent = nullptr);

    // The fields from the left; each is as wide as it asks.
    void InitLayout(const std::vector<QWidget*>& fields);

private:
    QHBoxLayout* items_;
};

// White with a frame: work areas and, with another fill, title bars.
class TZNWorkPanel : public TZNStyledPanel {
public:
    explicit TZNWorkPanel(QWidget* parent = nullptr);
};

// A heading above some entries of a group.
class TZNHeaderPanel : public TZNStyledPanel {
public:
    explicit TZNHeaderPanel(QWidget* parent = nullptr);

    void SetHighlightHeader(bool highlight);

    QSize sizeHint() const override { return {CaptionWidth() + 12, 21}; }
};

// A text in a frame.
class TZNTextPanel : public TZNStyledPanel {
public:
    explicit TZNTextPanel(QWidget* parent = nullptr);

    QSize sizeHint() const override { return {std::max(60, CaptionWidth() + 12), 21}; }
};

// Scrolls one large widget, given with setWidget. The mouse wheel doesn't: it belongs to what lies
// in it.
class TZNScrollbox : public TGuardedArea<QScrollArea> {
public:
    explicit TZNScrollbox(QWidget* parent = nullptr);

protected:
    void WheelEvent(QWheelEvent* e) override;
};
