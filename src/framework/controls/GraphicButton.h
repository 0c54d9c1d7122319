// The base class of all buttons, with a picture, a caption and colours by state.
#pragma once

#include "framework/controls/ZNControlsBase.h"
#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/GuardedWidget.h"
#include "framework/controls/look/ZNImageContainer.h"

class TZNGraphicButton : public TGuarded<QPushButton> {
public:
    explicit TZNGraphicButton(QWidget* parent = nullptr);

    TEvent<> OnClick;
    // Does nothing while the button is disabled. Passes ModalResult to the form before it calls
    // OnClick, which may change the result.
    virtual void Click();
    int ModalResult = 0;
    // Set for buttons that are pressed several times in a row. Others ignore the second click of a
    // double click.
    bool CountsQuickClicks = false;

    TZNButtonOptions Options; // call update() after changes

    void SetImage(const TZNImageList* list, int index);
    const TZNImageList* Images() const { return images_; }
    int ImageIndex() const { return imageIndex_; }

    void SetShowCaption(bool show);
    bool ShowCaption() const { return showCaption_; }
    void SetAlignment(Qt::Alignment alignment); // of picture and caption together
    void SetWordWrap(bool wrap);
    int Spacing = 5; // between picture and caption

    // Enter presses the default button from anywhere on the form. The button looks focused.
    void SetDefaultButton(bool isDefault);
    bool DefaultButton() const { return default_; }

    QSize sizeHint() const override;

protected:
    virtual TZNState LookState() const;
    void MouseDoubleClickEvent(QMouseEvent* e) override;
    void PaintEvent(QPaintEvent* e) override;
    virtual void DrawBackground(QPainter& canvas, TZNState state);
    virtual void DrawContent(QPainter& canvas, const QRect& rect, TZNState state);
    void EnterEvent(QEnterEvent* e) override;
    void LeaveEvent(QEvent* e) override;

private:
    const TZNImageList* images_ = nullptr;
    int imageIndex_ = -1;
    bool showCaption_ = true;
    bool wordWrap_ = false;
    bool default_ = false;
    Qt::Alignment alignment_ = Qt::AlignCenter;
};
