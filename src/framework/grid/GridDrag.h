// Dragging a row or cell with the mouse, inside a view and between the views of one window.
//
//     TGridDrag Drag{{tvBahn, tvAlle}};   // or AddView
//     Drag.OnStart = [this](QString& text) { text = Drag.Source()->FocusedValue("Nr").toString();
//     }; Drag.OnOver = [this](const TGridDragPlace& at, bool& accept) { accept = at.View == tvBahn;
//     }; Drag.OnDrop = [this](const TGridDragPlace& at) { Insert(at.Hit.Row); }; Drag.OnEnd =
//     [this] { tvBahn->HideMarker(); };
//
// What is dragged is the focused cell of the source: a press that the view refuses to follow begins
// no drag. Meanwhile the window gets no keys, and a view scrolls when the mouse rests at its edge.
#pragma once

#include "framework/grid/GridView.h"

// What is below the mouse.
struct TGridDragPlace {
    TZNGridView* View = nullptr; // null outside of the views
    TGridHit Hit;
};

class TGridDrag : public QObject {
public:
    explicit TGridDrag(const std::vector<TZNGridView*>& views = {});
    ~TGridDrag() override; // without OnEnd

    void AddView(TZNGridView& view); // as a source and as a target

    bool IsDragging() const { return state_ == Dragging; } // no longer in OnDrop and OnEnd
    TZNGridView* Source() const { return source_; }        // from OnStart to OnEnd
    QString Text() const;                                  // beside the mouse; empty without a drag
    void Cancel();

    // The mouse has moved away from the press, by the height of a row: a click with an unsteady
    // hand may end on the next one. Refuses by raising, usually with Abort.
    TEvent<QString& /*text*/> OnStart;
    // At every move, also outside of the views, where nothing can be accepted.
    TEvent<const TGridDragPlace&, bool& /*accept*/> OnOver;
    // The button is released at a place that OnOver accepts. May show boxes.
    TEvent<const TGridDragPlace&> OnDrop;
    // Once after every OnStart: refused, dropped, released elsewhere, Esc, another button, an error
    // in a handler, or the window is left or hidden.
    TEvent<> OnEnd;

private:
    enum TState { Idle, Pressed, Starting, Dragging, Ending };

    bool eventFilter(QObject* watched, QEvent* e) final;
    bool HandleEventBeforeDrag(QObject* watched, QEvent* e);
    bool HandleEventWhileDragging(QObject* watched, QEvent* e);

    void Start();
    bool UpdateDropTarget(); // whether the place below the mouse is accepted
    void Drop();
    void ScrollAtMouse();
    void EndDragDisplay();
    void End();
    TGridDragPlace PlaceUnderMouse() const;

    std::vector<QPointer<TZNGridView>> views_;
    TState state_ = Idle;
    QPointer<TZNGridView> source_;
    QPoint pressed_; // both on the screen
    QPoint mouse_;
    QPointer<QLabel> hint_;
    QTimer scrolling_;
};
