/*
 * Checks that an exception thrown in a function that Qt calls ends up in the program's error
 * handler, and that Abort() leaves such a function without a report. A widget runs one replaceable
 * function from its event handlers, and a table of causes triggers it on each path while a
 * collector keeps the error texts. Further tests cover errors raised during a report, posted calls
 * whose context is gone, a handler that deletes its own control, and messages that are sent or
 * posted. Posted work is expected only after Settle().
 */
#include "base/Abort.h"
#include "base/Errors.h"
#include "framework/controls/GraphicButton.h"
#include "framework/controls/forms/Event.h"
#include "support/framework/Windows.h"

namespace {

// Collects the errors that the program's error handler gets.
class Reports {
public:
    Reports() {
        SetErrorHandler([this](std::exception_ptr error) { texts += ErrorText(error); });
    }
    // The handler holds a pointer to this object, so it must be removed before texts is destroyed.
    ~Reports() { SetErrorHandler({}); }

    QStringList texts;
};

struct TPingMsg : TZNMessageOf<0x462> {
    explicit TPingMsg(QString text) : Text(std::move(text)) {}
    QString Text;
    int Answer = 0;
};

// Throws in each function that Qt can call.
class Trouble : public TGuarded<QWidget> {
public:
    std::function<void()> Do = [] {};

protected:
    void MousePressEvent(QMouseEvent*) override { Do(); }
    void KeyPressEvent(QKeyEvent*) override { Do(); }
    void PaintEvent(QPaintEvent*) override { Do(); }
    void TimerEvent(QTimerEvent* e) override {
        // Stopped before Do() can throw; a timer with interval 0 would otherwise keep firing.
        killTimer(e->timerId());
        Do();
    }
    bool EventFilter(QObject*, QEvent* e) override {
        if (e->type() == QEvent::ToolTip) Do();
        return false;
    }
    void HandleMessage(TZNMessage&) override { Do(); }
};

} // namespace

TEST(Guard, ReportsErrorsFromEachFunctionThatQtCalls) {
    Trouble window;
    window.setFocusPolicy(Qt::StrongFocus);
    window.resize(50, 50);
    window.show();
    QTimer timer;
    Connect(&timer, &QTimer::timeout, &window, [&] { window.Do(); });

    const std::pair<const char*, std::function<void()>> ways[] = {
        {"mouse", [&] { Click(&window); }},
        {"key", [&] { Press(&window, "F5"); }},
        {"paint", [&] { window.grab(); }},
        {"own timer",
         [&] {
             window.startTimer(0);
             Settle();
         }},
        {"timer",
         [&] {
             timer.start(0);
             Settle();
             timer.stop();
         }},
        {"posted call",
         [&] {
             PostCall(&window, window.Do);
             Settle();
         }},
        {"filter",
         [&] {
             QLabel watched;
             watched.installEventFilter(&window);
             QEvent e(QEvent::ToolTip);
             QCoreApplication::sendEvent(&watched, &e);
         }},
        {"message", [&] { SendMsg(&window, TPingMsg("")); }},
    };
    for (const auto& [name, cause] : ways) {
        Reports reports;
        int aborts = 0;
        // The counter proves that the cause reached Do(). An empty list of reports would also
        // result if nothing had run.
        window.Do = [&] {
            ++aborts;
            Abort();
        };
        cause();
        EXPECT_GT(aborts, 0) << name;
        EXPECT_TRUE(reports.texts.isEmpty()) << name;

        bool raised = false;
        // A cause may call Do() more than once. Only the first call throws, so exactly one text is
        // expected.
        window.Do = [&] {
            if (!std::exchange(raised, true)) throw EError(name);
        };
        cause();
        EXPECT_EQ(reports.texts, QStringList(name)) << name;
        // Both functions above refer to locals of this loop pass, so Do is replaced before a late
        // event could call them.
        window.Do = [] {};
    }
}

TEST(Guard, ErrorsDuringAReportAreNotReported) {
    int reported = 0;
    SetErrorHandler([&](std::exception_ptr) {
        ++reported;
        Guarded([] { throw EError("again"); });
        throw EError("the handler itself");
    });
    EXPECT_FALSE(Guarded([] { throw EError("first"); }));
    EXPECT_FALSE(Guarded([] { throw 5; }));
    SetErrorHandler({});
    // Two guarded calls give two reports. The nested error and the handler's own one add none, and
    // the thrown number shows that reporting still works after a handler has failed.
    EXPECT_EQ(reported, 2);
}

TEST(Guard, PostedCallDiesWithItsContext) {
    bool called = false;
    auto context = std::make_unique<QObject>();
    PostCall(context.get(), [&] { called = true; });
    PostCallAfter(context.get(), 0, [&] { called = true; });
    // Both calls are still waiting here and must be dropped with their context.
    context.reset();
    Settle();
    EXPECT_FALSE(called);
}

TEST(Event, HandlerMayDeleteItsControl) {
    auto* button = new TZNGraphicButton;
    QString text = "a text that is too long to be kept inside the handler itself";
    QString seen;
    button->OnClick = [button, text, &seen] {
        delete button;
        seen = text;
    };
    // The lambda reads its captured text after it has deleted the button together with OnClick, so
    // the event called here must keep the lambda alive by itself.
    TEvent<> click = button->OnClick;
    click();
    EXPECT_EQ(seen, text);
}

TEST(Messages, CarryTheirDataWhenSentOrPosted) {
    class Receiver : public TGuarded<QWidget> {
    public:
        QStringList Got;

    protected:
        void HandleMessage(TZNMessage& message) override {
            if (auto* ping = message.As<TPingMsg>()) {
                Got += ping->Text;
                ping->Answer = message.Number;
            }
        }
    } receiver;

    TPingMsg message("at once");
    SendMsg(&receiver, message);
    EXPECT_EQ(message.Answer, 0x462);
    PostMsg<TPingMsg>(&receiver, "later");
    PostMsg<TAfterVisibleMsg>(&receiver);
    // Posted messages wait for Settle(). The second one is no TPingMsg, so As() gives null and Got
    // stays as it is.
    EXPECT_EQ(receiver.Got, QStringList("at once"));
    Settle();
    EXPECT_EQ(receiver.Got, QStringList({"at once", "later"}));
    SendMsg(nullptr, message);
}
