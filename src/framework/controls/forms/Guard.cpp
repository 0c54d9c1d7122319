#include "framework/controls/forms/Guard.h"

#include "base/Abort.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/files/Files.h"

#include <QDebug>
#include <QScopedValueRollback>

namespace {

TErrorHandler& InstalledErrorHandler() {
    static TErrorHandler handler;
    return handler;
}

void Log(std::exception_ptr error) {
    qWarning().noquote() << "Fehler:" << ErrorText(error);
}

void Report(std::exception_ptr error) {
    static bool reporting = false;
    const TErrorHandler handler = InstalledErrorHandler();
    if (!handler || reporting) {
        Log(error);
        return;
    }
    const QScopedValueRollback running(reporting, true);
    handler(error);
}

} // namespace

void SetErrorHandler(TErrorHandler handler) {
    InstalledErrorHandler() = std::move(handler);
}

QString ErrorText(std::exception_ptr error) {
    try {
        std::rethrow_exception(error);
    } catch (const EKarteiEngineError& e) {
        return KarteiErrorText(e);
    } catch (const EFileError& e) {
        return MLText(e.Text) + QString::fromUtf8(e.what()).mid(e.Text.size());
    } catch (const std::exception& e) {
        return QString::fromUtf8(e.what());
    } catch (...) {
        return MLText("Unbekannter Fehler");
    }
}

void HandleException() noexcept {
    if (IsUnattended()) return FailOutcome(std::current_exception());
    try {
        throw;
    } catch (const EAbort&) {
    } catch (...) {
        try {
            Report(std::current_exception());
        } catch (const EAbort&) { // the handler aborted after its own error box
        } catch (...) {
            Log(std::current_exception());
        }
    }
}

void PostCall(QObject* context, std::function<void()> code) {
    QMetaObject::invokeMethod(context, TGuardedHandler(std::move(code)), Qt::QueuedConnection);
}

void PostCallAfter(QObject* context, int milliseconds, std::function<void()> code) {
    QTimer::singleShot(milliseconds, context, TGuardedHandler(std::move(code)));
}
