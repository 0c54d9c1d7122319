#include "platform/system/OtherProgram.h"

#include <QEventLoop>
#include <QProcess>

#include <memory>

TProgramEnd RunOtherProgram(const QString& program, const QStringList& arguments) {
    auto process = std::make_unique<QProcess>();
    process->setProcessChannelMode(QProcess::ForwardedChannels);
    process->start(program, arguments);
    if (!process->waitForStarted(-1)) return {TProgramEnd::NotStarted};

    QEventLoop loop;
    QObject::connect(process.get(), &QProcess::finished, &loop, &QEventLoop::quit);
    if (process->state() != QProcess::NotRunning) loop.exec();
    if (process->state() != QProcess::NotRunning) {
        // Keeps the QProcess, because its destructor would kill the other program.
        QProcess* const running = process.release();
        QObject::connect(running, &QProcess::finished, running, &QObject::deleteLater);
        return {TProgramEnd::StillRuns};
    }
    if (process->exitStatus() != QProcess::NormalExit) return {TProgramEnd::Ended};
    return {TProgramEnd::Ended, process->exitCode()};
}
