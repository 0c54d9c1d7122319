// The group in which a window shows the event of a service. Each service derives a class with its
// own fields.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNCustomEdit.h"

QHBoxLayout* AddSpacedRow(TControlPlace place); // for controls side by side

class TEventGroup : public TZNGroupbox {
protected:
    static constexpr int IdWidth = 95, DateWidth = 90, TimeWidth = 80, TextWidth = 160;

    explicit TEventGroup(const QString& caption); // German, for MLText

    // Adds a field to the current row. If `width` is 0, it takes the remaining room.
    TZNTextEdit* AddReadOnlyField(const char* name, const QString& caption, int width = 0);
    void BeginRow();
    QHBoxLayout* Row = nullptr;

    // Shows the event's name. Without an event, says so on a light red background.
    static void ShowEventName(TZNTextEdit* edit, bool isLinked, const QString& name,
                              const QString& service);
};

// Return an empty text for a missing date or time.
QString EventDateText(QDate date);
QString EventTimeText(int nullzeit);
