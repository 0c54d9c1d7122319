#include "support/app/Looks.h"

#include "base/Text.h"
#include "framework/basics/UnknownTexts.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/ZNPanels.h"
#include "framework/controls/ZNSlidePanel.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/grid/GridHeader.h"
#include "platform/files/Files.h"
#include "platform/system/System.h"

#include <gtest/gtest.h>

namespace {

constexpr int CaptionMargins = 12; // px, of panels
constexpr int HeadMargins = 8;     // px, of column heads

// Returns the words in lower case, without paths, addresses, file names, abbreviations and very
// short words.
QStringList WordsOf(QString text) {
    static const QRegularExpression noLanguage(R"((^|\s)[/~]\S+|\S+(://|@)\S+|\S*\w\.\w{2,}\S*)");
    static const QRegularExpression word(R"(\p{L}{3,})");
    text.replace("\\\\n", " ").remove('&').replace(noLanguage, " ");
    QStringList words;
    for (const QRegularExpressionMatch& match : word.globalMatch(text)) {
        if (!match.captured().isUpper()) words += match.captured().toLower();
    }
    return words;
}

void AddWords(QSet<QString>& words, const QString& text) {
    for (const QString& word : WordsOf(text)) words += word;
}

// Returns the words of the text table and those that come from the system, such as months.
const QSet<QString>& KnownWords(int language) {
    static QHash<int, QSet<QString>> known;
    QSet<QString>& words = known[language];
    if (!words.isEmpty()) return words;
    const QByteArray file = ReadWholeFile(TMLTranslator::DefaultTableFile());
    const QStringList lines =
        QString::fromStdU16String(AnsiToUnicode(file.toStdString())).split('\n');
    for (const QString& line : lines) {
        AddWords(words, line.section(u'¦', language - 1, language - 1).toLower());
    }
    AddWords(words, lines[0]); // the names of the languages
    AddWords(words, QFontDatabase::families().join(' ') + ' ' + ComputerName());
    for (const QLocale& locale : {QLocale::system(), QLocale(QLocale::German), QLocale::c()}) {
        for (int month = 1; month <= 12; ++month) {
            AddWords(words, locale.toString(QDate(2024, month, 1), u"MMM MMMM"));
            AddWords(words, locale.toString(QDate(2024, 1, month), u"ddd dddd"));
        }
    }
    return words;
}

QString CaptionOf(const QWidget* control) {
    if (auto* label = qobject_cast<const QLabel*>(control)) return label->text();
    if (auto* button = qobject_cast<const QAbstractButton*>(control)) return button->text();
    if (auto* panel = dynamic_cast<const TZNStyledPanel*>(control)) return panel->Caption();
    if (auto* panel = dynamic_cast<const TZNFoldPanel*>(control)) return panel->Caption();
    return {};
}

// Returns the size that the caption needs at the control's current width.
QSize RoomNeeded(const QWidget* control) {
    if (auto* panel = dynamic_cast<const TZNStyledPanel*>(control)) {
        return {panel->CaptionWidth() + CaptionMargins, panel->fontMetrics().height()};
    }
    // In a fold panel, the control is the panel's header.
    if (auto* panel = dynamic_cast<const TZNFoldPanel*>(control->parentWidget())) {
        const bool isTurned = !panel->IsOpen() && control->height() > control->width();
        return isTurned ? QSize() : control->sizeHint();
    }
    auto* button = dynamic_cast<const TZNGraphicButton*>(control);
    if (button && !button->ShowCaption()) return {};
    const bool wraps = control->hasHeightForWidth();
    return {control->minimumSizeHint().width(),
            wraps ? control->heightForWidth(control->width()) : control->fontMetrics().height()};
}

// Returns the panel or window that hides a part of the control, unless people can scroll to it.
const QWidget* WhatCuts(const QWidget* control) {
    bool across = true, down = true;
    for (const QWidget* part = control; !part->isWindow();) {
        part = part->parentWidget();
        auto* area = qobject_cast<const QAbstractScrollArea*>(part->parentWidget());
        if (area && area->viewport() == part) {
            const bool isBar = dynamic_cast<const TZNToolBar*>(area) &&
                               area->minimumHeight() == area->maximumHeight();
            across &= !isBar && area->horizontalScrollBarPolicy() == Qt::ScrollBarAlwaysOff;
            down &= isBar;
        }
        const QRect place(control->mapTo(part, QPoint()), control->size());
        if (across && (place.left() < 0 || place.right() >= part->width())) return part;
        if (down && (place.top() < 0 || place.bottom() >= part->height())) return part;
    }
    return nullptr;
}

QString SizeText(QSize size) {
    return QString("%1 x %2").arg(size.width()).arg(size.height());
}

} // namespace

