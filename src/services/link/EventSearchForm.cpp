/*
 * Adds a search by dates, and optionally a club's id, to a settings dialog, and keeps the dates in
 * the settings file. InitData() fills the edits that AddSearchGroup() creates, so the group must
 * exist by then. The dialog's objectName() is the section, which separates its dates from those of
 * other dialogs.
 */
#include "services/link/EventSearchForm.h"

#include "platform/files/IniFile.h"
#include "services/link/EventGroup.h"

static constexpr int IdWidth = 90;

QHBoxLayout* TEventSearchForm::AddSearchGroup(const QString& caption, const char* buttonName,
                                              std::function<void()> search) {
    QHBoxLayout* const row = AddSpacedRow(AddAlwaysOpenGroup("gb_Search", caption));
    // Call this once per dialog, because SearchDates holds only one pair of edits.
    SearchDates.AddTo(row, "von", "bis");
    AddSearchButton(row, buttonName, caption, std::move(search));
    return row;
}

TZNTextEdit* TEventSearchForm::AddClubIdRow(QFormLayout* rows, const char* name,
                                            const QString& caption, const char* buttonName,
                                            const QString& hint, std::function<void()> search) {
    auto* const row = new QHBoxLayout;
    rows->addRow(new TZNLabel(caption), row);
    auto* const edit = AddControl<TZNTextEdit>(row, name);
    edit->setReadOnly(true);
    edit->setFixedWidth(IdWidth);
    AddSearchButton(row, buttonName, hint, std::move(search));
    row->addStretch();
    return edit;
}

void TEventSearchForm::InitData() {
    TLinkCfgForm::InitData();
    // The file replaces each limit separately: if it has only FromDate, the end stays 31 December.
    TDateRange range = TDateRange::ThisYear();
    range.Read(IniFile(GetFormIniName()), objectName());
    SearchDates.Show(range);
}

// Stores only the dates, so a derived class must store its event itself.
void TEventSearchForm::SaveData() {
    Guarded([this] { // the event is stored even if this fails
        IniFile ini(GetFormIniName());
        SearchDates.Value().Write(ini, objectName());
        ini.Save();
    });
}
