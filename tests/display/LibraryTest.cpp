// Calls the library as the program does: only by its exported functions.
#include <QtWidgets>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr quint8 Prewarn = 'c', Finish = 0;

QString LibraryFile() {
    return QCoreApplication::applicationDirPath() + "/Misc/QVDisplay";
}

// The parameter types of the exported function are taken from the arguments, so these must match
// it exactly: a plain 1 in place of a quint8 would call it through a pointer of another type. A
// name that isn't exported ends this function, but not the test that calls it.
template <class... Args>
void Call(const char* name, Args... args) {
    const QFunctionPointer entry = QLibrary::resolve(LibraryFile(), name);
    ASSERT_NE(entry, nullptr) << name;
    reinterpret_cast<void (*)(Args...)>(entry)(args...);
}

// Gives null once the library has destroyed its form. Text and List use the result unchecked, so
// they need the form to exist.
QWidget* Board() {
    for (QWidget* window : QApplication::topLevelWidgets()) {
        if (window->objectName() == "QVDisplayDemoForm") return window;
    }
    return nullptr;
}

std::string Text(const QString& field) {
    return Board()->findChild<QLineEdit*>("fld_" + field)->text().toStdString();
}

std::vector<std::string> Column(const QString& field) {
    std::vector<std::string> texts;
    for (int row = 1; row <= 6; ++row) texts.push_back(Text(field + QString::number(row)));
    return texts;
}

QListWidget& List(const char* name) {
    return *Board()->findChild<QListWidget*>(name);
}

class Library : public testing::Test {
protected:
    Library() { Call("InitDevice"); }
    ~Library() override { Call("CloseDevice"); }

    const char* ListOf(int teams) {
        QFile file(fileName);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write("Startnr;Name;Staffel;Nat;Pl;Zeit;Diff;\r\n");
        for (int i = 1; i <= teams; ++i) {
            // The first arg() fills %1, the second both places of %2: team 2 gets number 102,
            // place 2 and the difference 2:00.
            file.write(
                QString("%1;Müller;OLG;SUI;%2;30:00;%2:00;\r\n").arg(100 + i).arg(i).toLatin1());
        }
        // The pointer is valid as long as the fixture, and the file is closed and complete when
        // the caller gets it.
        return fileName.constData();
    }

    const QTemporaryDir folder;
    const QByteArray fileName = QFile::encodeName(folder.filePath("Läufer"));
};

TEST_F(Library, LivesUntilItsLastUserClosesIt) {
    Call("InitDevice");
    Call("CloseDevice");
    ASSERT_TRUE(Board() && Board()->isVisible());
    Board()->close();
    Call("ShowClockTime", "12:00:00");
    EXPECT_TRUE(Board()->isVisible());

    Call("CloseDevice");
    // The uses went from 2 to 1 and now to 0. This further close must not be counted, or the next
    // InitDevice wouldn't bring back the form.
    Call("CloseDevice");
    Call("ShowClockTime", "12:00:01");
    Call("ShowCurrentList", ListOf(3), Finish);
    EXPECT_EQ(Board(), nullptr);
    Call("InitDevice");
    EXPECT_EQ(Text("Clock"), "");
    Call("CloseDevice");
    EXPECT_EQ(Board(), nullptr);
}

TEST_F(Library, KeepsTheLastTenPrewarningsOfALeg) {
    for (int i = 1; i <= 11; ++i) {
        Call("ShowRunnerPrewarning", std::to_string(i).c_str(), "2", "10:30:00", "", "");
    }
    // Calls with these legs must change nothing, least of all the lists of the legs 1 and 4 next
    // to them.
    for (const char* leg : {"x", "", "0", "5"}) {
        Call("ShowRunnerPrewarning", "99", leg, "10:31:00", "", "");
        Call("ShowFinishedNumber", "H21", leg, "99");
    }
    ASSERT_EQ(List("lb_Leg2").count(), 10);
    EXPECT_EQ(List("lb_Leg2").item(0)->text().toStdString(), "10:30:00   2");
    EXPECT_EQ(List("lb_Leg1").count() + List("lb_Leg4").count(), 0);
    EXPECT_EQ(Text("AnzFertig1") + Text("AnzFertig4"), "");
    Call("ClearDisplay", Finish);
    EXPECT_EQ(List("lb_Leg2").count(), 10);
    Call("ClearDisplay", Prewarn);
    EXPECT_EQ(List("lb_Leg2").count(), 0);
}

TEST_F(Library, ShowsTheLastTeamsWithoutTheLeader) {
    Call("ShowCurrentList", ListOf(20), Finish);
    EXPECT_THAT(Column("Platz"), ElementsAre("15", "16", "17", "18", "19", "20"));
    // Places 2 and 3 fill two of the six rows and the others are emptied. The file that can't be
    // read then leaves the display as it is.
    Call("ShowCurrentList", ListOf(3), Finish);
    Call("ShowCurrentList", "/no/such/file", Finish);
    EXPECT_THAT(Column("Zeit"), ElementsAre("+2:00", "+3:00", "", "", "", ""));
    EXPECT_EQ(Text("StartNr1") + Text("Name1") + Text("Club1") + Text("Nat1"), "102MüllerOLGSUI");

    Call("ShowClockTime", "12:00:00");
    Call("ClearDisplay", Finish);
    EXPECT_EQ(Text("Name1") + Text("Clock"), "12:00:00");
}

TEST_F(Library, TurnsThePagesOfAList) {
    const auto top = [] { return List("ListGrid").indexAt({2, 2}).row(); };
    Call("ShowList", "/no/such/file", Finish);
    EXPECT_TRUE(List("ListGrid").isVisible());
    Call("ShowList", ListOf(30), Finish);
    Call("ListPgUp");
    Call("ListPgDn");
    EXPECT_EQ(top(), 6);
    // These nine turns run past the end of the list. ListPgUp has to turn back from the end at
    // once, without first working off the surplus turns.
    for (int i = 0; i < 9; ++i) Call("ListPgDn");
    Call("ListPgUp");
    Call("ListPgUp");
    EXPECT_EQ(top(), 18);
    Call("ClearList", Finish);
    EXPECT_FALSE(List("ListGrid").isVisible());
}

TEST_F(Library, AdvancesARunningTimeEverySecond) {
    Call("StartRunnerTime", "59:59", "Fehler", quint8(1));
    // The running time advances through the event loop, so the test must keep it going. The first
    // text to appear ends the wait and already has to be the next second, not 59:59.
    for (const QDeadlineTimer end(60000); Text("KatZeit").empty() && !end.hasExpired();) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    EXPECT_EQ(Text("KatZeit"), "1:00:00");
    EXPECT_EQ(Text("KatZeitDiff"), "");
}

} // namespace
