// Writes and reads XML in the IOF formats 2.0.3 and 3.0.
#pragma once

#include <QDateTime>
#include <QString>
#include <QStringList>
#include <QVariant>

#include <cstdint>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

class TTextBlocks;

// --- Writing ---

// Escapes a text for use between tags and in attributes. Removes characters that XML doesn't allow.
// "&&", by which captions show "&", becomes "&amp;". All functions below escape their values.
QString XMLEscape(const QString& text);

using XMLAttr = std::pair<QString, QString>; // name, value
QString XMLStartTag(const QString& name);
QString XMLEndTag(const QString& name);
QString XMLRootEndTag(const QString& name);
QString XMLEmptyTag(const QString& name);
QString XMLTagValue(const QString& name, const QString& value);
QString XMLTagAttr(const QString& name, const QString& attribute, const QString& value);
QString XMLEmptyTagAttr(const QString& name, const QString& attribute, const QString& value);
QString XMLTagAttr3(const QString& name, const XMLAttr& a, const XMLAttr& b, const XMLAttr& c);
QString XMLTagAttr4(const QString& name, const XMLAttr& a, const XMLAttr& b, const XMLAttr& c,
                    const XMLAttr& d);

// XMLPrologIOF2 and XMLPrologIOF3 include the start tag of the root element.
QString GetXMLEncoding(bool utf8); // "utf-8", or the name of the 8-bit code page
QString XMLPrologIOF2(const QString& root, bool utf8);
QString XMLPrologIOF3(const QString& root, bool utf8, const QString& appVersion);

// Returns the XML element for the nation, with a line end. Its value is "other" if IOF doesn't know
// the nation.
QString XMLCountryId(const QString& nation);
QString NcKenToIOFStatus(int nc);
QString XMLResultListMode(bool withTimes);

// Format local dates and times, without time zone. Invalid ones give an empty text.
QString DateTimeToXMLStr(const QDateTime& dateTime);
QString DateToXMLStr(QDate date);
QString TimeToXMLStr(QTime time);
// Return an invalid value if the text is unreadable. XMLStrToDateTime converts to local time.
QDateTime XMLStrToDateTime(const QString& text);
QDate XMLStrToDate(const QString& text);
QTime XMLStrToTime(const QString& text);
// Returns the number with as many decimals as the currency has. Null gives an empty text.
QString VarToXMLFloatStr(const QVariant& number);

// Shifts the time in the "<StartTime>" element of a line. If `hours` or `minutes` is negative,
// subtracts both.
void ShiftXMLStartTime(QString& line, int hours, int minutes);

// --- Reading ---

using XMLAttributes = std::vector<XMLAttr>;
// Returns an empty text if there is no such attribute. Ignores the letter case.
QString XMLAttrValue(const XMLAttributes& attributes, const QString& name);

struct TXMLAdresse {
    QString ContactType; // type of the contact element that is being read
    QString Nachname, Vorname, PLZ, Ort, Strasse, EMail, Tel, Mobil, Fax;
};

// Base class of the readers. The scanner calls the Do… functions in document order. Each reader
// defines the values of aktRecTyp and aktFeldTyp, which store its position; 0 is none. It writes
// lines into a temporary file, which Finalize() completes and the destructor deletes.
class TXMLImport {
public:
    explicit TXMLImport(const QString& folder); // the folder of the temporary file
    virtual ~TXMLImport();
    TXMLImport(const TXMLImport&) = delete;
    TXMLImport& operator=(const TXMLImport&) = delete;

    virtual void Clear(); // called by the scanner before each document
    virtual void ClearRecord();
    virtual void Finalize(); // throws EFileError

    virtual void DoXmlProlog(const QString& version, const QString& encoding, bool standalone);
    virtual void DoPI(const QString& target, const QString& content) {}
    // If one of these functions throws, the scanner refuses the document.
    virtual void DoDtdRead(const QString& root);
    virtual void DoStartTag(const QString& tag, const XMLAttributes& attributes) {}
    virtual void DoEmptyTag(const QString& tag, const XMLAttributes& attributes) {}
    virtual void DoEndTag(const QString& tag) {}
    virtual void DoComment(const QString& text) {}
    // Gets the text between two tags, after QString::simplified(). Not called if it is empty.
    virtual void DoContent(const QString& text) {}

    void BeginRec(int recTyp);
    void BeginFeld(int feldTyp) { aktFeldTyp = feldTyp; }
    void EndRec(int recTyp) { BeginRec(recTyp); } // recTyp: the type of the enclosing record

    // Ignores an element and all its contents, up to its end tag.
    void ExplicitIgnoreTag(const QString& tag);
    bool ExplicitIgnoreEndTag(const QString& tag); // true if this tag ends the ignored element
    void CheckIgnoreTag(const QString& tag);       // call it last for each start tag and empty tag

    static bool IsTag(const QString& tag, const QString& name); // ignores the letter case
    static bool IsTagPrefix(const QString& text, const QString& name) {
        return text.startsWith(name);
    }
    // Stores `content` in the field that ContactType names. Returns false if this field doesn't
    // exist or has a value.
    static bool SetAdresseContact(TXMLAdresse& adresse, const QString& content);

    // WriteFields separates the fields by ";" and replaces line breaks by blanks. It quotes a field
    // if necessary, or if its index (from 0) is in `quoted`.
    void WriteLine(const QString& line);
    void WriteFields(const QStringList& fields, const QList<int>& quoted = {});
    int LineCount() const { return lineCount_; }
    virtual bool FoundData() const { return lineCount_ > 0; }

    QString XMLDocType = "Unknown";
    QString XMLVersion;
    QString Encoding;
    bool Standalone = false;
    int IOFVersion = 3;
    bool IsIOFV3 = true;
    QString Creator;
    std::uint8_t aktRecTyp = 0;
    std::uint8_t aktFeldTyp = 0;
    bool IgnoreTag = false;
    QString ExplicitIgnoredTag;
    QStringList TagList; // names of ignored elements, sorted, without duplicates
    const QString Tempfilename;

private:
    void FlushLinesToTempfile();

    QByteArray pending_; // lines that are not yet in the file
    int lineCount_ = 0;
    bool isFileBegun_ = false;
    QString writeError_; // why lines couldn't be written, or empty
};

// Parses an XML file for a reader. Only one block of the file is in memory.
class TZNXmlScanner {
public:
    void LoadFromFile(const QString& fileName); // throws EFileError and EEncodingError
    void Execute(TXMLImport& reader);           // throws EFileError
    // Returns whether the document isn't well-formed XML, or the reader refused it.
    bool Stopped() const { return stopped_; }

    std::function<void()> OnPercent; // called for each percent of the document that has been read

private:
    std::shared_ptr<TTextBlocks> file_;
    bool stopped_ = false;
};
