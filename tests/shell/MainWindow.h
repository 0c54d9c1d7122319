// Starts the main window like the program, with the competition that was open last:
//
//     class Closing : public MainWindowTest { … };
//     Register<TSampleWorkForm>("TQVMldTeilnehmerForm");
//     Start();
//     Choose("miMldTeilnehmer");
//     EXPECT_EQ(OpenWindows(), "Staffeln");
#pragma once

#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/controls/look/ZNStyle.h"
#include "framework/work/WindowRegistry.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "shell/QVMain.h"
#include "shell/WKMainFenster.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"

// A window that refuses to close a given number of times.
class TSampleForm : public TZNTitleForm, public IFensterForm {
public:
    explicit TSampleForm(QWidget* owner) : TZNTitleForm(owner, Qt::Window) {
        setWindowTitle("Staffeln");
        setObjectName("SampleForm");
    }
    inline static int Refusals = 0;
    inline static int Asked = 0;

    bool ConfirmClose() override {
        asks_ = true;
        bool canClose = true;
        FormCloseQuery(canClose);
        return canClose;
    }
    void ResetCloseConfirmation() override { asks_ = true; }

protected:
    void FormCloseQuery(bool& canClose) override {
        if (!asks_) return;
        ++Asked;
        canClose = Refusals <= 0 || --Refusals < 0;
        asks_ = !canClose;
    }
    void FormClose(TCloseAction& action) override {
        dynamic_cast<IFensterListe&>(*Owner()).RemoveFensterFromItems(this, IFensterListe::faWork);
        action = caFree;
    }

private:
    bool asks_ = true;
};
class TOtherSampleForm : public TSampleForm {
public:
    explicit TOtherSampleForm(QWidget* owner) : TSampleForm(owner) { setWindowTitle("Bahnen"); }
};
class TSampleReportForm : public TSampleForm {
public:
    TSampleReportForm(QWidget* owner, int code) : TSampleForm(owner) {
        setWindowTitle("Bericht " + QString::number(code));
    }
};

// A dialog that runs the test's function and returns OK.
class TSampleDialog : public TZNForm {
public:
    explicit TSampleDialog(QWidget* owner) : TZNForm(owner, Qt::Dialog) {}
    inline static std::function<void()> OnOK;

    int ShowModal() override {
        if (OnOK) OnOK();
        return mrOk;
    }
};

class MainWindowTest : public testing::Test {
protected:
    MainWindowTest() : Wk(Competition::With()), Verz(Wk.Verz()) {
        QCoreApplication::setApplicationVersion("V.12.1");
        InstallZNStyle();
        InstallErrorBox();
        SetErrorHandler(ShowUnhandledError);
        TSampleForm::Refusals = TSampleForm::Asked = 0;
        TSampleDialog::OnOK = nullptr;
        FreeAppCfg();
        QFile::remove(AppCfg().GetIniDateiName());
        AppCfg().WriteAppSettingsVerz(); // so that this isn't the first start
        FreeAppCfg();
        AppCfg().Sprache = 1;
        AppCfg().LastWKVerz = Verz;
        SetAktWK(nullptr);
    }
    ~MainWindowTest() override { Stop(); }

    template <class Form>
    void Register(const QString& className) {
        RegisterWindow<Form>(className);
        registered_ += className;
    }

    void Start() {
        AppCfg().WriteAppCfg();
        FreeAppCfg();
        Main = CreateForm<TQVMainForm>(nullptr);
        Settle();
    }
    void Stop() {
        FreeForm(Main);
        Settle();
        SetErrorHandler({});
        for (const QString& name : std::exchange(registered_, {})) {
            RegisterWindow(name, typeid(void), {});
        }
    }

    void Choose(const char* entry) {
        TZNMenuItem* const item = Main->MenuItem(entry);
        ASSERT_TRUE(item) << entry;
        Guarded([&] { item->Click(); });
        Settle();
    }
    // Returns the titles of the open windows in order of opening.
    QString OpenWindows() const {
        QStringList titles;
        for (const auto& form : Main->FindOpenForms()) titles += form->windowTitle();
        return titles.join(", ");
    }
    static QStringList Lines(TZNGroupbox* group) {
        QStringList lines;
        for (int i = 0; i < group->Items->count(); ++i) {
            if (auto* line = LineAt(group, i)) lines += line->btnForm->text();
        }
        return lines;
    }
    static TZNFensterMenuItem* LineAt(TZNGroupbox* group, int i) {
        return dynamic_cast<TZNFensterMenuItem*>(group->Items->itemAt(i)->widget());
    }

    Competition Wk;
    const QString Verz;
    QPointer<TQVMainForm> Main;

private:
    QStringList registered_;
};
