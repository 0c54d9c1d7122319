/*
 * Translates the program's texts by looking up their native form in a table file whose lines hold
 * one text in several languages. SetLanguage() loads one column into a hash, puts the owner
 * window's saved native texts back and then walks through its components to translate them.
 * MLText() and MLTranslateForm() reach the current translator through a file-wide pointer and do
 * nothing without one. Lookups need native texts, so SaveOwnerNative() has to run while the owner
 * still shows them, before the first SetLanguage().
 */
#include "framework/basics/ZNML.h"

#include "base/Text.h"
#include "framework/basics/AllLanguages.h"
#include "framework/basics/UnknownTexts.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

#include <QAction>
#include <QLineEdit>
#include <QWidget>

#include <string_view>

namespace {

constexpr char ColumnEnd = '\xA6'; // "¦" in all Western and Central European code pages
constexpr int MinLanguages = 2;
constexpr int MaxLanguages = 16;
const char OverridesSection[] = "Overrides";

// Not owned. The constructor sets it, and the destructor clears it.
TMLTranslator* instance = nullptr;
std::function<void(const QString&)> unknownTextWatcher;

QString UnescapeLineBreaks(QString text) {
    return text.replace(QLatin1String("\\\\n"), QLatin1String("\n"));
}

// --- The text table ---

std::string_view NextLine(std::string_view& table) {
    // Without a line break, find() returns npos, and the limit makes the rest of the table the
    // last line. The limit below keeps remove_prefix() from going past the end. For "a\r\nb", end
    // is 2, the line becomes "a" and "b" remains.
    const size_t end = std::min(table.find('\n'), table.size());
    std::string_view line = table.substr(0, end);
    table.remove_prefix(std::min(end + 1, table.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
}

// Returns the text of a column, counted from 1. A column without an end mark is empty.
std::string_view Column(std::string_view line, int number) {
    // In "Ja¦Yes¦", column 2 begins at 3 and ends at 6, which gives "Yes". Column 3 finds no
    // further mark and is empty.
    size_t begin = 0;
    for (int column = 1;; column++) {
        const size_t end = line.find(ColumnEnd, begin);
        if (end == std::string_view::npos) return {};
        if (column == number) return line.substr(begin, end - begin);
        begin = end + 1;
    }
}

// Lines are split as bytes and converted only here, because ColumnEnd is a byte of the code page,
// not a Unicode character.
QString ToText(std::string_view column) {
    return QString::fromStdU16String(AnsiToUnicode(column));
}

// --- The texts of windows ---

// If an action has no hint, toolTip() returns one that Qt makes from the text.
bool HasOwnHint(const QAction& action) {
    QString text = action.text();
    return action.toolTip() != text.remove('&').remove("...");
}

// The functions in the result keep the plain pointer to the component, so they may be called only
// while it exists.
std::vector<IMLTexts::Text> TranslatableTexts(QObject* component) {
    std::vector<IMLTexts::Text> texts;
    for (const char* name :
         {"windowTitle", "title", "text", "toolTip", "statusTip", "whatsThis", "placeholderText"}) {
        const std::string_view property = name;
        if (component->metaObject()->indexOfProperty(name) < 0) continue;
        // The text of an edit is the user's input, not a caption.
        if (property == "text" && qobject_cast<QLineEdit*>(component)) continue;
        const auto* action = qobject_cast<QAction*>(component);
        // Setting a hint that Qt derived would fix it, and it would no longer follow the action's
        // text.
        if (property == "toolTip" && action && !HasOwnHint(*action)) continue;
        texts.push_back({name, [=] { return component->property(name).toString(); },
                         [=](const QString& text) { component->setProperty(name, text); }});
    }
    // IMLTexts isn't a QObject, so only dynamic_cast can find it beside the QObject base.
    if (auto* textSource = dynamic_cast<IMLTexts*>(component)) {
        for (IMLTexts::Text& text : textSource->MLTexts()) texts.push_back(std::move(text));
    }
    return texts;
}

bool NeedsTranslation(const QString& text) {
    return !text.isEmpty() && text != "-"; // "-" is a menu separator
}

// Popups such as menus are windows to Qt, but they count as parts of their owner here and are
// translated with it.
bool IsSeparateWindow(const QObject* component) {
    const auto* widget = qobject_cast<const QWidget*>(component);
    return widget && widget->isWindow() && widget->windowType() != Qt::Popup;
}

// Skips other windows and the internal parts of Qt's own widgets.
void ForEachComponent(QObject* component, const std::function<void(QObject*)>& visit) {
    visit(component);
    // The copy keeps the loop valid if a visit adds children to this component.
    const QObjectList children = component->children();
    for (QObject* child : children) {
        if (!IsSeparateWindow(child) && !child->objectName().startsWith("qt_"))
            ForEachComponent(child, visit);
    }
}

void TranslateComponent(QObject* component) {
    for (const IMLTexts::Text& text : TranslatableTexts(component)) {
        const QString old = text.Get();
        if (!NeedsTranslation(old)) continue;
        // A text with tabs is found under the key without them. Because Translate() also trims,
        // the result can differ from the old text, and is then set, even if there is no
        // translation.
        const QString translated = MLText(QString(old).remove('\t'));
        if (translated != old) text.Set(translated);
    }
}

} // namespace

QString MLText(const QString& text) {
    return instance ? instance->Translate(text) : text;
}

QString MLTextDetail(const QString& text, const QString& detail) {
    return detail.isEmpty() ? MLText(text) : MLText(text) + " (" + MLText(detail) + ")";
}

void MLTranslateForm(QWidget* form) {
    if (instance && form) ForEachComponent(form, TranslateComponent);
}

// --- Overrides ---

TMLTranslatorCfg::TMLTranslatorCfg() = default;
// Defined here because unique_ptr needs the complete IniFile to delete it, and the header only
// declares that class.
TMLTranslatorCfg::~TMLTranslatorCfg() = default;

void TMLTranslatorCfg::Open(const QString& fileName) {
    // Kept even if opening fails, so that SaveTranslation() can try the same file again.
    fileName_ = fileName;
    ini_.reset();
    try {
        ini_ = std::make_unique<IniFile>(fileName);
    } catch (const EFileError&) {
    }
}

QString TMLTranslatorCfg::Translate(const QString& native) const {
    return ini_ && !native.isEmpty() ? ini_->ReadString(OverridesSection, native) : QString();
}

void TMLTranslatorCfg::SaveTranslation(const QString& native, const QString& text) {
    if (native.isEmpty()) return;
    if (!ini_) ini_ = std::make_unique<IniFile>(fileName_); // throws if the file can't be read
    if (text.isEmpty()) {
        ini_->DeleteKey(OverridesSection, native);
    } else {
        ini_->WriteString(OverridesSection, native, text);
    }
}

void TMLTranslatorCfg::Close() {
    // If Save() throws, ini_ stays open with its changes, and Close() can be called again.
    if (ini_) ini_->Save();
    ini_.reset();
}

// --- The translator ---

TMLTranslator::TMLTranslator(QWidget* owner, const QString& overridesFile, const QString& tableFile)
    : owner_(owner),
      overridesFile_(overridesFile),
      tableFile_(tableFile),
      allowOverrides_(!overridesFile.isEmpty()) {
    ReadLanguageList();
    instance = this;
}

TMLTranslator::~TMLTranslator() {
    // A translator created later may have taken over the pointer, which must then stay.
    if (instance == this) instance = nullptr;
}

void TMLTranslator::SetOverridesFile(const QString& fileName) {
    overridesFile_ = fileName;
    // This replaces an earlier SetAllowOverrides(), so call that one afterwards.
    allowOverrides_ = !fileName.isEmpty();
}

QString TMLTranslator::DefaultTableFile() {
    return ProgramFolder() + "Quarvelle.MLF";
}

TMLTranslator* TMLTranslator::Instance() {
    return instance;
}

void TMLTranslator::ReadLanguageList() {
    QByteArray file;
    try {
        file = ReadWholeFile(tableFile_);
    } catch (const EFileError&) {
        // If the file is unreadable, the only languages are Native, Deutsch and English.
        // SetLanguage() reports the error.
    }
    std::string_view table(file.constData(), file.size());
    const std::string_view head = NextLine(table);
    // Each column ends with a mark, so the number of marks is the number of languages. An
    // unreadable file gives 0 and, like a head with 1 or 17 marks, leads to the fixed list.
    const auto count = std::count(head.begin(), head.end(), ColumnEnd);
    if (count < MinLanguages || count > MaxLanguages) {
        languageList_ = {"Native", "Deutsch", "English"};
        language_ = 3;
        return;
    }
    for (int column = 1; column <= count; column++) languageList_ += ToText(Column(head, column));
}

QHash<QString, QString> TMLTranslator::LoadTable(int language) const {
    QHash<QString, QString> texts;
    // With an empty table, Translate() returns the native texts. The file isn't read, so this
    // can't fail.
    if (language == Native) return texts;

    TMLTranslatorCfg overrides;
    if (allowOverrides_) overrides.Open(overridesFile_);
    const QByteArray file = ReadWholeFile(tableFile_);
    std::string_view table(file.constData(), file.size());
    NextLine(table); // the names of the languages
    while (!table.empty()) {
        const std::string_view line = NextLine(table);
        const QString native = ToText(Column(line, 1)).trimmed();
        // An override wins over the column of the table.
        QString text = overrides.Translate(native);
        if (text.isEmpty()) text = ToText(Column(line, language)).trimmed();
        if (native.isEmpty() || text.isEmpty()) continue;
        // If a native text occurs twice, the first line with a translation counts.
        if (const QString key = native.toUpper(); !texts.contains(key))
            texts.insert(key, UnescapeLineBreaks(text));
    }
    return texts;
}

void TMLTranslator::SetLanguage(int language) {
    // This may throw, so it comes before any change to the language or the window.
    table_ = LoadTable(language);
    language_ = language;
    if (!owner_) return;
    owner_->setUpdatesEnabled(false);
    // The window may show another language, whose texts wouldn't be found in the table.
    RestoreOwnerNative();
    MLTranslateForm(owner_);
    owner_->setUpdatesEnabled(true);
}

bool TMLTranslator::IsGerman() const {
    // Languages count from 1, the list from 0. A number outside the list gives an empty name and
    // so false.
    return language_ == Native || languageList_.value(language_ - 1) == "Deutsch";
}

QString TMLTranslator::Translate(const QString& text) const {
    const QString trimmed = text.trimmed();
    const auto found = table_.constFind(trimmed.toUpper());
    if (found != table_.constEnd()) return *found;
    // The watcher gets each text that isn't found. In the native language that is every text, as
    // the table is empty.
    if (unknownTextWatcher) unknownTextWatcher(UnescapeLineBreaks(trimmed));
    return UnescapeLineBreaks(trimmed);
}

QStringList AllTranslations(const QString& text) {
    // Caches the texts, because the table doesn't change while the program runs.
    static QHash<QString, QStringList> known;
    // The entry is never empty once it is filled, since it starts with the text itself. After a
    // read error, it stays that way and the file isn't tried again.
    QStringList& texts = known[text];
    if (!texts.isEmpty()) return texts;
    texts += text;
    try {
        const QByteArray file = ReadWholeFile(TMLTranslator::DefaultTableFile());
        std::string_view table(file.constData(), file.size());
        while (!table.empty()) {
            const std::string_view line = NextLine(table);
            if (ToText(Column(line, 1)).trimmed().compare(text, Qt::CaseInsensitive) != 0) continue;
            // Column() is empty after the last mark, which ends the loop. "Ja¦Yes¦Oui¦" adds "Yes"
            // and "Oui" and stops at column 4.
            for (int column = 2; !Column(line, column).empty(); ++column)
                texts += UnescapeLineBreaks(ToText(Column(line, column)).trimmed());
            break;
        }
    } catch (const EFileError& error) {
        qWarning() << error.what(); // returns the text without translations
    }
    texts.removeDuplicates();
    return texts;
}

void WatchUnknownTexts(std::function<void(const QString&)> watcher) {
    // Replaces the previous watcher. An empty function turns watching off.
    unknownTextWatcher = std::move(watcher);
}

void TMLTranslator::SaveOwnerNative() {
    ownerNative_.clear();
    if (!owner_) return;
    ForEachComponent(owner_, [this](QObject* component) {
        for (const IMLTexts::Text& text : TranslatableTexts(component)) {
            // Texts that are empty now aren't saved, so RestoreOwnerNative() leaves them alone.
            if (const QString native = text.Get(); NeedsTranslation(native))
                ownerNative_.push_back({component, text, native});
        }
    });
}

void TMLTranslator::RestoreOwnerNative() {
    for (const NativeText& native : ownerNative_) {
        // The pointer becomes null when the component is deleted. Set() would then use a dangling
        // pointer.
        if (native.Component) native.Property.Set(native.Text);
    }
}

QString TMLTranslator::FindOwnerNative(const QObject* component, const QString& property) const {
    for (const NativeText& native : ownerNative_) {
        if (native.Component == component &&
            native.Property.Name.compare(property, Qt::CaseInsensitive) == 0)
            return native.Text;
    }
    return {};
}
