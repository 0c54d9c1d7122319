#include "framework/controls/forms/FormSteps.h"

#include "base/Abort.h"
#include "framework/controls/ZNPanels.h"
#include "framework/controls/edits/InputControl.h"
#include "platform/system/System.h"

void RunQuietly(const QObject* form, const std::function<void()>& step) {
    const QString name = form->objectName(); // the step may delete the form
    try {
        step();
    } catch (const EAbort&) {
    } catch (...) {
        qWarning().noquote() << name + ':' << ErrorText(std::current_exception());
    }
}

void UpdateLayouts(QWidget* panel) {
    for (QObject* child : panel->children()) {
        if (auto* part = qobject_cast<QWidget*>(child)) UpdateLayouts(part);
    }
    if (QLayout* layout = panel->layout()) {
        layout->invalidate();
        layout->activate();
    }
}

void RevealAndFocus(QWidget* control) {
    for (QWidget* part = control; part; part = part->parentWidget()) {
        if (auto* panel = dynamic_cast<TZNFoldPanel*>(part)) panel->SetIsOpen(true);
        if (auto* box = qobject_cast<QScrollArea*>(part)) box->ensureWidgetVisible(control);
        QWidget* pages = part->parentWidget() ? part->parentWidget()->parentWidget() : nullptr;
        if (auto* tabs = qobject_cast<QTabWidget*>(pages)) tabs->setCurrentWidget(part);
    }
    control->setFocus(Qt::TabFocusReason);
}

void AbortOnUnreadableInput(QWidget* form) {
    for (QWidget* control : form->findChildren<QWidget*>()) {
        const bool isPart = control->window() == form && control->isEnabled();
        if (!isPart || !IsEditFormatFehler(control)) continue;
        SystemBeep(Beep::Error);
        RevealAndFocus(control);
        Abort();
    }
}
