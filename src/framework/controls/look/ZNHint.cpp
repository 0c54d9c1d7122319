#include "framework/controls/look/ZNHint.h"

#include "framework/controls/ZNControlsBase.h"
#include "framework/controls/forms/Guard.h"

#include <QtWidgets>

namespace {

constexpr int HideAfter = 5000; // ms

class THints : public QObject {
public:
    explicit THints(QObject* parent) : QObject(parent) { parent->installEventFilter(this); }

private:
    bool eventFilter(QObject* receiver, QEvent* e) final {
        auto* control = qobject_cast<QWidget*>(receiver);
        if (e->type() != QEvent::ToolTip || !control || control->toolTip().isEmpty()) return false;
        Guarded([&] {
            QToolTip::showText(static_cast<QHelpEvent*>(e)->globalPos(),
                               EscapeHint(control->toolTip()), control, {}, HideAfter);
        });
        return true;
    }
};

} // namespace

QString EscapeHint(const QString& text) {
    return Qt::mightBeRichText(text)
               ? "<p style='white-space:pre-wrap'>" + text.toHtmlEscaped() + "</p>"
               : text;
}

void InstallHints() {
    new THints(qApp);
    QToolTip::setFont(GetStdFont());
    QPalette colors = QToolTip::palette();
    for (const auto role : {QPalette::ToolTipBase, QPalette::Window}) {
        colors.setColor(role, QColor(0xFF, 0xFF, 0xCE));
    }
    for (const auto role : {QPalette::ToolTipText, QPalette::WindowText}) {
        colors.setColor(role, Qt::blue);
    }
    QToolTip::setPalette(colors);
}
