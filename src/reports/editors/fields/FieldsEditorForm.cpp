#include "reports/editors/fields/FieldsEditorForm.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/ZNFileDlg.h"
#include "platform/files/Files.h"

namespace {

constexpr int ZoomSteps = 3; // in each direction
constexpr double ZoomFaktor = 1.5;
constexpr int MenuDistance = 10;
constexpr int DateinameWidth = 320;
constexpr int FolderImage = 1;

} // namespace

TFieldsEditorForm::TFieldsEditorForm(QWidget* owner, const char* name, int helpContext,
                                     TReportLayouts& layouts)
    : TLayoutEditorForm(owner, name, helpContext, layouts) {
    BuildFieldsMenu();
    BuildAlignMenu();
    BuildGrafikMenu();
    VertRuler = Named("VertRuler", LayoutScroller->CreateRuler(Qt::Vertical));
    WorkArea->insertWidget(0, VertRuler);
    stf_Hint->SetCaption("Rechte Maustaste: Feld-Eigenschaften");

    LabelFieldsEditor = Named("LabelFieldsEditor", new TZNLabelFieldsEditor);
    LabelFieldsEditor->OnGeaendert = [this] { SetGeaendert(); };
    LabelFieldsEditor->OnUpdateMenu = [this] { UpdateMenuState(); };
    LabelFieldsEditor->OnShowLayoutMenu = [this](TZNLabelField& field) { ShowFieldMenu(field); };
    LayoutScroller->setWidget(LabelFieldsEditor);
    LayoutScroller->setBackgroundRole(QPalette::Midlight);
    Fields().DefaultDazeLabelDateiname = AppCfg().GetAppDefaultVerz() + "DazeLabel.bmp";
}

// --- Menus ---

void TFieldsEditorForm::BuildFieldsMenu() {
    mnFelder = Named("mnFelder", new TZNMenuBar(this));
    MainLayout->insertWidget(MainLayout->indexOf(HorzRuler), mnFelder);
    miInsert = AddEditItem(mnFelder, "miInsert", "Neu", "Feld einfuegen", eiNew,
                           [this] { Fields().InsertNewField(ScrollOffset()); });
    miInsertGrafik =
        AddEditItem(mnFelder, "miInsertGrafik", "Grafik", "Grafik einfuegen", eiPicture,
                    [this] { Fields().InsertNewGrafikField(ScrollOffset(), false); });
    miInsertDazeLabel =
        AddEditItem(mnFelder, "miInsertDazeLabel", "Daze", "Daze Backup-Label einfuegen", eiLabel,
                    [this] { Fields().InsertNewGrafikField(ScrollOffset(), true); });
    miDelete = AddEditItem(mnFelder, "miDelete", "LoeschenDel", "Felder loeschen", eiDelete,
                           [this] { Fields().DeleteSelectedFields(); });
    miDuplicate = AddEditItem(mnFelder, "miDuplicate", "Duplizieren", "Felder duplizieren", eiCopy,
                              [this] { Fields().DuplicateFields(); });
    miAdjustFields =
        AddItem(mnFelder, "miAdjustFields", "Ausrichten", "Felder ausrichten", eiLeft, {});
    miAdjustFields->OnClick = nullptr; // so that its sub-menu keeps the focus
    miZoomIn = AddItem(mnFelder, "miZoomIn", "Vergroessern", "Ansicht vergroessern", eiZoomIn,
                       [this] { Zoom(1); });
    miZoomOut = AddItem(mnFelder, "miZoomOut", "Verkleinern", "Ansicht verkleinern", eiZoomOut,
                        [this] { Zoom(-1); });
    miZoomIn->CountsQuickClicks = miZoomOut->CountsQuickClicks = true;
    miRecall = AddItem(mnFelder, "miRecall", "Zurueckholen", "Felder auf das Etikett zurueckholen",
                       eiRecall, [this] { RecallOutsideFields(); });
}

void TFieldsEditorForm::BuildAlignMenu() {
    static const struct {
        const char* Name;
        const char* Caption;
        TEditorImage Image;
        void (TLabelFields::*Align)();
    } items[]{
        {"miAFLeft", "Links", eiLeft, &TLabelFields::AlignSelectedFieldsToLeft},
        {"miAFRight", "Rechts", eiRight, &TLabelFields::AlignSelectedFieldsToRight},
        {"miAFBottom", "Unten", eiBottom, &TLabelFields::AlignSelectedFieldsToBottom},
        {"miAFWIdth", "Breite", eiWidth, &TLabelFields::AdjustSelectedFieldsWidth},
    };
    auto* menu = Named("smAdjustFields", new TZNSubMenu(this));
    TZNMenuPanel* const column = AddItemColumn(menu);
    for (const auto& item : items) {
        AddEditItem(column, item.Name, item.Caption, {}, item.Image,
                    [this, &item] { (Fields().*item.Align)(); });
    }
    miAdjustFields->SetSubMenu(menu);
}

