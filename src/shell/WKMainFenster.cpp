#include "shell/WKMainFenster.h"

#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

namespace {

constexpr char RecentWindows[] = "RecentWindows";
constexpr char Favourites[] = "Favourites";
constexpr int Width = 245;
constexpr int Height = 665;

QString NativeText(const QObject* component, const QString& property) {
    const TMLTranslator* translator = TMLTranslator::Instance();
    const QString native =
        translator ? translator->FindOwnerNative(component, property) : QString();
    return native.isEmpty() ? component->property(property.toLatin1()).toString() : native;
}

} // namespace

TWKMainFensterForm::TWKMainFensterForm(QWidget* owner) : TZNTitleForm(owner, Qt::Window) {
    setObjectName("WKMainFensterForm");
    setMinimumSize(160, 200);
    setMaximumWidth(3 * Width); // it is shown beside other windows, and never maximised
    resize(Width, Height);
    btn_CloseForm->hide();
    FormIcon->SetImage(&ImageModul().imlMenuCfg, 3);
    miHilfe->hide();

    tbFenster = Named("tbFenster", new TZNToolBar(Qt::Vertical, this));
    tbFenster->SetFill(Look::Track);
    tbFenster->Items->setContentsMargins(3, 3, 3, 3);
    tbFenster->Items->setSpacing(3);
    MainLayout->addWidget(tbFenster, 1);
    fld_OpenReports = AddGroup("fld_OpenReports");
    miCloseReportForms = AddCloseAllButton("miCloseReportForms", fld_OpenReports);
    fld_Favoriten = AddGroup("fld_Favoriten");
    fld_OpenWorks = AddGroup("fld_OpenWorks");
    miCloseWorkForms = AddCloseAllButton("miCloseWorkForms", fld_OpenWorks);
    UpdateCloseButtons();
    Translate();
}

TZNGroupbox* TWKMainFensterForm::AddGroup(const char* name) {
    auto* group = Named(name, new TZNGroupbox);
    group->setMinimumHeight(2 * group->HeaderHeight());
    tbFenster->Items->addWidget(group);
    return group;
}

TZNButton* TWKMainFensterForm::AddCloseAllButton(const char* name, TZNGroupbox* group) {
    auto* button = Named(name, new TZNButton);
    button->setFocusPolicy(Qt::NoFocus);
    button->SetLinkButton(true);
    button->OnClick = [this, group] { CloseListedForms(group); };
    group->Items->addWidget(button, 0, Qt::AlignRight);
    return button;
}

void TWKMainFensterForm::Translate() {
    setWindowTitle(MLText("Fensters"));
    fld_OpenReports->SetCaption(MLText("Berichte"));
    fld_Favoriten->SetCaption(MLText("Favoriten"));
    fld_OpenWorks->SetCaption(MLText("Work_Forms"));
    miCloseReportForms->setText(MLText("Alle schliessen"));
    miCloseReportForms->setToolTip(MLText("Alle offenen Berichte schliessen"));
    miCloseWorkForms->setText(MLText("Alle schliessen"));
    miCloseWorkForms->setToolTip(MLText("Alle offenen Arbeitsfenster schliessen"));
    for (TLine* favorit : Lines(fld_Favoriten)) UpdateFavoritTexts(favorit);
}

void TWKMainFensterForm::FormCloseQuery(bool& canClose) {
    SystemBeep(Beep::Warning);
    canClose = false;
}

// --- Lines ---

std::vector<TZNFensterMenuItem*> TWKMainFensterForm::Lines(const TZNGroupbox* group) const {
    std::vector<TLine*> lines;
    for (int i = 0; i < group->Items->count(); ++i) {
        auto* line = dynamic_cast<TLine*>(group->Items->itemAt(i)->widget());
        if (line) lines.push_back(line);
    }
    return lines;
}

TZNFensterMenuItem* TWKMainFensterForm::FindLineOf(const QWidget* form) const {
    for (const TZNGroupbox* group : {fld_OpenReports, fld_OpenWorks}) {
        for (TLine* line : Lines(group)) {
            if (line->OrgForm == form) return line;
        }
    }
    return nullptr;
}

TZNFensterMenuItem* TWKMainFensterForm::AddLine(TZNMenuItem* menuItem, TZNGroupbox* group) {
    auto* line = new TLine;
    line->OrgMenuItem = menuItem;
    if (menuItem) line->btnForm->SetImage(menuItem->Images(), menuItem->ImageIndex());
    group->Items->insertWidget(static_cast<int>(Lines(group).size()), line);
    return line;
}

// Deletes the line later, because a click on this line may have caused the call.
void TWKMainFensterForm::RemoveLine(TLine* line) {
    line->hide();
    line->parentWidget()->layout()->removeWidget(line);
    line->deleteLater();
}

void TWKMainFensterForm::UpdateCloseButtons() {
    miCloseReportForms->setVisible(!Lines(fld_OpenReports).empty());
    miCloseWorkForms->setVisible(!Lines(fld_OpenWorks).empty());
}

// --- Open windows ---

void TWKMainFensterForm::AddForm(TZNMenuItem* menuItem, QWidget* form,
                                 IFensterListe::TFensterArt art) {
    TLine* line =
        AddLine(menuItem, art == IFensterListe::faReport ? fld_OpenReports : fld_OpenWorks);
    line->OrgForm = form;
    line->btnForm->setText(form->windowTitle());
    line->btnForm->setToolTip(menuItem ? menuItem->toolTip() : QString());
    line->btnForm->OnClick = [this, line] {
        if (line->OrgForm) BringToFront(line->OrgForm);
    };
    line->btnClose->setToolTip(MLText("Dieses Fenster schliessen"));
    line->btnClose->OnClick = [line] {
        if (line->OrgForm) line->OrgForm->close();
    };
    line->btnFav->setToolTip(MLText("Dieses Fenster zu Favoriten hinzufuegen"));
    line->btnFav->OnClick = [this, line] { AddFavorit(line->OrgMenuItem); };
    line->btnFav->setVisible(menuItem);
    ShowOpenIndicator(menuItem);
    UpdateCloseButtons();
}

