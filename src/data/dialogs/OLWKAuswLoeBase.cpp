#include "data/dialogs/OLWKAuswLoeBase.h"

#include "data/competition/WKFolders.h"
#include "data/competition/WKNames.h"
#include "data/dialogs/WKListe.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"

namespace {

constexpr int NetworkImage = 9; // index in imlMenuSpeaker
constexpr int LayoutImage = 3;  // index in imlMenuExtras
constexpr int Margin = 3;
constexpr QSize DesignSize{620, 420};

const QColor LokalColor{0, 0x80, 0};
const QColor NetzwerkColor{0x80, 0, 0x80};

} // namespace

TOLWKAuswLoeBaseForm::TOLWKAuswLoeBaseForm(QWidget* owner, const char* name, const TDataKind& art)
    : TBaseDlgForm(owner, name), Kind(art), WKListDB(CreateWKListDB()) {
    resize(DesignSize);
    Items->setContentsMargins(Margin, Margin, Margin, Margin);
    Items->setSpacing(Margin);
    AddTopPanel();
    AddGrid();
}

void TOLWKAuswLoeBaseForm::AddTopPanel() {
    TopPanel = Named("TopPanel", new TZNMenuPanel(Qt::Horizontal));
    fld_AktDatenVerz = Named("fld_AktDatenVerz", new TZNVerzEdit);
    fld_AktDatenVerz->OnChange = [this] { UpdateListForDatenVerz(); };
    fld_AktDatenVerz->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        handled = IsEnter(*e); // Enter confirms the folder, and selects no row yet
        if (handled) AcceptTypedDatenVerz();
    };
    fld_AktDatenVerz->OnSelect = [this] { fld_WKListe->setFocus(); };
    fld_IsRemote = Named("fld_IsRemote", new TZNLabel);
    fld_IsRemote->setMargin(Margin);
    btn_Switch = Named("btn_Switch", new TZNButton);
    btn_Switch->SetImage(&ImageModul().imlMenuSpeaker, NetworkImage);
    btn_Switch->OnClick = [this] { SwitchBetweenLocalAndRemote(); };
    btn_RestoreGrid = Named("btn_RestoreGrid", new TZNButton);
    btn_RestoreGrid->setToolTip("Tabellen-Layout zuruecksetzen");
    btn_RestoreGrid->SetImage(&ImageModul().imlMenuExtras, LayoutImage);
    btn_RestoreGrid->OnClick = [this] { RestoreDefaultGridLayout(); };
    TopPanel->Items->addWidget(fld_AktDatenVerz, 1);
    for (QWidget* control :
         std::initializer_list<QWidget*>{fld_IsRemote, btn_Switch, btn_RestoreGrid}) {
        TopPanel->Items->addWidget(control);
    }
    Items->addWidget(TopPanel);
}

void TOLWKAuswLoeBaseForm::AddGrid() {
    fld_WKListe = Named("fld_WKListe", new TZNAuswahlGrid);
    tvWKListe = AddWKListView(*fld_WKListe, WKListDB);
    tvWKListe->NoDataText = Kind.NoneFoundText;
    tvWKListe->Column(WKCfg::WKNullzeit).SetVisible(!Kind.IsArchiv());
    Items->addWidget(fld_WKListe, 1);
}

void TOLWKAuswLoeBaseForm::InitForm() {
    AllowResize = true;
}

void TOLWKAuswLoeBaseForm::InitData() {
    StoreOrgGridLayout(*fld_WKListe);
    btn_OK->setEnabled(false);
}

void TOLWKAuswLoeBaseForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    ReadGridLayout(*fld_WKListe);
    fld_WKListe->setFocus();
    ShowInitialDatenVerz();
}

void TOLWKAuswLoeBaseForm::FreeObjects() {
    WriteGridLayout(*fld_WKListe);
}

// --- The root folder ---

void TOLWKAuswLoeBaseForm::ReportMissingVerz(const QString& verz) {
    ShowMeldung(this, "Warnung", MLText(MissingFolderText(verz)) + ":\n" + ToSystemPath(verz));
}

void TOLWKAuswLoeBaseForm::ShowInitialDatenVerz() {
    QString verz = AppCfg().*Kind.Akt.DatenVerz;
    // Only archives need this check. If the network folder of the competitions is missing, the main
    // window has already switched to the local one at program start.
    if (Kind.IsArchiv() && !IsFolder(verz) && IsNetzwerkLaufwerk(verz)) {
        ShowMeldung(
            this, "Warnung",
            "Der zuletzt benutzte Netzwerk-Ordner wurde nicht gefunden.\\\\nEs wird auf den "
            "lokalen Betrieb zurueckgesetzt.");
        verz = AppCfg().*Kind.Lokal.DatenVerz;
    }
    if (!IsFolder(verz)) {
        ReportMissingVerz(verz);
        verz = GetExistingVerz(verz);
    }
    fld_AktDatenVerz->SetVerz(verz);
}

