// A simulated person at one PC, and the steps that other processes can request. The person uses the
// menus, keys and mouse of the real main window and reports the texts shown there. An unexpected
// box is a failure.
//
// Also sends news: "stored" with the chip number of each card that the readout reports as stored,
// and "frozen" if the windows didn't react between two steps, with the duration and the computing
// time in milliseconds.
#pragma once

#include "shell/QVMain.h"
#include "tables/engine/KarteiEngine.h"

#include <ctime>

class TBaseReportForm;
class TQVSpPrewarnForm;
class TQVSpSpeakerForm;
class TQVZielZeitnahmeBaseForm;

class TPCSteps {
public:
    TPCSteps();
    ~TPCSteps();

    QStringList Do(const QString& step, const QStringList& arguments);

private:
    // The comment beside each step names its arguments. If the step adds texts to seen_, they are
    // listed after the word "returns".
    using TArguments = const QStringList&;

    // Before the race: PCSteps.cpp
    void Start(TArguments);
    void Quit(TArguments);
    void NewCompetition(TArguments);  // name, zero time; returns the folder
    void OpenCompetition(TArguments); // folder
    void ImportClasses(TArguments);   // file
    void ImportEntries(TArguments);   // file
    void ImportCourses(TArguments);   // file
    void SetStart(TArguments);        // class, time
    void SetMassRestarts(TArguments); // class, start time of each later leg
    void SetRestart(TArguments);      // "class/leg", time, largest gap
    void DrawStartNumbers(TArguments);
    void ReadStartNumbers(TArguments); // returns team, number, team, number …
    void Distribute(TArguments);       // class, then "AB BA" for each of the first teams
    void SetRadioControls(TArguments); // codes
    void Backup(TArguments);           // file
    void Restore(TArguments);          // file

    // During the race and after it: PCStepsRace.cpp
    void SetUpReadout(TArguments); // "first" if the chip settings must still be confirmed
    void OpenReadout(TArguments);
    void UseReadout(TArguments);
    void OpenRadioServer(TArguments); // returns the port
    void OpenSpeaker(TArguments);     // class, leg
    void OpenBoard(TArguments);       // class, leg
    void OpenPrewarning(TArguments);  // code
    void OpenLiveResults(TArguments);
    void OpenTimeTaking(TArguments);
    void ReadTimes(TArguments); // number of times; returns "time number" of each
    void CloseTimeTaking(TArguments);
    void CalculateRestart(TArguments);
    void CreditControl(TArguments);  // the runner's name, code
    void ReadSpeaker(TArguments);    // returns "number place radio times…" of each team
    void ReadBoard(TArguments);      // returns the leader
    void ReadPrewarning(TArguments); // returns the number of rows
    void OpenList(TArguments);       // menu entry
    void WritePdf(TArguments);       // file; this and the next two write the list
    void WriteHtml(TArguments);
    void WriteXml(TArguments);
    void CloseList(TArguments);

    // Steps for any window: PCStepsAnywhere.cpp. They return the texts of message boxes and error
    // marks. Boxes are answered with Enter, or after Agree() with "Ja" if possible.
    void Agree(TArguments);     // applies to all later steps
    void Use(TArguments);       // menu entry
    void UseDialog(TArguments); // menu entry or button, then "name=text" or a name to click, …
    void Type(TArguments);      // name, text
    void Keys(TArguments);
    void Click(TArguments); // name
    void Cell(TArguments);  // view, text in the row, column to click if different
    void Tab(TArguments);   // caption
    void Wait(TArguments);  // ms
    void CloseAll(TArguments);
    void Watch();

    void TakeBoxes();
    void SeeBoxes();
    void Choose(const QString& entry);
    template <class Form = TZNForm>
    Form* Open(const QString& entry) {
        Choose(entry);
        return &dynamic_cast<Form&>(Newest());
    }
    TZNForm& Newest() const;
    void Import(const QString& entry, std::vector<const char*> choices, const QString& file);
    void WriteList(const char* item, const char* format, const QString& file);

    TKarteiEngine engine_;
    QPointer<TQVMainForm> main_;
    QPointer<TBaseReportForm> readout_;
    QPointer<TQVSpSpeakerForm> speaker_;
    QPointer<TQVSpPrewarnForm> prewarning_;
    QPointer<TQVZielZeitnahmeBaseForm> timeTaking_;
    QPointer<TZNForm> server_, list_, window_;
    bool agrees_ = false;
    QStringList seen_;

    QTimer watch_;
    QElapsedTimer sinceWatch_; // invalid during a step
    std::clock_t cpuAtWatch_ = 0;
    std::size_t toldLines_ = 0;
};
