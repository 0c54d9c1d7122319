// Translation. Every text that people see passes MLText where it is shown.
//
// Texts are written in the code in the native language: German, partly English keys such as
// "Club_Text1". The text table beside the program holds them with their translations; it is built
// from resources/texts. In native texts backslash, backslash, "n" stands for a line break, which is
// "\\\\n" in source; MLText makes "\n" of it.
#pragma once

#include <QHash>
#include <QPointer>
#include <QString>
#include <QStringList>

#include <functional>
#include <memory>
#include <vector>

class IniFile;
class QWidget;

// The text in the user's language, found by the whole text without regard to case. One that isn't
// in the table comes back trimmed and with its line breaks. Placeholders are filled afterwards:
// MLText("%1 Teams").arg(count).
QString MLText(const QString& text);
// The text and, unless it is empty, the detail behind it in brackets.
QString MLTextDetail(const QString& text, const QString& detail);
// Translates the titles, captions, hints and texts of a window and of all it contains, but not of
// other windows that it owns. What stands in edits is the user's own and stays; list entries, tabs
// and column heads are translated by those who fill them.
void MLTranslateForm(QWidget* form);

// A control that paints texts of its own, which are no Qt properties, names them here so that
// MLTranslateForm finds them.
class IMLTexts {
public:
    struct Text {
        QString Name;
        std::function<QString()> Get;
        std::function<void(const QString&)> Set;
    };
    virtual ~IMLTexts() = default;
    virtual std::vector<Text> MLTexts() = 0;
};

// The user's own words for some native texts, such as the names of the extra fields.
class TMLTranslatorCfg {
public:
    TMLTranslatorCfg();
    ~TMLTranslatorCfg(); // doesn't save

    void Open(const QString& fileName);             // one that can't be read has no overrides
    QString Translate(const QString& native) const; // empty without an override
    void SaveTranslation(const QString& native, const QString& text); // an empty text deletes it
    void Close(); // writes the changes; a failure raises EFileError

private:
    QString fileName_;
    std::unique_ptr<IniFile> ini_;
};

// The text table in the language of the moment. There is one, and the main window owns it; without
// one every text stays as it is written.
class TMLTranslator {
public:
    // Languages are numbered by the columns of the table.
    static constexpr int Native = 1;

    // Reads the names of the languages. Texts are native until SetLanguage. The owner is the window
    // that is translated again when the language changes. No overrides file means no overrides.
    explicit TMLTranslator(QWidget* owner, const QString& overridesFile = {},
                           const QString& tableFile = DefaultTableFile());
    ~TMLTranslator();
    TMLTranslator(const TMLTranslator&) = delete;
    TMLTranslator& operator=(const TMLTranslator&) = delete;

    static QString DefaultTableFile();
    static TMLTranslator* Instance(); // null without one

    int Language() const { return language_; }
    // Loads the table and translates the owner anew. When the table can't be read, EFileError is
    // raised and the old language stays.
    void SetLanguage(int language);
    bool IsGerman() const;
    const QStringList& LanguageList() const { return languageList_; } // the first one is native

    // Both hold from the next SetLanguage.
    void SetOverridesFile(const QString& fileName);
    void SetAllowOverrides(bool allow) { allowOverrides_ = allow; }

    // Remembers the owner's texts as they are written, to start from at each change of language.
    void SaveOwnerNative();
    void RestoreOwnerNative();
    // The text as it was written; the property is "text", "toolTip", "windowTitle" or the like.
    QString FindOwnerNative(const QObject* component, const QString& property) const;

    QString Translate(const QString& text) const;

private:
    struct NativeText {
        QPointer<QObject> Component;
        IMLTexts::Text Property;
        QString Text;
    };

    void ReadLanguageList();
    QHash<QString, QString> LoadTable(int language) const;

    QPointer<QWidget> owner_;
    QString overridesFile_;
    QString tableFile_;
    bool allowOverrides_;
    int language_ = Native;
    QStringList languageList_;
    QHash<QString, QString> table_; // upper-cased native text → text
    std::vector<NativeText> ownerNative_;
};
