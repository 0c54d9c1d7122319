#include "shell/Splash.h"

#include "framework/config/ProgTexts.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/forms/Forms.h"
#include "platform/files/IniFile.h"
#include "shell/Logo.h"

namespace {

constexpr char Section[] = "Splash";
constexpr int ShownFor = 1200; // ms, minimum
const QColor Ground{0xF2, 0xFF, 0xF2};

TZNLabel* AddLabel(QWidget* splash, const QString& text, int fontHeight, const QRect& place,
                   Qt::Alignment alignment) {
    auto* label = new TZNLabel(text, splash);
    QFont font = GetStdFont();
    font.setPixelSize(fontHeight);
    label->setFont(font);
    label->setAlignment(alignment | Qt::AlignVCenter);
    label->setGeometry(place);
    return label;
}

} // namespace

TSplashForm::TSplashForm() {
    setWindowFlags(Qt::SplashScreen | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint);
    setFixedSize(391, 145);
    SetFill(Ground);

    AddLabel(this, QCoreApplication::applicationName(), 24, {14, 10, 200, 34}, Qt::AlignLeft);
    (new TLogo(this))->move(14, 46);
    auto* icon = new TZNImage(this);
    icon->SetPicture(ProgramIcon());
    icon->setGeometry(311, 12, 64, 64);
    AddLabel(this, GetAppVersionText(), GetStdFontHeight(), {195, 122, 182, 16}, Qt::AlignRight);
    CenterOnScreen();

    shown_.start();
    dialogTimer_.start(50);
    Connect(&dialogTimer_, &QTimer::timeout, this, [this] {
        if (QApplication::activeModalWidget()) hide();
    });
}

void TSplashForm::Finish() {
    const int rest = ShownFor - static_cast<int>(shown_.elapsed());
    PostCallAfter(this, std::max(0, rest), [this] { FreeForm(this); });
}

void TSplashForm::CenterOnScreen() {
    const int number = IniFile(AppCfg().GetIniDateiName()).ReadInteger(Section, "MainMonitor", 0);
    const QScreen* screen = QGuiApplication::screens().value(number);
    if (!screen) screen = QGuiApplication::primaryScreen();
    const QRect area = screen->geometry();
    move(area.x() + (area.width() - width()) / 2, area.y() + (area.height() - height()) / 2);
}

void TSplashForm::MousePressEvent(QMouseEvent*) {
    windowHandle()->startSystemMove();
}

void SaveSplashPos(const QWidget* mainForm) {
    IniFile ini(AppCfg().GetIniDateiName());
    ini.WriteInteger(Section, "MainLeft", mainForm->x());
    ini.WriteInteger(Section, "MainWidth", mainForm->width());
    ini.WriteInteger(Section, "MainMonitor",
                     static_cast<int>(QGuiApplication::screens().indexOf(mainForm->screen())));
    ini.Save();
}
