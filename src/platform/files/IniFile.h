// A settings file: sections with keys, one "Key=Value" a line.
//
// Order, comments and keys that nobody here knows survive. Names are matched without regard to
// case. Reading takes 8-bit text, or Unicode behind its mark; writing uses 8-bit text where every
// letter fits, else UTF-8 with its mark. Changes are kept in memory until Save, which replaces the
// file in one step: a write that fails leaves the old file whole.
//
// A value is one line: line breaks in it become blanks. One with blanks or quotes around it is
// written in double quotes; quotes around a whole value are none of it.
#pragma once

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

class IniFile {
public:
    // A missing file is an empty one. One that can't be read raises EFileError.
    explicit IniFile(const QString& fileName);
    ~IniFile(); // doesn't save

    IniFile(const IniFile&) = delete;
    IniFile& operator=(const IniFile&) = delete;

    const QString& FileName() const { return fileName_; }
    bool Existed() const { return existed_; }

    // A missing value, or one that isn't of the kind asked for, gives the default.
    QString ReadString(const QString& section, const QString& key, const QString& def = {}) const;
    int ReadInteger(const QString& section, const QString& key, int def) const;
    bool ReadBool(const QString& section, const QString& key, bool def) const;

    void WriteString(const QString& section, const QString& key, const QString& value);
    void WriteInteger(const QString& section, const QString& key, int value);
    void WriteBool(const QString& section, const QString& key, bool value); // "0" or "1"

    // Sections without a key don't count.
    bool SectionExists(const QString& section) const;
    bool ValueExists(const QString& section, const QString& key) const;
    QStringList Sections() const;
    QStringList Keys(const QString& section) const; // in file order
    void EraseSection(const QString& section);      // comments in it stay
    void DeleteKey(const QString& section, const QString& key);

    // Applies the changes to the file as it is by now, so that of two who have it open neither
    // undoes what the other wrote. A failure raises EFileError and keeps the changes.
    void Save();

private:
    struct Line {
        QString Text;  // as it stands in the file
        QString Key;   // empty for comments, blank lines and section heads
        QString Value; // without quotes
    };
    struct Section {
        QString Name;
        QString Head; // "[Name]" as it stands in the file
        std::vector<Line> Lines;
    };
    struct Change {
        QString Section;
        QString Key;                  // empty: the whole section is erased
        std::optional<QString> Value; // none: the key is deleted
    };

    void Load();
    QByteArray Content() const;
    void Do(const Change& change); // and notes it for Save
    void Apply(const Change& change);
    static void SetValue(Section& section, const QString& key, const QString& value);
    Section& Open(const QString& section); // made when missing
    const Line* Find(const QString& section, const QString& key) const;

    QString fileName_;
    QString lineEnd_;
    QByteArray loaded_; // the file's content when it was last read or written
    bool existed_ = false;
    std::vector<Section> sections_; // the first holds what stands above all heads
    std::vector<Change> changes_;   // since the last Save
};
