// The group in which a window shows the event of a service: rows of read-only edits below their
// captions. Each service derives one with its fields.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNCustomEdit.h"

QHBoxLayout* AddSpacedRow(TControlPlace to); // for controls side by side

class TEventGroup : public TZNGroupbox {
protected:
    static constexpr int IdWidth = 95, DateWidth = 90, TimeWidth = 80, TextWidth = 160;

    explicit TEventGroup(const QString& caption); // native

    // Behind those of the present row. Without a width it takes the room that is left.
    TZNTextEdit* AddField(const char* name, const QString& caption, int width = 0);
    void BeginRow();
    QHBoxLayout* Row = nullptr;

    // The event's name, or on light red that there is no event of that service.
    static void ShowEventName(TZNTextEdit* edit, bool isLinked, const QString& name,
                              const QString& service);
};

// As the groups show them; empty for none.
QString EventDateText(QDate date);
QString EventTimeText(int nullzeit);
