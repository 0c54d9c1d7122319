#include "shell/Logo.h"

#include "framework/basics/ZNML.h"
#include "framework/config/ProgTexts.h"
#include "framework/controls/ZNControlsBase.h"
#include "platform/system/System.h"

namespace {
constexpr int NameHeight = 40;
constexpr int LineHeight = 17;
} // namespace

TLogo::TLogo(QWidget* parent) : TGuarded(parent) {
    setFixedSize(373, 67);
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void TLogo::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.setRenderHint(QPainter::Antialiasing);
    QFont font = GetStdFont();
    font.setBold(true);
    font.setPixelSize(NameHeight);
    canvas.setFont(font);
    canvas.setPen(Look::Glyph);
    canvas.drawText(0, 0, width(), NameHeight + 7, Qt::AlignLeft | Qt::AlignVCenter, ProgramName());
    font.setBold(false);
    font.setPixelSize(LineHeight - 2);
    canvas.setFont(font);
    canvas.drawText(2, NameHeight + 7, width(), LineHeight + 3, Qt::AlignLeft | Qt::AlignVCenter,
                    MLText("Staffel-Orientierungslauf"));
}

QIcon ProgramIcon() {
    return QIcon(ProgramFolder() + "icons/quarvelle.ico");
}
