// A settings file: sections with keys, one "Key=Value" a line.
//
// Order, comments and keys that nobody here knows survive. Names are matched without regard to
// case. Reading takes 8-bit text, or UTF-8 behind its mark; writing uses 8-bit text where every
// letter fits, else UTF-8 with its mark. Changes are kept in memory until Save, which replaces the
// file in one step: a write that fails leaves the old file whole.
#pragma once

#include <QString>
#include <QStringList>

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

    QString ReadString(const QString& section, const QString& key, const QString& def = {}) const;
    int ReadInteger(const QString& section, const QString& key, int def) const;
    bool ReadBool(const QString& section, const QString& key, bool def) const;
    double ReadFloat(const QString& section, const QString& key, double def) const;

    void WriteString(const QString& section, const QString& key, const QString& value);
    void WriteInteger(const QString& section, const QString& key, int value);
    void WriteBool(const QString& section, const QString& key, bool value); // "0" or "1"
    void WriteFloat(const QString& section, const QString& key, double value);

    bool SectionExists(const QString& section) const;
    bool ValueExists(const QString& section, const QString& key) const;
    QStringList Sections() const;
    QStringList Keys(const QString& section) const; // in file order
    void EraseSection(const QString& section);
    void DeleteKey(const QString& section, const QString& key);

    // Writes the changes; nothing without any. A failure raises EFileError and keeps them.
    void Save();

private:
    struct Line {
        QString Text; // as it stands in the file; for a key everything before the value
        QString Key;  // empty for comments, blank lines and section heads
        QString Value;
    };
    struct Section {
        QString Name;
        std::vector<Line> Lines; // without its head
        QString Head;            // "[Name]" as it stands in the file
    };

    void Load();
    Section* Find(const QString& section);
    const Section* Find(const QString& section) const;
    const Line* Find(const QString& section, const QString& key) const;

    QString fileName_;
    bool existed_ = false;
    bool changed_ = false;
    std::vector<Section> sections_; // the first holds what stands above all heads
};
