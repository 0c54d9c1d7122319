#include "online/web/QVSpMonOnlineClientIP.h"

#include "base/Abort.h"
#include "data/rules/times/RaceDay.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "online/web/IPClientDaze.h"
#include "online/web/IPClientROC.h"
#include "online/web/IPClientSIC.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

static constexpr int UsualInterval = 100 * Zeit::Sekunde;
static const QString Section = "QVSpMonOnlineClientIPForm_OnlineWeb";

// Returns the zero time, or today's midnight for a rehearsal or a competition with a wrong date.
static QDateTime DefaultStartingPoint() {
    const TQVWKDaten& wk = *AktWK();
    const QDateTime now = QDateTime::currentDateTime();
    if (!TRaceDay(wk).IsInRacePeriod(now)) return ZonelessDateTime(now.date(), QTime(0, 0));
    return ZonelessDateTime(wk.NzDatum.date(), QTime(0, 0).addSecs(wk.NullZeit / Zeit::Sekunde));
}

TQVSpMonOnlineClientIPForm::TQVSpMonOnlineClientIPForm(QWidget* owner)
    : TOLSpMonOnlineClientBaseForm(
          owner, "QVSpMonOnlineClientIPForm",
          {.Title = "Online-Monitor Client Web", .ReportId = 6130001, .Help = 6130}) {
    StartsSource = false;
    gb_ROC = new TServiceGroup(ROCService, this);
    gb_ROC->fld_Request->setToolTip("Andere Programme verwenden /getpunches.asp");
    gb_SIC = new TServiceGroup(SICService, this);
    gb_Daze = new TServiceGroup(DazeService, this);

    auto* const row = new QHBoxLayout;
    gb_Status->Items->addLayout(row);
    fld_IPName = AddControl<TZNCombobox>(row, "fld_IPName");
    fld_IPName->setToolTip("Web Server");
    fld_IPName->SetDesignWidth(180);
    for (TServiceGroup* group : Groups()) {
        tbReportLeft->Items->insertWidget(fld_IPName->count(), group);
        fld_IPName->addItem(MLText(group->Service.Caption));
    }
    fld_IPName->OnChange = [this] { InitClient(); };
    fld_AutoInterval = AddLabeled<TIntervalEdit>(row, "fld_AutoInterval", "Intervall [MMM:SS]");
    btn_StartWeb = AddPushButton(row, "btn_StartWeb", "Start_Action",
                                 "Automatische Abfragen starten", [this] { StartWebClient(); });
    btn_StopWeb = AddPushButton(row, "btn_StopWeb", "Anhalten", "Automatische Abfragen anhalten",
                                [this] { StopWebClient(); });
    btn_StopWeb->hide();
    row->addStretch(1);
    FormSettings.Bind(fld_IPName, "Server", 0, Section);
    FormSettings.Bind(fld_AutoInterval, "AutoInterval", UsualInterval, Section);

    Progressbar = Named("Progressbar", new TZNProgressbar(ReportStatusLine));
    Progressbar->setFixedWidth(300);
    RefreshAutoTimer.setSingleShot(true);
    Connect(&RefreshAutoTimer, &QTimer::timeout, this, [this] { StartRequestCycle(); });
}

TServiceGroup& TQVSpMonOnlineClientIPForm::ChosenGroup() const {
    return *Groups().at(fld_IPName->currentIndex());
}

// --- Life cycle ---

QString TQVSpMonOnlineClientIPForm::CfgFileName() {
    return WithSlash(AktWK()->aktWKVerz) + "SpClientIP.ini";
}

void TQVSpMonOnlineClientIPForm::ReadSettings() {
    TOLSpMonOnlineClientBaseForm::ReadSettings();
    ShowChosenGroup();
    const bool thisDayOnly = IniFile(ReportIniDateiName).ReadBool(Section, "ThisDayOnly", true);
    const IniFile ini(CfgFileName());
    for (TServiceGroup* group : Groups()) {
        group->fld_ThisDayOnly->setChecked(thisDayOnly);
        group->Show(ResetIfOtherRace(group->Service.ReadCfg(ini, DefaultStartingPoint())));
    }
}

TWebCfg TQVSpMonOnlineClientIPForm::ResetIfOtherRace(TWebCfg cfg) {
    if (TRaceDay(*AktWK()).IsOfRace(QDateTime(cfg.Start.date(), cfg.Start.time()))) return cfg;
    cfg.Start = DefaultStartingPoint();
    cfg.LastId = 0;
    return cfg;
}

void TQVSpMonOnlineClientIPForm::WriteSettings() {
    TOLSpMonOnlineClientBaseForm::WriteSettings();
    IniFile ini(ReportIniDateiName);
    ini.WriteBool(Section, "ThisDayOnly", ChosenGroup().fld_ThisDayOnly->isChecked());
    ini.Save();
}

