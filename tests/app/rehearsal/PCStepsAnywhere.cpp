// Steps that work in any window. Their arguments name the input control or button, such as
// "fld_Vakant".
#include "PCSteps.h"

#include "Hands.h"
#include "support/app/Walk.h"

// Adds to seen_ the text of each box shown and then the error mark of the current window, if it
// has one. simplified() turns line breaks into spaces, so each text is one line. window_ becomes
// null when its window is closed, and the mark is then skipped.
void TPCSteps::SeeBoxes() {
    for (const QString& box : ShownBoxes()) seen_ += box.simplified();
    const QString mark = window_ ? Dialogs::Marked(window_) : QString();
    if (!mark.isEmpty()) seen_ += mark.simplified();
}

// Clicks "Ja" if the person agrees and the box has this button. Otherwise presses Enter.
static void AnswerBox(TZNForm* box, bool agrees) {
    // Without agreement the loop skips each button and the box gets Enter. removeLast() relies on
    // this box being the latest entry in Shown.
    for (auto* button : box->findChildren<QAbstractButton*>()) {
        if (!agrees || !button->isVisible() || button->text() != "Ja") continue;
        WindowsDetail::Modals::Instance().Shown.removeLast(); // expected, so not reported
        return ::Click(button);
    }
    Press(box, "Enter");
    if (box->ModalResult() == mrNone) Press(box, "Enter"); // the first Enter ended an input
}

// The handler reads agrees_ when a box appears, so a later change of the flag needs no new
// handler. It holds `this` and must not be called after this object is gone.
void TPCSteps::TakeBoxes() {
    WindowsDetail::Modals::Instance().Unexpected = [this](TZNForm* box) {
        AnswerBox(box, agrees_);
    };
}

void TPCSteps::Agree(TArguments) {
    agrees_ = true;
    TakeBoxes();
}

// The handler is set first because opening the window may already show a box. The later steps
// Type, Keys, Click, Cell and Tab act on this window_.
void TPCSteps::Use(TArguments arguments) {
    TakeBoxes();
    window_ = Open(arguments[0]);
    SeeBoxes();
}

void TPCSteps::UseDialog(TArguments arguments) {
    TakeBoxes();
    // Prepared before the dialog opens, with its own copy of the fields. Text after the first "="
    // is kept whole: "a=b=c" enters "b=c" into a.
    FillNextDialog([fields = arguments.mid(1)](TZNForm* dialog) {
        for (const QString& field : fields) {
            const QByteArray name = field.section('=', 0, 0).toUtf8();
            if (!field.contains('=')) {
                ClickOn(dialog, name);
            } else if (dynamic_cast<QComboBox*>(Part(dialog, name))) {
                Pick(dialog, name, field.section('=', 1));
            } else {
                TypeInto(dialog, name, field.section('=', 1));
            }
        }
    });
    // A name that isn't in the main menu is taken as a button of window_, so that window must be
    // open.
    if (main_->MenuItem(arguments[0])) {
        Choose(arguments[0]);
    } else {
        ClickOn(window_, arguments[0].toUtf8());
    }
    SeeBoxes();
}

// Doesn't collect boxes or marks. They come with the next step that does, such as Keys.
void TPCSteps::Type(TArguments arguments) {
    TypeInto(window_, arguments[0].toUtf8(), arguments[1]);
}

// Stops typing while a box is open, so that the remaining keys don't reach the window.
void TPCSteps::Keys(TArguments arguments) {
    for (const QString& key : arguments) {
        if (WindowsDetail::Modals::Instance().Shown.isEmpty()) Press(window_, key);
    }
    SeeBoxes();
}

void TPCSteps::Click(TArguments arguments) {
    ClickOn(window_, arguments[0].toUtf8());
    SeeBoxes();
}

// Searches row by row and takes the first cell whose text begins with the argument. Without a
// third argument it clicks the cell it found, otherwise the named column in the same row.
void TPCSteps::Cell(TArguments arguments) {
    auto* const view = Part<TZNGridView>(window_, arguments[0].toUtf8());
    for (int row = 0; row < view->RowCount(); ++row) {
        for (const TZNGridColumn* column : view->VisibleColumns()) {
            if (!CellText(view, row, column->FieldName()).startsWith(arguments[1])) continue;
            ClickCell(view, row, arguments.value(2, column->FieldName()));
            return SeeBoxes();
        }
    }
    ADD_FAILURE() << "no cell has " << arguments[1].toStdString();
}

void TPCSteps::Tab(TArguments arguments) {
    auto* const tabs = Part<QTabBar>(window_, "WorkTabs");
    for (int i = 0; i < tabs->count(); ++i) {
        if (tabs->tabText(i) == arguments[0]) return ClickAt(tabs, tabs->tabRect(i).center());
    }
    ADD_FAILURE() << "no tab is " << arguments[0].toStdString();
}

void TPCSteps::Wait(TArguments arguments) {
    const QDeadlineTimer end(arguments[0].toInt());
    Eventually([&] { return end.hasExpired(); });
    SeeBoxes();
}

// Answers "Ja" where possible, from the newest window to the oldest, and asks for the list again
// after each one. This also ends an earlier Agree(). The texts of the last boxes are dropped.
void TPCSteps::CloseAll(TArguments) {
    agrees_ = true;
    while (!main_->FindOpenForms().empty()) {
        auto* const form = dynamic_cast<TZNForm*>(main_->FindOpenForms().back().data());
        Press(form, "Esc", "Esc");
        CloseByMouse(form);
        Settle();
    }
    agrees_ = false;
    ShownBoxes();
}
