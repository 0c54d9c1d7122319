// A settings file: sections with keys, one "Key=Value" a line.
//
// Order, comments and unknown keys are preserved. Names are case-insensitive. Files are read as
// 8-bit text, or as Unicode if they have a byte order mark. They are written as 8-bit text if the
// code page has all their letters, otherwise as UTF-8 with the mark. Changes are kept in memory
// until Save, which replaces the whole file or leaves it intact.
//
// A value is one line: line breaks become blanks. It is written in double quotes if it begins or
// ends with blanks or is in quotes itself. Reading removes quotes around a whole value.
#pragma once

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

class IniFile {
public:
    // A missing file counts as empty. Throws EFileError if reading fails.
    explicit IniFile(const QString& fileName);
    ~IniFile(); // doesn't save

    IniFile(const IniFile&) = delete;
    IniFile& operator=(const IniFile&) = delete;

    const QString& FileName() const { return fileName_; }
    bool Existed() const { return existed_; }

    // All three return the default if the value is missing, the last two also if it isn't a number.
    QString ReadString(const QString& section, const QString& key, const QString& def = {}) const;
    int ReadInteger(const QString& section, const QString& key, int def) const;
    bool ReadBool(const QString& section, const QString& key, bool def) const;

    void WriteString(const QString& section, const QString& key, const QString& value);
    void WriteInteger(const QString& section, const QString& key, int value);
    void WriteBool(const QString& section, const QString& key, bool value); // "0" or "1"

    bool SectionHasKeys(const QString& section) const;
    bool ValueExists(const QString& section, const QString& key) const;
    QStringList Sections() const;                   // only sections with keys
    QStringList Keys(const QString& section) const; // in file order
    void EraseSection(const QString& section);      // comments in the section stay
    void DeleteKey(const QString& section, const QString& key);

    // Applies the changes to the file's present content, so that programs don't undo each other's
    // changes. If this fails, throws EFileError and keeps the changes.
    void Save();

private:
    struct Line {
        QString Text;  // as in the file
        QString Key;   // empty for comments, blank lines and section heads
        QString Value; // without quotes
    };
    struct Section {
        QString Name;
        QString Head; // "[Name]" as in the file
        std::vector<Line> Lines;
    };
    struct Change {
        QString Section;
        QString Key;                  // empty: the whole section is erased
        std::optional<QString> Value; // std::nullopt: the key is deleted
    };

    void Load();
    QByteArray Content() const;
    void ApplyAndRemember(const Change& change);
    void Apply(const Change& change);
    static void SetValue(Section& section, const QString& key, const QString& value);
    Section& EnsureSection(const QString& section);
    const Line* Find(const QString& section, const QString& key) const;

    QString fileName_;
    QString lineEnd_;
    QByteArray loaded_; // the file's content when it was last read or written
    bool existed_ = false;
    std::vector<Section> sections_; // the first one has the lines above all sections
    std::vector<Change> changes_;   // since the last Save
};
