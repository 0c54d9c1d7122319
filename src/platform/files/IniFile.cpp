/*
 * Parses a settings file into sections of lines and writes it back, keeping the text of lines that
 * no change touches. The constructor loads the file. Each write or deletion goes through
 * ApplyAndRemember, which changes the sections in memory at once and adds the change to a list.
 * Save reads the file again, replays that list on the fresh content and writes the result only if
 * its bytes differ. Reading and writing both ask TSaveBatch first, so content waiting in a batch
 * takes precedence over the file on the disk.
 */
#include "platform/files/IniFile.h"

#include "base/Text.h"
#include "platform/files/Files.h"
#include "platform/files/SaveBatch.h"
#include "platform/system/SystemParts.h"

#include <QFileInfo>
#include <QStringDecoder>

#include <algorithm>

namespace {

bool IsEqualIgnoringCase(const QString& a, const QString& b) {
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

QString Decode(const QByteArray& content) {
    // Without a byte order mark, the file is 8-bit text.
    if (const auto encoding = QStringDecoder::encodingForData(content)) {
        return QStringDecoder(*encoding).decode(content);
    }
    return QString::fromStdU16String(AnsiToUnicode({content.constData(), size_t(content.size())}));
}

QByteArray EncodeAnsiOrUtf8(const QString& text) {
    const std::u16string_view letters(reinterpret_cast<const char16_t*>(text.utf16()),
                                      size_t(text.size()));
    if (FitsAnsi(letters)) return QByteArray::fromStdString(UnicodeToAnsi(letters));
    return "\xEF\xBB\xBF" + text.toUtf8();
}

bool IsQuoted(const QString& value) {
    // The size check keeps a lone quotation mark from counting as a quoted value, since its first
    // and last letters are the same.
    return value.size() >= 2 && (value.front() == '"' || value.front() == '\'') &&
           value.front() == value.back();
}

template <typename Sections>
auto FindSection(Sections& sections, const QString& name) {
    return std::find_if(sections.begin(), sections.end(), [&](const auto& section) {
        return IsEqualIgnoringCase(section.Name, name);
    });
}

template <typename Lines>
auto FindKey(Lines& lines, const QString& key) {
    // Comments, blank lines and lines such as "=5" have an empty key and are never found. If a key
    // occurs twice, the first one counts.
    return std::find_if(lines.begin(), lines.end(), [&](const auto& line) {
        return !line.Key.isEmpty() && IsEqualIgnoringCase(line.Key, key);
    });
}

QString OneLine(QString text) {
    // The pair goes first, so that it becomes one blank and not two.
    return text.replace("\r\n", " ").replace('\r', ' ').replace('\n', ' ');
}

} // namespace

// fileName_ is declared before existed_, so it is ready when existed_ uses it. A file that is so
// far only in a batch counts as existing. Save doesn't update existed_.
IniFile::IniFile(const QString& fileName)
    : fileName_(PathAsOnDisk(fileName)),
      existed_(TSaveBatch::PendingContent(fileName_) || QFileInfo::exists(fileName_)) {
    Load();
}

IniFile::~IniFile() = default;

// If reading throws, sections_ is still untouched, so the settings in memory stay usable.
void IniFile::Load() {
    if (const auto content = TSaveBatch::PendingContent(fileName_)) {
        loaded_ = *content;
    } else {
        loaded_ = QFileInfo::exists(fileName_) ? ReadWholeFile(fileName_) : QByteArray();
    }
    const QString text = Decode(loaded_);
    const bool windowsEnds = text.contains("\r\n");
    lineEnd_ = windowsEnds ? "\r\n" : text.contains('\n') ? "\n" : SystemLineEnd;

    sections_.assign(1, {});
    Section* section = &sections_.front();
    QStringList lines = text.split('\n');
    // A line end at the end of the file yields an empty last part: "a=1\n" splits into "a=1" and
    // "". If it stayed, Content would write an extra blank line.
    if (lines.last().isEmpty()) lines.removeLast();
    for (QString& line : lines) {
        if (line.endsWith('\r')) line.chop(1);
        const QString trimmed = line.trimmed();
        const qsizetype equals = line.indexOf('=');
        // Heads are recognized before "=" matters, so "[a=b]" is a section named "a=b". "[]" has
        // no name and is kept as a plain line.
        const QString name = trimmed.startsWith('[')
                                 ? trimmed.mid(1, trimmed.lastIndexOf(']') - 1).trimmed()
                                 : QString();
        if (!name.isEmpty()) {
            // Adding a section may move the others in memory, so the pointer must be set anew
            // here.
            section = &EnsureSection(name); // sections with the same name are joined
            if (section->Head.isEmpty()) section->Head = line;
        } else if (trimmed.startsWith(';') || equals < 0) {
            section->Lines.push_back({line, {}, {}});
        } else {
            // Only the first "=" separates: "a = b=c" gives the key "a" and the value "b=c".
            QString value = line.mid(equals + 1).trimmed();
            if (IsQuoted(value)) value = value.mid(1, value.size() - 2);
            section->Lines.push_back({line, line.left(equals).trimmed(), value});
        }
    }
}

QByteArray IniFile::Content() const {
    QString text;
    for (const Section& section : sections_) {
        if (!section.Name.isEmpty()) text += section.Head + lineEnd_;
        for (const Line& line : section.Lines) text += line.Text + lineEnd_;
    }
    return EncodeAnsiOrUtf8(text);
}

// The reference is valid only until another section is added. A new section has no head yet; Load
// or SetValue fills it in.
IniFile::Section& IniFile::EnsureSection(const QString& section) {
    const auto found = FindSection(sections_, section);
    return found != sections_.end() ? *found : sections_.emplace_back(Section{section, {}, {}});
}

const IniFile::Line* IniFile::Find(const QString& section, const QString& key) const {
    const auto place = FindSection(sections_, section);
    if (place == sections_.end()) return nullptr;
    const auto line = FindKey(place->Lines, key);
    return line == place->Lines.end() ? nullptr : &*line;
}

QString IniFile::ReadString(const QString& section, const QString& key, const QString& def) const {
    const Line* line = Find(section, key);
    return line ? line->Value : def;
}

int IniFile::ReadInteger(const QString& section, const QString& key, int def) const {
    bool ok = false;
    // A missing value reads as an empty string, which isn't a number and so gives the default.
    const int value = ReadString(section, key).toInt(&ok);
    return ok ? value : def;
}

bool IniFile::ReadBool(const QString& section, const QString& key, bool def) const {
    // The default passes through as 0 or 1. Any number but 0 is true, while a text such as "yes"
    // gives the default.
    return ReadInteger(section, key, def) != 0;
}

void IniFile::WriteString(const QString& section, const QString& key, const QString& value) {
    // A line break left in the value would split it into two lines at the next Load.
    ApplyAndRemember({section, key, OneLine(value)});
}

void IniFile::WriteInteger(const QString& section, const QString& key, int value) {
    WriteString(section, key, QString::number(value));
}

void IniFile::WriteBool(const QString& section, const QString& key, bool value) {
    WriteString(section, key, value ? "1" : "0");
}

bool IniFile::SectionHasKeys(const QString& section) const {
    return !Keys(section).isEmpty();
}

bool IniFile::ValueExists(const QString& section, const QString& key) const {
    return Find(section, key);
}

QStringList IniFile::Sections() const {
    QStringList result;
    for (const Section& section : sections_) {
        if (!section.Name.isEmpty() && SectionHasKeys(section.Name)) result += section.Name;
    }
    return result;
}

QStringList IniFile::Keys(const QString& section) const {
    QStringList result;
    const auto found = FindSection(sections_, section);
    if (found == sections_.end()) return result;
    for (const Line& line : found->Lines) {
        if (!line.Key.isEmpty()) result += line.Key;
    }
    return result;
}

void IniFile::EraseSection(const QString& section) {
    ApplyAndRemember({section, {}, {}});
}

void IniFile::DeleteKey(const QString& section, const QString& key) {
    // To Apply, an empty key means the whole section.
    if (!key.isEmpty()) ApplyAndRemember({section, key, {}});
}

void IniFile::ApplyAndRemember(const Change& change) {
    Apply(change);
    changes_.push_back(change);
}

// Runs at once for a new change and again in Save, where another program may have changed the
// content. So the section or key to delete may be missing, which is no error.
void IniFile::Apply(const Change& change) {
    if (change.Value) {
        SetValue(EnsureSection(change.Section), change.Key, *change.Value);
        return;
    }
    const auto section = FindSection(sections_, change.Section);
    if (section == sections_.end()) return;
    // Removes every line with the key, so that a duplicate further down doesn't take effect
    // instead.
    std::erase_if(section->Lines, [&](const Line& line) {
        return !line.Key.isEmpty() &&
               (change.Key.isEmpty() || IsEqualIgnoringCase(line.Key, change.Key));
    });
}

void IniFile::SetValue(Section& section, const QString& key, const QString& value) {
    // Quotes protect what reading would strip. The value 'a', with its single quotes, is written
    // as "'a'" and read back as 'a'.
    const bool quote = value != value.trimmed() || IsQuoted(value);
    const QString written = quote ? '"' + value + '"' : value;
    const auto line = FindKey(section.Lines, key);
    if (line != section.Lines.end()) {
        // An equal value leaves the line with its own spacing and quotes.
        if (line->Value == value) return;
        // Keeps the spelling of the key and the blanks before "=": "Size = 5" set to 7 becomes
        // "Size =7".
        line->Text = line->Text.left(line->Text.indexOf('=') + 1) + written;
        line->Value = value;
        return;
    }
    if (section.Head.isEmpty()) section.Head = '[' + section.Name + ']';
    auto end = section.Lines.end(); // above the blank lines before the next section
    while (end != section.Lines.begin() && std::prev(end)->Text.trimmed().isEmpty()) --end;
    section.Lines.insert(end, {key + '=' + written, key, value});
}

void IniFile::Save() {
    if (changes_.empty()) return;
    // This discards the changes in memory; the loop after it restores them from changes_.
    Load();
    for (const Change& change : changes_) Apply(change);
    const QByteArray content = Content();
    if (content != loaded_) {
        if (!TSaveBatch::AddIfActive(fileName_, content)) ReplaceFile(fileName_, content);
        loaded_ = content;
    }
    // Not reached if reading or replacing throws, so the next Save replays the same changes.
    changes_.clear();
}
