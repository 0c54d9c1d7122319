#include "shell/OLInfoDlg.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/ProgTexts.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "shell/Logo.h"

namespace {

constexpr int IconSize = 64;
constexpr int TitleHeight = 20; // pixels
constexpr int LineGap = 14;
constexpr int PanelMargin = 18;

TZNLabel* AddLabel(const QString& text, QBoxLayout* to) {
    auto* label = new TZNLabel(text);
    label->setAlignment(Qt::AlignCenter);
    to->addWidget(label);
    return label;
}

TZNButton* AddLink(const char* name, const QString& caption, const QString& address,
                   QBoxLayout* to) {
    auto* link = Named(name, new TZNButton);
    link->SetLinkButton(true);
    link->Options.Font[csNormal] = link->Options.Font[csFocused] = Qt::blue;
    link->setText(caption);
    link->setToolTip(address);
    link->OnClick = [address] {
        if (!OpenWithDesktop(address)) SystemBeep();
    };
    to->addWidget(link, 0, Qt::AlignHCenter);
    return link;
}

QString ReadMakerEntry(const char* key) {
    return IniFile(AppCfg().AppInstallVerz + "defaults.ini").ReadString("Maker", key);
}

} // namespace

QString MakersWebAddress() {
    return ReadMakerEntry("Web");
}

QString MakersMailAddress() {
    return ReadMakerEntry("EMail");
}

TOLInfoForm::TOLInfoForm(QWidget* owner) : TBaseDlgForm(owner, "OLInfoForm") {
    Items->setSpacing(LineGap);
    AddProgramInfo();
    AddSupportLinks();
    AddLicensesLink();
    miHilfe->hide(); // there is no help page for this dialog
    btn_OK->hide();
    btn_Cancel->setText("Schliessen");
}

void TOLInfoForm::AddProgramInfo() {
    AppIcon = Named("AppIcon", new TZNImage);
    AppIcon->SetPicture(ProgramIcon());
    AppIcon->setFixedSize(IconSize, IconSize);
    fld_AppTitel = Named("fld_AppTitel", new TZNLabel);
    fld_CopyRight = Named("fld_CopyRight", new TZNLabel);
    auto* texts = new QVBoxLayout;
    texts->addWidget(fld_AppTitel, 1, Qt::AlignBottom);
    texts->addWidget(fld_CopyRight, 1, Qt::AlignTop);
    auto* program = new QHBoxLayout;
    program->setSpacing(LineGap);
    program->addStretch();
    program->addWidget(AppIcon);
    program->addLayout(texts);
    program->addStretch();
    Items->addLayout(program);
}

void TOLInfoForm::AddSupportLinks() {
    const QString web = MakersWebAddress(), mail = MakersMailAddress();
    if (web.isEmpty() && mail.isEmpty()) return;
    auto* support = Named("SupportPanel", new TZNWorkPanel);
    auto* lines = new QVBoxLayout(support);
    lines->setContentsMargins(PanelMargin, PanelMargin, PanelMargin, PanelMargin);
    lines->setSpacing(LineGap);
    if (!web.isEmpty()) {
        AddLabel("Aktuelle Informationen, Downloads und Bugfixes finden Sie auf", lines);
        URLWeb = AddLink("URLWeb", "Tessarivandel online", web, lines);
    }
    if (!mail.isEmpty()) {
        AddLabel("Falls Sie etwas vermissen, fragen Sie die", lines);
        URLEMail = AddLink("URLEMail", "Tessarivandel Hotline", "mailto:" + mail, lines);
    }
    Items->addWidget(support);
}

void TOLInfoForm::AddLicensesLink() {
    const QString folder = AppCfg().AppInstallVerz + "Licenses";
    if (!IsFolder(folder)) return;
    auto* lines = new QVBoxLayout;
    AddLabel("Die Lizenzen der enthaltenen Bibliotheken liegen im Ordner", lines);
    URLLicenses = AddLink("URLLicenses", ToSystemPath(folder), ToSystemPath(folder), lines);
    Items->addLayout(lines);
}

void TOLInfoForm::InitData() {
    fld_AppTitel->setText(GetAppVersionText());
    fld_CopyRight->setText(ProgramName());
    QFont font = fld_AppTitel->font();
    font.setPixelSize(TitleHeight);
    font.setBold(true);
    fld_AppTitel->setFont(font);
}
