#include "framework/dialogs/ZNVerzDlg.h"

#include "base/Abort.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/DefaultFolders.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/ZNFolderShortcuts.h"
#include "framework/dialogs/ZNVerzTree.h"
#include "platform/files/Files.h"

namespace {
constexpr int NewFolderImage = 3;
constexpr int Margin = 3;
} // namespace

TZNVerzForm::TZNVerzForm(QWidget* owner, const char* name) : TBaseDlgForm(owner, name) {
    setWindowTitle("Ordner auswaehlen");
    resize(400, 520);
    Items->setContentsMargins(Margin, Margin, Margin, Margin);
    Items->setSpacing(Margin);

    TopPanel = Named("TopPanel", new TZNMenuPanel(Qt::Horizontal));
    fld_AktVerz = Named("fld_AktVerz", new TZNPathBar);
    fld_AktVerz->OnSelect = [this] { SetVerz(fld_AktVerz->Path()); };
    btn_NeuVerz = Named("btn_NeuVerz", new TZNButton);
    btn_NeuVerz->setToolTip("Neuer Ordner");
    btn_NeuVerz->SetImage(&ImageModul().imlSonst, NewFolderImage);
    btn_NeuVerz->OnClick = [this] { CreateVerz(); };
    TopPanel->Items->addWidget(fld_AktVerz, 1);
    TopPanel->Items->addWidget(btn_NeuVerz);
    Items->addWidget(TopPanel);

    WorkPanel = Named("WorkPanel", new TZNMenuPanel(Qt::Vertical));
    fld_Places = Named("fld_Places", new TZNFolderShortcuts);
    fld_Places->OnSelect = [this](const QString& verz) { SetVerz(verz); };
    fld_Verz = Named("fld_Verz", new TZNVerzTree);
    fld_Verz->setToolTip("Rechte Maustaste: Ordner anlegen oder umbenennen");
    fld_Verz->OnSelect = [this] { SetVerz(fld_Verz->Verz()); };
    fld_Verz->OnContextMenu = [this](QPoint place) { PopupContextMenu(place); };
    fld_Verz->OnRenameFailed = [this](const QString& verz) {
        ShowFehler(this, MLText("Ordner kann nicht umbenannt werden") + ": " + ToSystemPath(verz));
    };
    WorkPanel->Items->addWidget(fld_Places);
    WorkPanel->Items->addWidget(fld_Verz, 1);
    Items->addWidget(WorkPanel, 1);
    CreateContextMenu();
}

void TZNVerzForm::CreateContextMenu() {
    smContext = Named("smContext", new TZNSubMenu(this));
    auto* group = Named("gbReportLine", new TZNGroupbox("Ordner"));
    group->SetUserCanFold(false);
    Named("smpReportLine", smContext->AddColumn())->Items->addWidget(group);
    miRenameVerz = AddMenuItem(group, "miRenameVerz", "Ordner umbenennen", {}, {},
                               [this] { StartRenamingVerz(); });
    miNeuVerz = AddMenuItem(group, "miNeuVerz", "Neuer Ordner", {}, {}, [this] { CreateVerz(); });
}

void TZNVerzForm::InitForm() {
    HelpContext = 10360;
    AllowResize = true;
    IsDarkLayer = false;
}

void TZNVerzForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    fld_Verz->setFocus();
}

void TZNVerzForm::ValidateData() {
    const QPointer<QWidget> self = this;
    ProcessMessages(); // completes the renaming of a folder
    if (!self) Abort();
}

// --- The folder ---

bool TZNVerzForm::SelectVerz(QString& verz) {
    Open(verz);
    if (ShowModal() != mrOk) return false;
    verz = Verz();
    return true;
}

void TZNVerzForm::Open(const QString& verz) {
    const QString wanted = verz.isEmpty() ? DocumentsFolder() : WithSlash(verz);
    QString found = GetExistingVerz(wanted);
    if (found != wanted) {
        ShowMeldung(Owner(), "Warnung",
                    MLText(MissingFolderText(wanted)) + ":\n" + ToSystemPath(wanted));
    }
    if (found.isEmpty()) found = QDir::homePath(); // the disk itself is gone
    fld_Places->Read();
    fld_Verz->Read();
    fld_AktVerz->SetPath({});
    SetVerz(QFileInfo(PathAsOnDisk(found)).absoluteFilePath());
}

void TZNVerzForm::SetVerz(const QString& verz) {
    PathAsOnDisk(WithSlash(verz)); // throws if the folder doesn't answer, for which Qt would wait
    fld_AktVerz->SetPath(verz);
    fld_Verz->SetVerz(Verz());
    VerzChanged();
}

// --- New folders and other names ---

void TZNVerzForm::PopupContextMenu(QPoint place) {
    smContext->PopupFromPos(place);
    miNeuVerz->setFocus();
}

void TZNVerzForm::CreateVerz() {
    HideSubMenus(this);
    fld_Verz->setFocus();
    if (fld_Verz->Verz().isEmpty()) {
        SystemBeep();
    } else if (!fld_Verz->CreateVerz()) {
        ShowFehler(this, MLText("Ordner kann nicht erstellt werden") + ": " + ToSystemPath(Verz()));
    }
}

void TZNVerzForm::StartRenamingVerz() {
    HideSubMenus(this);
    fld_Verz->setFocus();
    if (!fld_Verz->StartRenaming()) SystemBeep();
}

// Esc and Enter end the renaming of a folder, not the dialog.
bool TZNVerzForm::FormKeyDown(QKeyEvent* e) {
    return !fld_Verz->IsEditing() && TBaseDlgForm::FormKeyDown(e);
}
