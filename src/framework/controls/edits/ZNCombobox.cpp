#include "framework/controls/edits/ZNCombobox.h"

#include "framework/controls/look/ItemDelegate.h"

namespace {

constexpr int Height = 21;
constexpr int ItemHeight = 15;
constexpr int TextMargin = 5;
constexpr int QtMargin = 2; // added at both sides by an edit within the combo box

// Draws closed combo boxes.
class TZNComboBoxStyleHook : public QProxyStyle {
public:
    static QStyle* Instance() {
        static QPointer<QStyle> style;
        if (!style) {
            style = new TZNComboBoxStyleHook;
            style->setParent(qApp);
        }
        return style;
    }

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* data) const override {
        // Opens the list below the control, not over it.
        if (hint == SH_ComboBox_Popup) return false;
        return QProxyStyle::styleHint(hint, option, widget, data);
    }

    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override {
        const QRect all = option->rect;
        const int side = all.height() - 2;
        if (part == SC_ComboBoxArrow) {
            const QRect button(all.right() - side, all.top() + 1, side, side);
            return visualRect(option->direction, all, button);
        }
        if (part == SC_ComboBoxEditField) {
            return visualRect(option->direction, all,
                              all.adjusted(TextMargin - QtMargin, 1, -side - 1, -1));
        }
        return QProxyStyle::subControlRect(control, option, part, widget);
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                            QPainter* canvas, const QWidget* widget) const override {
        const bool enabled = option->state & State_Enabled;
        const bool hot = option->state & State_MouseOver;
        const bool open = option->state & State_On;
        const bool hotButton = hot && (option->activeSubControls & SC_ComboBoxArrow);
        const bool focused = open || (option->state & State_HasFocus);
        const TZNState frame = !enabled ? csDisabled : focused ? csFocused : hot ? csHot : csNormal;
        const TZNState button = !enabled    ? csDisabled
                                : open      ? csPressed
                                : hotButton ? csHot
                                            : csNormal;
        canvas->fillRect(option->rect, option->palette.color(QPalette::Base));
        const QRect arrow = subControlRect(control, option, SC_ComboBoxArrow, widget);
        FillButtonState(*canvas, arrow, button);
        DrawArrow(*canvas, arrow, enabled, ChevronSize, adDown);
        DrawStateFrame(*canvas, option->rect, frame);
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* canvas,
                     const QWidget* widget) const override {
        const auto* combo = qstyleoption_cast<const QStyleOptionComboBox*>(option);
        if (element != CE_ComboBoxLabel || !combo) {
            QProxyStyle::drawControl(element, option, canvas, widget);
            return;
        }
        if (combo->editable) return;
        QRect room = subControlRect(CC_ComboBox, combo, SC_ComboBoxEditField, widget)
                         .adjusted(QtMargin, 0, -QtMargin, 0);
        DrawItemIcon(*canvas, room, combo->currentIcon, combo->iconSize);
        canvas->setPen(combo->palette.color(QPalette::ButtonText));
        canvas->drawText(
            room, visualAlignment(combo->direction, Qt::AlignLeft | Qt::AlignVCenter),
            combo->fontMetrics.elidedText(combo->currentText, Qt::ElideRight, room.width()));
    }
};

// Changing the font creates the drop-down list in the current style. So call this first.
QComboBox* InstallStyleHook(QComboBox* combo) {
    combo->setStyle(TZNComboBoxStyleHook::Instance());
    return combo;
}

} // namespace

TZNCombobox::TZNCombobox(QWidget* parent)
    : TGuarded(parent),
      TZNInputControl(InstallStyleHook(this)),
      delegate_(new TZNItemDelegate(view(), ItemHeight)) {
    setInsertPolicy(NoInsert);
    setMaxVisibleItems(15);
    resize(designWidth_, Height);
    view()->window()->installEventFilter(this);
    Connect(this, &QComboBox::currentTextChanged, this, [this] { HideFehler(); });
    // Uses the last signal that Qt sends after a choice, because OnChange may delete the combo box.
    Connect(this, &QComboBox::textActivated, this, [this] { OnChange(); });
    Connect(this, &QComboBox::editTextChanged, this, [this] {
        if (lineEdit() && lineEdit()->isModified()) OnChange();
    });
}

void TZNCombobox::AdjustHeight(const QWidget* control) {
    setFixedHeight(control->height());
}

void TZNCombobox::SetDesignWidth(int width) {
    designWidth_ = width;
    resize(width, height());
    updateGeometry();
}

QSize TZNCombobox::sizeHint() const {
    int text = 0;
    for (int i = 0; i < count(); ++i) {
        text = std::max(text, fontMetrics().horizontalAdvance(itemText(i)));
    }
    return {std::max(designWidth_, text + 2 * TextMargin + Height), Height};
}

QSize TZNCombobox::minimumSizeHint() const {
    return {3 * Height, Height};
}

void TZNCombobox::showPopup() {
    const QPointer<TZNCombobox> self = this;
    Guarded([this] { OnDropDown(); });
    if (!self) return;
    const bool scrolls = count() > maxVisibleItems();
    const int bar = scrolls ? view()->verticalScrollBar()->sizeHint().width() : 0;
    view()->setMinimumWidth(std::max(width(), view()->sizeHintForColumn(0) + bar + 2));
    TGuarded::showPopup();
}

bool TZNCombobox::Event(QEvent* e) {
    HandleControlEvent(e);
    return TGuarded::Event(e);
}

bool TZNCombobox::EventFilter(QObject* watched, QEvent* e) {
    // Posts OnCloseUp, because the list closes before the choice takes effect.
    if (e->type() == QEvent::Hide && watched == view()->window()) {
        PostCall(this, [this] { OnCloseUp(); });
    }
    return TGuarded::EventFilter(watched, e);
}

void TZNCombobox::FocusInEvent(QFocusEvent* e) {
    TGuarded::FocusInEvent(e);
    BringToFront();
    if (e->reason() != Qt::PopupFocusReason && e->reason() != Qt::ActiveWindowFocusReason)
        OnEnter();
}

// --- Fonts ---

TZNFontCombobox::TZNFontCombobox(QWidget* parent) : TZNCombobox(parent) {
    addItems(QFontDatabase::families());
    setCurrentIndex(-1);
}

void TZNFontCombobox::SetFontName(const QString& name) {
    int index = findText(name, Qt::MatchFixedString);
    if (index < 0 && !name.isEmpty()) {
        index = 0;
        insertItem(index, name);
    }
    setCurrentIndex(index);
}

TZNFontSizeCombobox::TZNFontSizeCombobox(QWidget* parent) : TZNCombobox(parent) {
    setEditable(true);
    lineEdit()->setValidator(new QIntValidator(1, 999, this));
    SetDesignWidth(60);
    SetFontName({});
}

void TZNFontSizeCombobox::SetFontName(const QString& name) {
    const QString size = currentText();
    QList<int> sizes = name.isEmpty() ? QList<int>() : QFontDatabase::pointSizes(name);
    if (sizes.isEmpty()) sizes = QFontDatabase::standardSizes(); // the font isn't installed here
    clear();
    for (const int points : sizes) addItem(QString::number(points));
    setCurrentIndex(findText(size));
    setEditText(size);
}

int TZNFontSizeCombobox::Value() const {
    return currentText().toInt();
}

void TZNFontSizeCombobox::SetValue(int size) {
    const QString text = QString::number(size);
    setCurrentIndex(findText(text));
    setEditText(text);
}
