// XML in the IOF formats 2.0.3 and 3.0: routines that write it line by line, the scanner that reads
// it, and the base of all readers.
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

// A text as it may stand between tags and in attributes. "&&", which captions hold for one "&", is
// one "&amp;"; characters that XML can't hold are left out. All routines below escape values.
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

// The heads of documents, with the open root element. IOF 3.0 names the program's code and version
// as the creator.
QString GetXMLEncoding(bool utf8); // else the name of the 8-bit code page
QString XMLPrologIOF2(const QString& root, bool utf8);
QString XMLPrologIOF3(const QString& root, bool utf8, const QString& appVersion);

QString XMLCountryId(const QString& nation); // a whole line; "other" for what IOF doesn't know
QString NcKenToIOFStatus(int nc);
QString XMLResultListMode(bool times);

// Dates and times of the clock on the wall, without time zone. Invalid ones give an empty text.
QString DateTimeToXMLStr(const QDateTime& dateTime);
QString DateToXMLStr(QDate date);
QString TimeToXMLStr(QTime time);
// Invalid for what can't be read. A date and time with a time zone becomes this computer's time.
QDateTime XMLStrToDateTime(const QString& text);
QDate XMLStrToDate(const QString& text);
QTime XMLStrToTime(const QString& text);
QString VarToXMLFloatStr(const QVariant& number); // as many decimals as money has; Null is empty

// Moves the "<StartTime>" of a line. A negative value, be it hours or minutes, moves it to earlier
// by both.
void ShiftXMLStartTime(QString& line, int hours, int minutes);

// --- Reading ---

using XMLAttributes = std::vector<XMLAttr>;
QString XMLAttrValue(const XMLAttributes& attributes, const QString& name); // in any letter case

struct TXMLAdresse {
    QString ContactType; // type of the contact element that is being read
    QString Nachname, Vorname, PLZ, Ort, Strasse, EMail, Tel, Mobil, Fax;
};

// Base of the readers. The scanner calls the Do… operations in the order of the document; a reader
// keeps its place in record and field types of its own, where 0 is none, and writes what it finds
// as lines into a temporary file. That is there after Finalize and goes with the reader.
class TXMLImport {
public:
    explicit TXMLImport(const QString& folder); // of the temporary file
    virtual ~TXMLImport();
    TXMLImport(const TXMLImport&) = delete;
    TXMLImport& operator=(const TXMLImport&) = delete;

    virtual void Clear(); // the scanner calls it first
    virtual void ClearRecord();
    virtual void Finalize(); // completes the temporary file; a failure raises EFileError

    virtual void DoXmlProlog(const QString& version, const QString& encoding, bool standalone);
    virtual void DoPI(const QString& target, const QString& content) {}
    // What these three raise refuses the document.
    virtual void DoDtdRead(const QString& root);
    virtual void DoStartTag(const QString& tag, const XMLAttributes& attributes) {}
    virtual void DoEmptyTag(const QString& tag, const XMLAttributes& attributes) {}
    virtual void DoEndTag(const QString& tag) {}
    virtual void DoComment(const QString& text) {}
    // All text between two tags, with single blanks; not called for blanks alone.
    virtual void DoContent(const QString& text) {}

    void BeginRec(int recTyp);
    void BeginFeld(int feldTyp) { aktFeldTyp = feldTyp; }
    void EndRec(int recTyp) { BeginRec(recTyp); } // the type of the record around it

    // Passes over an element with all it holds, up to its end tag.
    void ExplicitIgnoreTag(const QString& tag);
    bool ExplicitIgnoreEndTag(const QString& tag); // true when it ends the element passed over
    void CheckIgnoreTag(const QString& tag);       // at the end of each start and empty tag

    static bool IsTag(const QString& tag, const QString& name); // in any letter case
    static bool IsTagPrefix(const QString& text, const QString& name) {
        return text.startsWith(name);
    }
    // Stores a contact by the address's ContactType. The first of each kind counts, and for it the
    // result is true.
    static bool SetAdresseContact(TXMLAdresse& adresse, const QString& content);

    // Into the temporary file. Fields are separated by ";" and stand in double quotes where they
    // need them, or at the given places (from 0); line breaks become blanks.
    void WriteLine(const QString& line);
    void WriteFields(const QStringList& fields, const QList<int>& quoted = {});
    int LineCount() const { return lineCount_; }
    virtual bool FoundData() const { return lineCount_ > 0; } // anything to import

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
    QStringList TagList; // elements passed over: sorted, each one once
    const QString Tempfilename;

private:
    void WritePending();

    QByteArray pending_; // lines that are not yet in the file
    int lineCount_ = 0;
    bool isFileBegun_ = false;
    QString writeError_; // why some could not be written
};

// Leads a reader through a document, of which only a piece is in memory.
class TZNXmlScanner {
public:
    void LoadFromFile(const QString& fileName); // raises EFileError and EEncodingError
    void Execute(TXMLImport& reader);           // raises EFileError
    // The document is no well-formed XML, or the reader refused it.
    bool Stopped() const { return stopped_; }

    std::function<void()> OnPercent; // whenever one more of the document has been read

private:
    std::shared_ptr<TTextBlocks> file_;
    bool stopped_ = false;
};