QString NameOf(const QWidget* control) {
    if (!control) return "nothing";
    QStringList name{control->objectName()};
    if (const QString caption = CaptionOf(control); !caption.isEmpty()) name += '"' + caption + '"';
    name.removeAll({});
    if (name.isEmpty()) name += QString("a ") + control->metaObject()->className();
    const QWidget* around = control->isWindow() ? nullptr : control->parentWidget();
    while (around && around->objectName().isEmpty()) around = around->parentWidget();
    if (around) name += "in " + around->objectName();
    return name.join(' ');
}

TLooks::TLooks(int language) : language_(language) {
    WatchUnknownTexts([this](const QString& text) {
        if (text.startsWith("qt_")) return; // Qt's own texts stay English without an entry
        if (TMLTranslator::Instance()->Language() == language_) unknown_ += text;
    });
}

// Checks the texts that MLText() didn't find. Check() has already reported the visible ones,
// together with their control.
TLooks::~TLooks() {
    WatchUnknownTexts({});
    for (const QString& text : unknown_) CheckWords(text, [] { return "given to MLText"; });
}

void TLooks::Allow(const QString& words) {
    AddWords(allowed_, words.toLower());
}

void TLooks::Check(QWidget* window) {
    CheckPlace(window);
    CheckWords(window->windowTitle(), [&] { return "the title of " + NameOf(window); });
    for (QWidget* control : PartsOf<QWidget>(window)) {
        if (!control->isVisible()) continue;
        CheckTexts(control);
        CheckRoom(control);
        CheckColumns(control);
    }
}

void TLooks::CheckPlace(const QWidget* window) {
    const QRect screen = window->screen()->availableGeometry(), place = window->frameGeometry();
    if (screen.contains(place)) return;
    Fail(QString("%1 doesn't fit the screen of %2: it is %3 at %4, %5")
             .arg(NameOf(window), SizeText(screen.size()), SizeText(place.size()))
             .arg(place.x())
             .arg(place.y()));
}

void TLooks::CheckTexts(QWidget* control) {
    const auto check = [&](const QString& text, const char* what) {
        CheckWords(text, [&] { return what + NameOf(control); });
    };
    check(CaptionOf(control), "the caption of ");
    check(control->toolTip(), "the hint of ");
    if (auto* edit = qobject_cast<QLineEdit*>(control)) {
        check(edit->placeholderText(), "the prompt of ");
    } else if (auto* tabs = qobject_cast<QTabBar*>(control)) {
        for (int i = 0; i < tabs->count(); ++i) check(tabs->tabText(i), "a tab of ");
    } else if (auto* combo = qobject_cast<QComboBox*>(control)) {
        if (combo->objectName() == "fld_LocaleId") return; // names from the table engine
        for (int i = 0; i < combo->count(); ++i) check(combo->itemText(i), "an entry of ");
    }
}

void TLooks::CheckRoom(QWidget* control) {
    if (CaptionOf(control).isEmpty() || dynamic_cast<TZNFoldPanel*>(control)) return;
    const QSize needed = RoomNeeded(control);
    if (needed.width() > control->width() || needed.height() > control->height()) {
        Fail(QString("%1 is cut off: it needs %2 and has %3")
                 .arg(NameOf(control), SizeText(needed), SizeText(control->size())));
    } else if (const QWidget* around = WhatCuts(control)) {
        Fail(NameOf(control) + " is cut off by the edge of " + NameOf(around));
    }
}

void TLooks::CheckColumns(QWidget* control) {
    auto* view = dynamic_cast<TZNGridView*>(control);
    if (!view || !view->Options.Header) return;
    const TGridHeader* const header = PartsOf<TGridHeader>(view).at(0);
    for (const TZNGridColumn* column : view->VisibleColumns()) {
        const QString caption = column->TranslatedCaption();
        CheckWords(caption, [&] { return "a column head of " + NameOf(view); });
        QFont font = header->font();
        font.setBold(column->HeaderBold);
        const int needed = QFontMetrics(font).horizontalAdvance(caption) + HeadMargins;
        const int width = header->HeadRect(*column).width();
        if (caption.isEmpty() || needed <= width) continue;
        Fail(QString("the head \"%1\" of column %2 of %3 is cut off: it needs %4 and has %5")
                 .arg(caption, column->FieldName(), NameOf(view))
                 .arg(needed)
                 .arg(width));
    }
}

void TLooks::CheckWords(const QString& text, const std::function<QString()>& where) {
    if (text.isEmpty() || judged_.contains(text)) return;
    judged_ += text;
    QStringList words = WordsOf(text);
    words.removeIf([this](const QString& word) {
        return KnownWords(language_).contains(word) || allowed_.contains(word);
    });
    if (words.isEmpty()) return;
    Fail(QString("\"%1\" (%2) has no entry in resources/texts, or isn't translated where it is "
                 "shown: no text of this language has \"%3\"")
             .arg(text, where(), words.join("\", \"")));
}

void TLooks::Fail(const QString& fault) {
    if (told_.contains(fault)) return;
    told_ += fault;
    ADD_FAILURE() << fault.toStdString();
}
