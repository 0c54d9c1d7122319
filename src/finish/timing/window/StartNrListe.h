// The bib numbers that the next finish times will get. Users can drag them, and delete them with
// the right mouse button.
#pragma once

#include "framework/controls/ZNListbox.h"

class QLabel;

class TStartNrListe : public TZNListbox {
public:
    struct TEntry {
        int StartNr = -1;
        int LNr = -1;
        bool operator==(const TEntry&) const = default;
    };

    TStartNrListe();

    TEvent<> OnCountChanged;
    TEvent<> OnDragEnd;

    bool Has(TEntry entry) const { return Find(entry) >= 0; }
    void Add(TEntry entry, const QString& warning, bool atFront); // a warning makes it red
    TEntry RemoveFirst(); // returns an empty entry if there is none
    void RemoveAll(TEntry entry);
    void Clear();
    bool IsDragging() const { return isDragging_; }

protected:
    void MousePressEvent(QMouseEvent* e) override;
    void MouseDoubleClickEvent(QMouseEvent* e) override { MousePressEvent(e); }
    void MouseMoveEvent(QMouseEvent* e) override;
    void MouseReleaseEvent(QMouseEvent* e) override;
    void HideEvent(QHideEvent* e) override;

private:
    TEntry EntryOf(int row) const;
    int Find(TEntry entry) const; // -1 if it isn't there
    void Remove(int row);
    void EndDrag();

    QListWidgetItem* pressed_ = nullptr;
    QPoint pressedAt_;
    bool isDragging_ = false;
    QLabel* dragHint_;
};
