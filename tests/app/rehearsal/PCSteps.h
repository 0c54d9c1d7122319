// The person at one PC, and the steps that he can be told to take. He works in the real main window
// by its menus, with keys and mouse, and tells what he reads in the windows. A box that he doesn't
// expect is a failure.
//
// Besides he sends news: "stored" with a chip number for each card that the readout shows as
// stored, and "frozen" when the windows have stood still between his steps, with the milliseconds
// of that and those in which the program was computing.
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
    // The arguments of each are named beside it. What it has seen goes into seen_.
    using TArguments = const QStringList&;

    // Before the race: PCSteps.cpp
    void Start(TArguments);
    void Quit(TArguments);
    void NewCompetition(TArguments);  // name, zero time; sees the folder that it lies in
    void OpenCompetition(TArguments); // that folder
    void ImportClasses(TArguments);   // file
    void ImportEntries(TArguments);   // file
    void ImportCourses(TArguments);   // file
    void SetStart(TArguments);        // class, time
    void SetMassStarts(TArguments);   // class, a time for each later leg
    void SetRestart(TArguments);      // "class/leg", time, largest gap
    void DrawStartNumbers(TArguments);
    void ReadStartNumbers(TArguments); // sees team, number, team, number …
    void Distribute(TArguments);       // class, then "AB BA" for each of its first teams
    void SetRadioControls(TArguments); // codes
    void Backup(TArguments);           // file
    void Restore(TArguments);          // file

    // During the race and after it: PCStepsRace.cpp
    void SetUpReadout(TArguments); // "first" when the chip settings are still to be confirmed
    void OpenReadout(TArguments);
    void UseReadout(TArguments);
    void OpenRadioServer(TArguments); // sees its port
    void OpenSpeaker(TArguments);     // class, leg
    void OpenBoard(TArguments);       // class, leg
    void OpenPrewarning(TArguments);  // code
    void OpenLiveResults(TArguments);
    void OpenTimeTaking(TArguments);
    void ReadTimes(TArguments); // how many there have to be; sees "time number" of each
    void CloseTimeTaking(TArguments);
    void CalculateRestart(TArguments);
    void CreditControl(TArguments);  // the runner's name, code
    void ReadSpeaker(TArguments);    // sees "number place radio times…" for each team
    void ReadBoard(TArguments);      // sees the leader
    void ReadPrewarning(TArguments); // sees how many rows it has
    void OpenList(TArguments);       // its menu entry
    void WritePdf(TArguments);       // file; these three of that list
    void WriteHtml(TArguments);
    void WriteXml(TArguments);
    void CloseList(TArguments);

    // In any window: PCStepsAnywhere.cpp. They see the boxes that come up, and marks. A box is
    // answered with "Ja" where it has that button and the person is told to agree, else with Enter.
    void Agree(TArguments);     // from now on
    void Use(TArguments);       // menu entry
    void UseDialog(TArguments); // menu entry or button, then "name=text" or a name to click, …
    void Type(TArguments);      // name, text
    void Keys(TArguments);
    void Click(TArguments); // name
    void Cell(TArguments);  // view, text of a cell in the row, column to click if it is another one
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
    QElapsedTimer sinceWatch_; // not valid during a step
    std::clock_t cpuAtWatch_ = 0;
    std::size_t toldLines_ = 0;
};
