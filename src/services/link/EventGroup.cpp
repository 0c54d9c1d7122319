/*
 * Lays out rows of captioned read-only fields and formats an event's name, date and time for them.
 * Row is the state that the methods share: BeginRow() replaces it, and AddReadOnlyField() adds to
 * it. The constructor begins the first row, so derived classes call BeginRow() only for further
 * ones.
 */
#include "services/link/EventGroup.h"

#include "framework/basics/WKZeit.h"
#include "framework/basics/ZNML.h"
#include "platform/system/System.h"

static constexpr QColor NoEventColor(255, 221, 221);
static constexpr int NameWidth = 300; // minimum if the window is wide enough

QHBoxLayout* AddSpacedRow(TControlPlace place) {
    constexpr int Spacing = 6;
    auto* const row = new QHBoxLayout;
    row->setSpacing(Spacing);
    place.Items->addLayout(row);
    return row;
}

TEventGroup::TEventGroup(const QString& caption) : TZNGroupbox(caption) {
    // TKeyCfgForm finds the group by this name.
    setObjectName("gb_Event");
    SetUserCanFold(false);
    Items->setSpacing(3);
    BeginRow();
}

void TEventGroup::BeginRow() {
    Row = AddSpacedRow(Items);
}

TZNTextEdit* TEventGroup::AddReadOnlyField(const char* name, const QString& caption, int width) {
    auto* const column = new QVBoxLayout;
    column->setSpacing(1);
    // Fields without a width have stretch 1, so several of them in a row share the remaining room.
    Row->addLayout(column, width > 0 ? 0 : 1);
    auto* const edit = AddLabeled<TZNTextEdit>(column, name, caption);
    edit->setReadOnly(true);
    if (width > 0) {
        edit->setFixedWidth(width);
    } else {
        column->addStrut(NameWidth); // with a minimum width, edits would overlap in a narrow window
    }
    return edit;
}

void TEventGroup::ShowEventName(TZNTextEdit* edit, bool isLinked, const QString& name,
                                const QString& service) {
    edit->setText(isLinked ? name : MLText("*** Kein Wettkampf aus %1 zugeordnet").arg(service));
    // Makes a name that is longer than the edit show its beginning.
    edit->setCursorPosition(0);
    edit->SetReadOnlyColor(isLinked ? Qt::white : NoEventColor, 255);
}

QString EventDateText(QDate date) {
    // toString() returns an empty text for an invalid date.
    return date.toString(GetUserLocale().ShortDateFormat);
}

QString EventTimeText(int nullzeit) {
    return TWKZeit().Init(nullzeit, SSMMSS, 0, true).RptText();
}
