// Translation. The code contains native texts: German ones, and some English keys such as
// "Club_Text1". MLText translates them where they are shown. The text table beside the program
// contains the translations, and is built from resources/texts.
//
// In native texts, a line break is written as two backslashes and "n", which is "\\\\n" in source
// code. MLText replaces it by "\n".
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

// Returns the translation of the whole text, without regard to case. If there is none, returns the
// text itself, trimmed. Fill in placeholders afterwards: MLText("%1 Teams").arg(count).
QString MLText(const QString& text);
// Returns both texts translated, the detail in brackets. An empty detail is left out.
QString MLTextDetail(const QString& text, const QString& detail);
// Translates the captions, hints and texts of a window and its controls, but not of other windows
// that it owns. The contents of edits stay. Code that fills lists, tabs and column heads must
// translate their texts itself.
void MLTranslateForm(QWidget* form);

// Implemented by controls that paint texts which aren't Qt properties, so that MLTranslateForm can
// translate them.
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

// The user's own translations of some texts, such as the names of the extra fields.
class TMLTranslatorCfg {
public:
    TMLTranslatorCfg();
    ~TMLTranslatorCfg(); // doesn't save changes

    void Open(const QString& fileName);             // an unreadable file has no overrides
    QString Translate(const QString& native) const; // empty without an override
    void SaveTranslation(const QString& native, const QString& text); // an empty text deletes it
    void Close(); // saves the changes; throws EFileError if that fails

private:
    QString fileName_;
    std::unique_ptr<IniFile> ini_;
};

// Translates texts with the text table. The main window owns the only instance.
class TMLTranslator {
public:
    // The number of a language is its column in the text table.
    static constexpr int Native = 1;

    // Translates nothing until SetLanguage(), which also translates the window `owner`.
    explicit TMLTranslator(QWidget* owner, const QString& overridesFile = {},
                           const QString& tableFile = DefaultTableFile());
    ~TMLTranslator();
    TMLTranslator(const TMLTranslator&) = delete;
    TMLTranslator& operator=(const TMLTranslator&) = delete;

    static QString DefaultTableFile();
    static TMLTranslator* Instance(); // null if there is none

    int Language() const { return language_; }
    // Loads the text table and translates the owner window again. If the table can't be read,
    // throws EFileError and keeps the old language.
    void SetLanguage(int language);
    bool IsGerman() const;
    const QStringList& LanguageList() const { return languageList_; } // the first one is Native

    // Both take effect at the next SetLanguage().
    void SetOverridesFile(const QString& fileName);
    void SetAllowOverrides(bool allow) { allowOverrides_ = allow; }

    // Saves the owner's untranslated texts. SetLanguage() restores them before it translates.
    void SaveOwnerNative();
    void RestoreOwnerNative();
    // Returns the text that SaveOwnerNative() saved for a component's property, such as "toolTip".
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
    QHash<QString, QString> table_; // upper-cased untranslated text → translation
    std::vector<NativeText> ownerNative_;
};