void TQVSpMonOnlineClientIPForm::InitStatusLine() {
    ReportStatusLine->InitLayout(
        {Progressbar, new TZNMenuSeparator, stf_Geaendert, sep_Geaendert, stf_Hint});
}

void TQVSpMonOnlineClientIPForm::InitClient() {
    ShowChosenGroup();
    spReportLeft->SetIsOpen(true);
    ShowSourceInTitle(fld_IPName->currentText());
}

void TQVSpMonOnlineClientIPForm::ShowChosenGroup() {
    for (TServiceGroup* group : Groups()) group->setVisible(group == &ChosenGroup());
    ChosenGroup().SetIsOpen(true);
}

void TQVSpMonOnlineClientIPForm::FreeObjects() {
    RefreshAutoTimer.stop();
    request_.reset();
}

// --- Starting and stopping ---

void TQVSpMonOnlineClientIPForm::CheckWebSettings() {
    const TServiceGroup& group = ChosenGroup();
    InitClient(); // shows the fields, so that errors can be marked
    for (QWidget* edit :
         std::initializer_list<QWidget*>{fld_AutoInterval, group.fld_AnfDatum, group.fld_AnfZeit}) {
        if (IsEditFormatFehler(edit)) Abort();
    }
    CheckEingabe(fld_AutoInterval);
    CheckDlgFehler();
    for (QWidget* field : group.MissingFields()) SetDlgFehler(field, "Eingabe fehlt");
    CheckDlgFehler();

    const TWebCfg cfg = group.Cfg();
    const QString event = QString("/%1/").arg(SICEventPlaceholder);
    // Rejects a request that doesn't begin with a slash: it would become part of the host name.
    if (!cfg.Request.startsWith('/') ||
        (&group == gb_SIC && !cfg.Request.contains(event, Qt::CaseInsensitive))) {
        SetDlgFehler(group.fld_Request, "Abfrage Formatfehler");
        CheckDlgFehler();
    }
    const auto confirm = [this](const QString& value, const QString& usual, const char* question) {
        if (usual.isEmpty() || value.compare(usual, Qt::CaseInsensitive) == 0) return;
        if (!FrageNein(this, windowTitle(), question)) Abort();
    };
    confirm(cfg.URL, Service().UsualHost(),
            "Die Server-URL entspricht nicht der Standard-Vorgabe.\\\\nSind Sie sicher, dass Sie "
            "das aendern wollen?");
    confirm(cfg.Request, Service().UsualRequest,
            "Die Abfrage entspricht nicht der Standard-Vorgabe.\\\\nSind Sie sicher, dass Sie das "
            "aendern wollen?");
}

void TQVSpMonOnlineClientIPForm::ApplyStartingPoint(const TWebCfg& cfg) {
    ChosenGroup().ShowStartingPoint(ResetIfOtherRace(cfg));
    cfg_ = ChosenGroup().Cfg();
}

void TQVSpMonOnlineClientIPForm::StartWebClient() {
    ShowWebStatusMsg({}, true);
    ClearDlgFehler();
    CheckWebSettings();
    // If the server's name is missing, ConnectExt() tells the user.
    if (gb_Transfer->Servername().isEmpty()) gb_Transfer->ConnectExt();
    TWebCfg position = ChosenGroup().Cfg();
    const TWebCfg stored = Service().ReadCfg(IniFile(CfgFileName()), {});
    if (position.Id != stored.Id && position.LastId == stored.LastId) position.LastId = 0;
    ApplyStartingPoint(position);
    writtenCfg_.reset();
    isWriteFailing_ = false;
    WriteWebCfg();
    SaveAllSettings();
    hasAnswered_ = false;
    clock_.Clear();
    unitClocks_.assign(cfg_.DazeUnits.size(), {});
    loggedUnreadable_.clear();

    ReportGrid->FocusView(); // the button is disabled during each cycle, and would lose the focus
    btn_StartWeb->hide();
    btn_StopWeb->show();
    StartRequestCycle();
}

void TQVSpMonOnlineClientIPForm::StopWebClient() {
    RefreshAutoTimer.stop();
    btn_StartWeb->show();
    btn_StartWeb->setFocus();
    btn_StopWeb->hide();
    ShowWebStatusMsg({}, true);
    UpdateWebControls();
}

void TQVSpMonOnlineClientIPForm::UpdateWebControls() {
    const bool isStopped = btn_StopWeb->isHidden();
    btn_StopWeb->setEnabled(!IsWebReading);
    fld_IPName->setEnabled(isStopped);
    fld_AutoInterval->setEnabled(isStopped);
    ChosenGroup().EnableFields(isStopped);
}

void TQVSpMonOnlineClientIPForm::ShowWebStatusMsg(const QString& text, bool resetsProgress) {
    if (resetsProgress) {
        Progressbar->setValue(0);
        Progressbar->SetStatusText({});
    }
    ShowStatusMsg(text);
}
