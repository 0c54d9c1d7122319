#include "framework/config/ProgTexts.h"
#include "framework/config/QVAppCfg.h"
#include "shell/Logo.h"
#include "shell/Splash.h"
#include "shell/WKMain.h"

namespace {

constexpr int LogoMargin = 25;
constexpr int IconSize = 96;
const QColor Ground{0xF2, 0xFF, 0xF2};

TZNTextPanel* AddField(const char* name, TZNStatusLine* line) {
    auto* field = Named(name, new TZNTextPanel(line));
    field->SetFrame(Look::Frame, {});
    // If space is short, only the field with the folder gets narrower, not this one.
    field->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    return field;
}

// Adds a label, which can be coloured and shortened, unlike a panel.
TZNLabel* AddLabelField(const char* name, TZNStatusLine* line) {
    auto* field = Named(name, new TZNLabel(line));
    field->setContentsMargins(6, 0, 6, 0);
    return field;
}

} // namespace

TWKMainForm::TWKMainForm(QWidget* owner, TSplashForm* splash)
    : TZNTitleForm(owner, Qt::Window), splash_(splash) {
    setWindowIcon(ProgramIcon());
    BuildTitleBar();
    mnHauptMenue = Named("mnHauptMenue", new TZNMenuBar(this));
    mnHauptMenue->setEnabled(false);
    MainLayout->addWidget(mnHauptMenue);
    menuKeys_.emplace(*mnHauptMenue, std::initializer_list<TZNMenuItem*>{miCfg, miHilfe});
    BuildLogoArea();
    BuildStatusLine();
    // Our Connect() can't copy the QSessionManager. Qt's connect() catches no exceptions, so the
    // handler must not throw.
    connect(qApp, &QGuiApplication::commitDataRequest, this, &TWKMainForm::HandleShutdownRequest);
    qApp->installEventFilter(this);
}

void TWKMainForm::BuildTitleBar() {
    FormIcon->SetImage(&ImageModul().imlMenuMain, 0);
    btn_MinForm->show();
    btn_MinForm->OnClick = [this] { showMinimized(); };
    btn_CloseForm->setToolTip("Programm beenden");
    miCfg = AddTitleItem("miCfg", "Einstellungen", "Einstellungen", 7);
}

void TWKMainForm::BuildLogoArea() {
    auto* ground = Named("Ground", new TZNStyledPanel(this));
    ground->SetFill(Ground);
    ground->SetFrame(Look::Frame, {});
    MainLayout->addWidget(ground, 1);

    lbl_Init = Named("lbl_Init", new TZNTextPanel(ground));
    lbl_Init->SetFrame(Look::Frame, {});
    lbl_Init->SetCaption("Bitte warten, initialisiere ...");
    auto* icon = Named("img_Icon", new TZNImage(ground));
    icon->SetPicture(ProgramIcon());
    icon->setFixedSize(IconSize, IconSize);

    auto* places = new QGridLayout(ground);
    places->setContentsMargins(LogoMargin, LogoMargin, LogoMargin, LogoMargin);
    places->addWidget(Named("img_Logo", new TLogo(ground)), 0, 0, Qt::AlignTop | Qt::AlignLeft);
    places->addWidget(lbl_Init, 1, 0, 1, 2, Qt::AlignVCenter);
    places->addWidget(icon, 2, 1, Qt::AlignBottom | Qt::AlignRight);
    places->setRowStretch(1, 1);
}

void TWKMainForm::BuildStatusLine() {
    MainStatusLine = Named("MainStatusLine", new TZNStatusLine(this));
    MainLayout->addWidget(MainStatusLine);
    stf_ChipSystem = AddField("stf_ChipSystem", MainStatusLine);
    stf_WKVerz = AddLabelField("stf_WKVerz", MainStatusLine);
    stf_WKVerz->SetEllipsis(ekPath);
    stf_IsRemote = AddLabelField("stf_IsRemote", MainStatusLine);
    stf_CopyRight = AddField("stf_CopyRight", MainStatusLine);
    stf_AppDatum = AddField("stf_AppDatum", MainStatusLine);
    auto* afterChips = new TZNMenuSeparator;
    auto* afterVerz = new TZNMenuSeparator;
    wkFields_ = {stf_ChipSystem, afterChips, stf_WKVerz, afterVerz};
    MainStatusLine->InitLayout({stf_ChipSystem, afterChips, stf_WKVerz, afterVerz, stf_IsRemote,
                                new TZNMenuSeparator, stf_CopyRight, new TZNMenuSeparator,
                                stf_AppDatum});
}