void TWKMainFensterForm::RemoveForm(const QWidget* form) {
    TLine* line = FindLineOf(form);
    if (!line) return;
    const QPointer<TZNMenuItem> menuItem = line->OrgMenuItem;
    RemoveLine(line);
    ShowOpenIndicator(menuItem);
    UpdateCloseButtons();
}

void TWKMainFensterForm::SetMinimizedMark(const QWidget* form, bool minimized) {
    if (TLine* line = FindLineOf(form)) line->btnForm->SetHighlightLink(minimized);
}

void TWKMainFensterForm::SetCaption(const QWidget* form, const QString& caption) {
    if (TLine* line = FindLineOf(form)) line->btnForm->setText(caption);
}

void TWKMainFensterForm::BringToFront(QWidget* form) {
    SetMinimizedMark(form, false);
    if (form->isMinimized()) form->showNormal();
    form->show();
    form->raise();
    form->activateWindow();
}

void TWKMainFensterForm::CloseListedForms(TZNGroupbox* group) {
    std::vector<QPointer<QWidget>> forms;
    for (const TLine* line : Lines(group)) forms.insert(forms.begin(), line->OrgForm);
    for (const auto& form : forms) {
        if (form) form->close();
        ProcessMessages();
    }
}

// --- Favourites ---

TZNFensterMenuItem* TWKMainFensterForm::FindFavorit(const TZNMenuItem* menuItem) const {
    for (TLine* line : Lines(fld_Favoriten)) {
        if (menuItem && line->OrgMenuItem == menuItem) return line;
    }
    return nullptr;
}

void TWKMainFensterForm::AddFavorit(TZNMenuItem* menuItem) {
    if (Lines(fld_Favoriten).size() >= MaxFavoriten) {
        ShowFehler(this, "Es duerfen maximal 10 Favoriten angelegt werden.");
    } else if (!menuItem || FindFavorit(menuItem)) {
        SystemBeep(Beep::Warning);
    } else {
        AddFavoritLine(menuItem);
    }
}

void TWKMainFensterForm::AddFavoritLine(TZNMenuItem* menuItem) {
    TLine* line = AddLine(menuItem, fld_Favoriten);
    line->SwitchToFav();
    line->btnForm->OnClick = [line] {
        if (line->OrgMenuItem) line->OrgMenuItem->Click();
    };
    line->btnFav->OnClick = [this, line] { RemoveLine(line); };
    UpdateFavoritTexts(line);
    ShowOpenIndicator(menuItem);
}

void TWKMainFensterForm::UpdateFavoritTexts(TLine* favorit) const {
    if (!favorit->OrgMenuItem) return;
    favorit->btnForm->setText(favorit->OrgMenuItem->text());
    favorit->btnForm->setToolTip(favorit->OrgMenuItem->toolTip());
    favorit->btnFav->setToolTip(MLText("Dieses Fenster aus den Favoriten entfernen"));
    favorit->btnClose->setToolTip(MLText("Dieses Fenster ist bereits geoeffnet"));
}

void TWKMainFensterForm::ShowOpenIndicator(const TZNMenuItem* menuItem) {
    TLine* favorit = FindFavorit(menuItem);
    if (!favorit) return;
    bool open = false;
    for (const TZNGroupbox* group : {fld_OpenReports, fld_OpenWorks}) {
        for (const TLine* line : Lines(group)) open |= line->OrgMenuItem == menuItem;
    }
    favorit->ShowOpenIndicator(open);
}

void TWKMainFensterForm::EnableFavoriten(bool enable) {
    for (TLine* line : Lines(fld_Favoriten)) line->setEnabled(enable);
}

// --- The settings file ---

void TWKMainFensterForm::SaveWindowList(const QString& iniFileName) const {
    IniFile ini(iniFileName);
    const auto write = [&](const char* section, const TZNGroupbox* group, auto value) {
        ini.EraseSection(section);
        int number = 0;
        for (const TLine* line : Lines(group)) {
            if (!line->OrgMenuItem) continue;
            ini.WriteString(section, QString::number(number++), value(*line->OrgMenuItem));
        }
    };
    write(RecentWindows, fld_OpenWorks, [](const TZNMenuItem& item) { return item.objectName(); });
    write(Favourites, fld_Favoriten, [](const TZNMenuItem& item) {
        return item.objectName() + ';' + NativeText(&item, "text") + ';' +
               NativeText(&item, "toolTip");
    });
    ini.Save();
}

std::vector<QPointer<TZNMenuItem>>
TWKMainFensterForm::LoadWindowList(const QString& iniFileName,
                                   const std::function<TZNMenuItem*(const QString&)>& find) {
    const IniFile ini(iniFileName);
    // Ignores menu entries without a command.
    const auto entry = [&](const char* section, const QString& key) {
        TZNMenuItem* item = find(ini.ReadString(section, key).section(';', 0, 0));
        return item && item->OnClick ? item : nullptr;
    };
    for (const QString& key : ini.Keys(Favourites)) {
        TZNMenuItem* menuItem = entry(Favourites, key);
        if (menuItem && !FindFavorit(menuItem)) AddFavoritLine(menuItem);
    }
    std::vector<QPointer<TZNMenuItem>> recent;
    for (const QString& key : ini.Keys(RecentWindows)) {
        if (TZNMenuItem* menuItem = entry(RecentWindows, key)) recent.emplace_back(menuItem);
    }
    return recent;
}
