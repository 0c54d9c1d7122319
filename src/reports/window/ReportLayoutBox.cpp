/*
 * Keeps a combobox in step with the stored layouts of a report and carries out the commands on
 * them. Each item holds a layout's name, with its Id as data, so that a choice leads back to the
 * layout whatever the order of the items. The commands change the layouts first, then refill the
 * box or rename its current item. Failures and refusals go through ShowFehlerAbort or Abort, and
 * the code after these calls relies on them not returning.
 */
#include "reports/window/ReportLayoutBox.h"

#include "base/Abort.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"

TReportLayoutBox::TReportLayoutBox(TReportLayouts& layouts, TZNCombobox& namen, const TTexts& texts)
    : layouts_(layouts), namen_(namen), texts_(texts) {}

void TReportLayoutBox::FillNamen() {
    namen_.clear();
    for (const TLayoutName& layout : layouts_.ReadLayoutNamen()) {
        namen_.addItem(layout.Name, layout.Id);
    }
    // If no item has this Id, findData returns -1 and the box shows no selection.
    namen_.setCurrentIndex(namen_.findData(layouts_.aktLayoutId));
}

bool TReportLayoutBox::Read() {
    if (!layouts_.ReadFromFile({}, -1, true)) return false;
    FillNamen();
    return true;
}

void TReportLayoutBox::ReplaceUnreadableLayoutsOrAbort() {
    // A lambda because it is asked twice: before the reset about the user's layouts, and after a
    // failed reset about the shipped ones.
    const auto isWrongVersion = [this] { return layouts_.FileOK && !layouts_.CheckVersion(); };
    // Must be determined before ResetToDefault, which replaces the state it depends on.
    const bool isDamaged = layouts_.FileOK && layouts_.CheckVersion();
    if (isWrongVersion()) ShowFehler(MainForm(), texts_.WrongVersion);
    if (!layouts_.ResetToDefault()) {
        if (isWrongVersion()) ShowFehler(MainForm(), texts_.WrongDefault);
        ShowFehlerAbort(MainForm(), texts_.NoDefault);
    }
    FillNamen();
    if (isDamaged) {
        ShowFehler(MainForm(),
                   MLText(texts_.Damaged) + ":\n" + ToSystemPath(layouts_.BackupFileName));
    }
}

bool TReportLayoutBox::IsOutdated() const {
    return !layouts_.CheckRelDatum();
}

void TReportLayoutBox::InsertNewShippedLayouts() {
    if (layouts_.InsertNewShippedLayouts() == 0) return;
    const QStringList text{MLText("layout_New1"), MLText("layout_New2"), MLText("layout_New3")};
    ShowMeldung(Form(), texts_.NewLayouts, text.join('\n'));
}

// --- Commands ---

void TReportLayoutBox::ShowNameOrUseFirstLayout(bool isFound) {
    if (isFound) {
        namen_.setItemText(namen_.currentIndex(), layouts_.aktLayoutName);
        return;
    }
    ShowFehler(Form(),
               "Layout wurde nicht gefunden.\\\\nEs wird auf das erste Layout zurueckgesetzt.");
    layouts_.ReadFromFile({}, 0, true);
    FillNamen();
}

void TReportLayoutBox::AbortIfNotSaved(bool saved) {
    if (saved) return;
    ShowFehlerAbort(Form(), MLText("Datei konnte nicht gespeichert werden") + ":\n" +
                                ToSystemPath(layouts_.GetLayoutFileName()));
}

void TReportLayoutBox::SwitchToChosenLayout() {
    ShowNameOrUseFirstLayout(layouts_.SwitchLayout(namen_.currentData().toInt()));
}

void TReportLayoutBox::RefreshOrUseFirstLayout() {
    ShowNameOrUseFirstLayout(layouts_.RereadLayout());
}

void TReportLayoutBox::AddNewLayout() {
    layouts_.RereadLayout(); // discards changes of the columns by the last build
    AbortIfNotSaved(layouts_.AddNewLayout());
    FillNamen();
}

void TReportLayoutBox::Delete() {
    // Layout 0 has to stay, because ShowNameOrUseFirstLayout falls back on it when another one is
    // missing.
    if (layouts_.aktLayoutId == 0) {
        ShowFehlerAbort(Form(), "Dieses Layout darf nicht geloescht werden.");
    }
    if (!FrageNein(Form(), layouts_.aktLayoutName, "Dieses Layout wirklich loeschen?")) Abort();
    const bool saved = layouts_.DeleteLayout();
    // Comes before the check of `saved`, since AbortIfNotSaved may leave the method and the box
    // would keep its old items.
    FillNamen();
    AbortIfNotSaved(saved);
}

void TReportLayoutBox::Reset() {
    if (!FrageNein(Form(), "Zuruecksetzen auf die Vorgabe", texts_.AskReset)) Abort();
    if (!layouts_.ResetToDefault()) ShowFehlerAbort(Form(), texts_.NoDefault);
    FillNamen();
}
