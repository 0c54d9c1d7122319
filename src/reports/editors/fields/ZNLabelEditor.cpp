#include "reports/editors/fields/ZNLabelEditor.h"

#include "framework/basics/TextOrder.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"
#include "reports/labels/ZNLabelPrintDlg.h"
#include "reports/labels/ZNLabelPrintout.h"
#include "reports/output/OutputRun.h"

namespace {
constexpr int DefListeWidth = 210;
constexpr int NativeNameRole = Qt::UserRole + 1;
} // namespace

TZNLabelEditorForm::TZNLabelEditorForm(QWidget* owner, TZNLabelLayout& layout)
    : TFieldsEditorForm(owner, "ZNLabelEditorForm", 10190, layout), OrgLabelLayout(layout) {
    setWindowTitle("Etiketten-Layout Editor");
    miDrucker = AddBarItem("miDrucker", "Drucken", "Eine Testseite drucken", eiPrint, [this] {
        AskSaveChanges();
        PrintTestPage();
    });
    miSelectDefaultFont = AddBarItem("miSelectDefaultFont", "Vorgabe-Font",
                                     "Vorgabe-Font fuer das Etikett einstellen", eiFont,
                                     [this] { miSelectDefaultFontClick(); });
    miLayoutDef = AddBarItem("miLayoutDef", "Einstellungen", "Layout-Einstellungen aendern",
                             eiSettings, [this] { EditLayoutSettings(); });
    BuildFieldPopupMenu();
    FillDefListe();
}

void TZNLabelEditorForm::BuildFieldPopupMenu() {
    smLabelField = Named("smLabelField", new TZNSubMenu(this));
    TZNMenuPanel* const column = AddItemColumn(smLabelField);
    fld_DefListe = AddControl<TZNCombobox>(column, "fld_DefListe");
    fld_DefListe->setToolTip("Feldname");
    fld_DefListe->SetDesignWidth(DefListeWidth);
    fld_DefListe->OnChange = [this] { ApplyChosenFeldname(); };
    AddAlignmentItems(column, [this](int format) { Fields().SetFormatToSelectedFields(format); });
    miFont = AddItem(column, "miFont", "Font", "Font fuer dieses Feld setzen", eiFont,
                     [this] { miFontClick(); });
    miText = AddItem(column, "miText", "Text", "Text im Textfeld setzen", eiText,
                     [this] { miTextClick(); });
    column->Items->addWidget(new TZNMenuSeparator(Qt::Vertical));

    auto* line = new QHBoxLayout;
    column->Items->addLayout(line);
    const QString hint = "Feld auf Etikettenbreite setzen";
    AddItem(line, "miXAll", "Gesamte Breite", hint, eiWidth, [this] { miswXAll->SwitchState(); });
    miswXAll = AddControl<TZNSwitch>(line, "miswXAll");
    miswXAll->setToolTip(hint);
    miswXAll->OnChangeState = [this] {
        if (Creating) return;
        Fields().SetXAllToSelectedFields(miswXAll->isChecked());
        SetGeaendert();
    };
    AddEditItem(column, "miSetDefaultFont", "Vorgabe-Font",
                "Font fuer dieses Feld auf die Vorgabe zuruecksetzen", eiUndo,
                [this] { Fields().SetFontToSelectedFields({}); });
}

void TZNLabelEditorForm::FillDefListe() {
    auto defs = OrgLabelLayout.DefListe;
    std::ranges::stable_sort(defs, [](const auto& a, const auto& b) {
        return IsTextBefore(MLText(a.Feldname), MLText(b.Feldname));
    });
    for (const auto& def : defs) {
        fld_DefListe->addItem(MLText(def.Feldname), def.FeldId);
        fld_DefListe->setItemData(fld_DefListe->count() - 1, def.Feldname, NativeNameRole);
    }
}

// --- The layout ---

void TZNLabelEditorForm::UpdateLabelSize() {
    const TZNLabelLayout& layout = OrgLabelLayout;
    Fields().MMSize = {Rounded(layout.LabelBreite / layout.HorzFaktor),
                       Rounded(layout.LabelHoehe / layout.VertFaktor)};
}

void TZNLabelEditorForm::LoadLayout() {
    UpdateLabelSize();
    Fields().SetDefaultFont(OrgLabelLayout.DefaultFont);
    Fields().Load(OrgLabelLayout.FeldListe, OrgLabelLayout.GrafikListe);
}

bool TZNLabelEditorForm::SaveLayout() {
    OrgLabelLayout.FeldListe = Fields().FeldListe();
    OrgLabelLayout.GrafikListe = Fields().GrafikListe();
    OrgLabelLayout.DefaultFont = Fields().GetDefaultFont();
    return OrgLabelLayout.SaveLayoutSettings();
}

void TZNLabelEditorForm::miSelectDefaultFontClick() {
    const auto font = AskFont(*miSelectDefaultFont, Fields().GetDefaultFont());
    if (!font) return;
    Fields().SetDefaultFont(*font);
    SetGeaendert();
}

void TZNLabelEditorForm::EditLayoutSettings() {
    const TFormPtr dialog(CreateForm<TZNLabelPrintDlgForm>(this, OrgLabelLayout));
    if (!AskPrinterSettings(*miLayoutDef, *dialog.get())) return;
    UpdateLabelSize();
    SetGeaendert();
    CheckOutsideFields();
}

// Prints one sheet with the names of the fields.
void TZNLabelEditorForm::PrintTestPage() {
    try {
        TZNLabelPrintout labels("Etikett - Testausdruck", OrgLabelLayout);
        labels.testModus = true;
        labels.WriteTestSheet();
        labels.Print();
    } catch (const EFileError& error) {
        ShowFehler(this, FailureText(error));
    } catch (const EError& error) {
        ShowFehler(this, error.what());
    }
}

// --- The menu of a field ---

void TZNLabelEditorForm::ShowFieldMenu(const TZNLabelField& field) {
    if (field.Grafik) return TFieldsEditorForm::ShowFieldMenu(field);
    const QScopedValueRollback filling(Creating, true);
    fld_DefListe->setCurrentIndex(fld_DefListe->findData(field.FeldId));
    miswXAll->setChecked(field.IsFullWidth());
    UpdateFieldMenu(field);
    PopupAt(*smLabelField, Fields().Bounds(field).bottomLeft() + QPoint(0, 1));
}

void TZNLabelEditorForm::UpdateFieldMenu(const TZNLabelField& field) {
    ShowAlignment(field.Format, field.FeldId != lfLinie);
    miFont->setEnabled(field.FeldId != lfLinie);
    miText->setEnabled(field.FeldId == lfText);
}

void TZNLabelEditorForm::ApplyChosenFeldname() {
    if (fld_DefListe->currentIndex() < 0 || !Fields().Master()) return;
    Fields().SetFeldIdToSelectedFields(fld_DefListe->currentData().toInt(),
                                       fld_DefListe->currentData(NativeNameRole).toString());
    UpdateFieldMenu(*Fields().Master());
    SetGeaendert();
}

void TZNLabelEditorForm::miFontClick() {
    const auto font = AskFont(*miFont, Fields().FontOf(*Fields().SelectedFields().at(0)));
    if (!font) return;
    Fields().SetFontToSelectedFields(font);
    SetGeaendert();
}

void TZNLabelEditorForm::miTextClick() {
    const TZNLabelField& field = *Fields().SelectedFields().at(0);
    const auto text = AskText(*miText, MLText(field.Feldname), field.FixedText);
    if (!text) return;
    Fields().SetTextToSelectedFields(*text);
    SetGeaendert();
}
