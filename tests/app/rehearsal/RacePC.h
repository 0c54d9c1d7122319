// One PC of the organiser: this program once more, as a process with a home folder and serial ports
// of its own. It shows the real main window, and somebody works there as he is told (PCSteps.h).
//
//     TEST(RaceDay, …) {
//         if (IsRacePC()) return WorkAsRacePC();
//         TRacePC pc("Ziel", folder);
//         pc.Do("Backup", {file});
//
// Whatever fails there ends that process, and raises here.
#pragma once

#include <QProcess>

#include <functional>

bool IsRacePC();
void WorkAsRacePC();

// On that PC: what has happened, for OnNews.
void TellNews(const QStringList& news);

// Lets events through until it is so; raises when it isn't after a long time.
void Await(const QString& what, const std::function<bool()>& isSo);

class TRacePC {
public:
    TRacePC(QString name, const QString& parentFolder); // switched off
    ~TRacePC();

    const QString Name;
    const QString Folder;
    QString PortsFolder() const { return Folder + "/ports"; }

    // In the time zone of this process unless another is named. Waits until the program is ready.
    void SwitchOn(const QByteArray& timeZone = {});
    void Kill();
    void Quit(); // by the menu

    // Returns what the person has seen. Events go on meanwhile.
    QStringList Do(const QString& step, const QStringList& arguments = {});
    void CheckRunning() const;
    qint64 Memory() const; // bytes that it holds now

    std::function<void(const QStringList& news)> OnNews;

private:
    void Read();

    QProcess process_;
    std::optional<QStringList> answer_;
};