// Shows the competitions of the typed folder. Keeps the list while the folder doesn't exist.
void TOLWKAuswLoeBaseForm::UpdateListForDatenVerz() {
    const QString verz = fld_AktDatenVerz->Verz();
    if (!fld_AktDatenVerz->Exists() || verz == NeuaktDatenVerz) return;
    NeuaktDatenVerz = verz;
    ReadWKListe();
}

void TOLWKAuswLoeBaseForm::AcceptTypedDatenVerz() {
    ResetFehler();
    CheckDatenVerz();
    UpdateListForDatenVerz();
    if (tvWKListe->RowCount() > 0) fld_WKListe->setFocus();
}

void TOLWKAuswLoeBaseForm::ShowIsRemote() {
    isRemote_ = IsNetzwerkLaufwerk(NeuaktDatenVerz);
    fld_IsRemote->setText(MLText(isRemote_ ? "Netzwerk" : "Lokal"));
    QPalette colors;
    colors.setColor(QPalette::WindowText, isRemote_ ? NetzwerkColor : LokalColor);
    fld_IsRemote->setPalette(colors);
    QFont font = fld_IsRemote->font();
    font.setBold(isRemote_);
    fld_IsRemote->setFont(font);
    btn_Switch->setToolTip(MLText(isRemote_ ? "Zeige letzten lokalen Stamm-Ordner"
                                            : "Zeige letzten Netzwerk-Stamm-Ordner"));
}

void TOLWKAuswLoeBaseForm::SwitchBetweenLocalAndRemote() {
    const QString lokal = AppCfg().*Kind.Lokal.DatenVerz;
    QString verz = isRemote_ ? lokal : AppCfg().*Kind.Remote.DatenVerz;
    if (verz.isEmpty()) {
        SystemBeep();
        return;
    }
    if (!IsFolder(verz)) {
        ReportMissingVerz(verz);
        verz = isRemote_ ? GetExistingVerz(verz) : lokal;
    }
    fld_AktDatenVerz->SetVerz(verz);
    fld_WKListe->setFocus();
}

// --- The list ---

void TOLWKAuswLoeBaseForm::ReadWKListe() {
    const TWaitCursor wait;
    ShowIsRemote();
    {
        const TGridUpdate update(*tvWKListe);
        Guarded([this] {
            ReadWKList(NeuaktDatenVerz, Kind.WKApp, WKListDB);
            DistinguishSameNames();
        });
    }
    FocusLastWK();
    btn_OK->setEnabled(tvWKListe->RowCount() > 0);
    // If the user is typing a path, the focus stays there.
    if (fld_AktDatenVerz->hasFocus()) return;
    QWidget* const next =
        btn_OK->isEnabled() ? static_cast<QWidget*>(fld_WKListe) : fld_AktDatenVerz;
    next->setFocus();
}

void TOLWKAuswLoeBaseForm::DistinguishSameNames() {
    QHash<QString, int> counts;
    const auto bez = [this] { return WKListDB.FieldByName(WKCfg::WKBez).AsString(); };
    for (WKListDB.First(); !WKListDB.Eof(); WKListDB.Next()) ++counts[bez()];
    for (WKListDB.First(); !WKListDB.Eof(); WKListDB.Next()) {
        if (counts.value(bez()) < 2) continue;
        const QString text =
            BezWithUnusualFolder(bez(), WKListDB.FieldByName("WKOrdner").AsString());
        WKListDB.Edit();
        WKListDB.FieldByName(WKCfg::WKBez).SetValue(text.left(80));
        WKListDB.Post();
    }
}

void TOLWKAuswLoeBaseForm::FocusLastWK() {
    const QString last = QFileInfo(QDir::cleanPath(AppCfg().*Kind.Akt.LastVerz)).fileName();
    const int count = tvWKListe->RowCount();
    int row = 0;
    while (row < count - 1 && tvWKListe->Value(tvWKListe->RecordAt(row), "WKOrdner")
                                      .toString()
                                      .compare(last, Qt::CaseInsensitive) != 0) {
        ++row;
    }
    if (row < count) tvWKListe->FocusRow(row);
}

void TOLWKAuswLoeBaseForm::RestoreDefaultGridLayout() {
    tvWKListe->RestoreFromIni(GetFormIniName(), false);
    fld_WKListe->setFocus();
}

void TOLWKAuswLoeBaseForm::CheckDatenVerz() {
    if (fld_AktDatenVerz->IsNull()) {
        SetFehler(fld_AktDatenVerz, "Bitte waehlen Sie den Stamm-Ordner aus!");
    } else if (!fld_AktDatenVerz->Exists()) {
        SetFehler(fld_AktDatenVerz, MissingFolderText(fld_AktDatenVerz->Verz()));
    }
    CheckFehler();
}

QString TOLWKAuswLoeBaseForm::SelectedWKVerzOrAbort() {
    CheckDatenVerz();
    const QString ordner = tvWKListe->FocusedValue("WKOrdner").toString();
    const QString verz = NeuaktDatenVerz + ordner;
    if (ordner.isEmpty() || !IsFolder(verz)) {
        ShowFehlerAbort(this, MissingFolderText(verz));
    }
    return verz;
}
