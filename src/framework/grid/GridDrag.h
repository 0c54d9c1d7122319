// Drags a row or cell with the mouse, inside a view and between the views of one window.
//
//     TGridDrag Drag{{tvBahn, tvAlle}}; // or AddView
//     Drag.OnStart = [this](QString& text) { text = tvAlle->FocusedValue("Nr").toString(); };
//     Drag.OnOver = [this](const TGridDragPlace& at, bool& accept) { accept = at.View == tvBahn; };
//     Drag.OnDrop = [this](const TGridDragPlace& at) { Insert(at.Hit.Row); };
//     Drag.OnEnd = [this] { tvBahn->HideInsertMarker(); };
//
// The focused cell of the source view is dragged. If the view refuses to focus the pressed cell, no
// drag begins. During a drag, the window gets no keys.
#pragma once

#include "framework/grid/GridView.h"

struct TGridDragPlace {
    TZNGridView* View = nullptr; // null outside of the views
    TGridHit Hit;
};

class TGridDrag : public QObject {
public:
    explicit TGridDrag(const std::vector<TZNGridView*>& views = {});
    ~TGridDrag() override; // doesn't call OnEnd

    void AddView(TZNGridView& view); // as a source and as a target

    bool IsDragging() const { return state_ == Dragging; } // already false in OnDrop and OnEnd
    TZNGridView* Source() const { return source_; }        // set from OnStart to OnEnd
    QString Text() const; // shown beside the mouse; empty without a drag
    void Cancel();

    // Called when the pressed mouse has moved by the height of a row. To refuse the drag, call
    // Abort().
    TEvent<QString& /*text*/> OnStart;
    // Called at every move of the mouse. Outside of the views `accept` has no effect.
    TEvent<const TGridDragPlace&, bool& /*accept*/> OnOver;
    // Called when the button is released at a place that OnOver accepts. The handler may show
    // message boxes.
    TEvent<const TGridDragPlace&> OnDrop;
    // Called once after every OnStart, however the drag ends.
    TEvent<> OnEnd;

private:
    enum TState { Idle, Pressed, Starting, Dragging, Ending };

    bool eventFilter(QObject* watched, QEvent* e) final;
    bool HandleEventBeforeDrag(QObject* watched, QEvent* e);
    bool HandleEventWhileDragging(QObject* watched, QEvent* e);

    void Start();
    bool ShowWhetherDropIsAccepted(); // returns whether OnOver accepts the place below the mouse
    void Drop();
    void ScrollAtMouse();
    void EndDragDisplay();
    void End();
    TGridDragPlace PlaceUnderMouse() const;

    std::vector<QPointer<TZNGridView>> views_;
    TState state_ = Idle;
    QPointer<TZNGridView> source_;
    QPoint pressed_; // in screen coordinates, like mouse_
    QPoint mouse_;
    QPointer<QLabel> hint_;
    QTimer scrolling_;
};