void TFieldsEditorForm::BuildGrafikMenu() {
    smGrafikLayout = Named("smGrafikLayout", new TZNSubMenu(this));
    TZNGroupbox* const group = AddGroup(smGrafikLayout->AddColumn(), "gb_Bild", "Bild");
    group->SetUserCanFold(false);
    fld_GrafikDateiname = AddControl<TZNTextEdit>(group, "fld_GrafikDateiname");
    fld_GrafikDateiname->setMinimumWidth(DateinameWidth);
    fld_GrafikDateiname->RightButton()->SetImage(&ImageModul().imlEditButtons, FolderImage);
    fld_GrafikDateiname->RightButton()->OnClick = [this] { SelectGrafikDatei(); };
    TZNMenuItem* const take =
        AddEditItem(group, "miSetOrgPictureSize", "Originalgroesse setzen", {}, eiPicture, [this] {
            const QString file = TypedGrafikDateiname();
            Fields().SetOrReloadSelectedImages(IsFolder(file) ? QString() : file);
        });
    fld_GrafikDateiname->OnKeyDown = [take](QKeyEvent* e, bool& handled) {
        handled = e->key() == Qt::Key_Return || e->key() == Qt::Key_Enter;
        // Applies the typed name, which would be lost when the menu closes.
        if (handled) take->Click();
    };
}

void TFieldsEditorForm::UpdateMenuState() {
    TLayoutEditorForm::UpdateMenuState();
    const auto selected = Fields().SelectedFields().size();
    miDelete->setEnabled(selected > 0);
    miDuplicate->setEnabled(selected > 0);
    miAdjustFields->setEnabled(selected > 1);
    miZoomIn->setEnabled(Zoompointer < ZoomSteps);
    miZoomOut->setEnabled(Zoompointer > -ZoomSteps);
    LabelFieldsEditor->Skaliere();
}

void TFieldsEditorForm::PopupAt(TZNSubMenu& menu, QPoint place) {
    menu.PopupFromPos(LabelFieldsEditor->mapTo(this, place + QPoint(MenuDistance, 0)));
}

// --- Commands ---

QPoint TFieldsEditorForm::ScrollOffset() const {
    return {HorzRuler->ScrollOffset(), VertRuler->ScrollOffset()};
}

void TFieldsEditorForm::Zoom(int step) {
    LayoutScroller->Skaliere(std::pow(ZoomFaktor, step));
    Zoompointer += step;
}

void TFieldsEditorForm::RecallOutsideFields() {
    Fields().ClearSelectedFields();
    const int count = Fields().RecallFields();
    if (count > 0) SetGeaendert();
    ShowMeldung(this, miRecall->toolTip(),
                count > 0 ? MLText("Anzahl zurueckgeholte Felder") + ": " + QString::number(count)
                          : "Es befinden sich keine Felder ausserhalb des Etiketts.");
}

void TFieldsEditorForm::CheckOutsideFields() {
    if (!Fields().HasOutsideFields()) return;
    ShowMeldung(this, "Warnung", "Es befinden sich einige Felder ausserhalb des Etiketts.");
}

// --- Pictures ---

void TFieldsEditorForm::ShowFieldMenu(const TZNLabelField& field) {
    const QString& file = field.Grafik->Dateiname;
    fld_GrafikDateiname->setText(
        ToSystemPath(file.isEmpty() ? AppCfg().GetAppSettingsSubVerz("Report") : file));
    fld_GrafikDateiname->setVisible(!field.Grafik->IsDazeLabel);
    const QPoint corner = Fields().Bounds(field).topLeft();
    PopupAt(*smGrafikLayout, {corner.x(), std::max(corner.y(), ScrollOffset().y()) + MenuDistance});
    fld_GrafikDateiname->ShowTextRight();
}

QString TFieldsEditorForm::TypedGrafikDateiname() const {
    return ToForwardSlashes(DequoteStr(fld_GrafikDateiname->text().trimmed(), '"'));
}

void TFieldsEditorForm::SelectGrafikDatei() {
    const auto mouse = RestoreMouseAtExit();
    QString file = TypedGrafikDateiname();
    const TFormPtr dialog(CreateForm<TZNFileForm>(this));
    dialog->AlignWindow();
    const bool chosen = dialog->SelectFile(file, {".jpg", ".jpeg", ".png", ".bmp"}, true);
    if (!dialog) return; // the editor was closed, and the dialog with it
    if (chosen) {
        Fields().SetOrReloadSelectedImages(file);
        SetGeaendert();
    }
    FocusLayout();
}
