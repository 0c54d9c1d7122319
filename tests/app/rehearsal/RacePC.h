// A simulated PC: another process of this program with its own home folder and serial ports. It
// shows the real main window, in which PCSteps.h runs the requested steps.
//
//     TEST(RaceDay, …) {
//         if (IsRacePC()) return WorkAsRacePC();
//         TRacePC pc("Ziel", folder);
//         pc.Do("Backup", {file});
//
// A failure on the PC ends its process and throws here.
#pragma once

#include <QProcess>

#include <functional>

bool IsRacePC();
void WorkAsRacePC();

// Called in the process of a simulated PC: sends news to OnNews in the test's process.
void TellNews(const QStringList& news);

// Processes events until the condition is true. Throws after a long wait.
void Await(const QString& what, const std::function<bool()>& condition);

class TRacePC {
public:
    TRacePC(QString name, const QString& parentFolder); // switched off
    ~TRacePC();

    const QString Name;
    const QString Folder;
    QString PortsFolder() const { return Folder + "/ports"; }

    // Starts the program and waits until it is ready. The default is the time zone of this process.
    void SwitchOn(const QByteArray& timeZone = {});
    void Kill();
    void Quit(); // with the menu

    // Runs a step at this PC and returns the texts that the PC's simulated user has seen. Processes
    // events meanwhile.
    QStringList Do(const QString& step, const QStringList& arguments = {});
    void CheckRunning() const;
    qint64 Memory() const; // bytes in use

    std::function<void(const QStringList& news)> OnNews;

private:
    void Read();

    QProcess process_;
    std::optional<QStringList> answer_;
};
