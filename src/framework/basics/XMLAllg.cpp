/*
 * Builds pieces of XML as strings and parses XML files into calls on a reader object. The writing
 * functions put escaped values into tags and return the text; the caller writes it out and closes
 * what a prolog opened. For reading, LoadFromFile() opens a block-wise text source and settles its
 * decoding. Execute() then resets the reader and lets Document feed blocks to Qt's parser, whose
 * tokens become Do… calls. The reader buffers its output lines in memory and appends them to its
 * temporary file, which is complete only after Finalize().
 */
#include "framework/basics/XMLAllg.h"

#include "base/Abort.h"
#include "base/Errors.h"
#include "base/Text.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/TextBlocks.h"
#include "framework/basics/Wertung.h"
#include "platform/files/Files.h"
#include "platform/system/System.h"

#include <QFile>
#include <QRegularExpression>
#include <QXmlStreamReader>
#include <unicode/unistr.h>

#include <atomic>
#include <initializer_list>
#include <optional>

namespace {

// XMLCountryId() splits this at each semicolon. The literals join without a gap, so each line but
// the last must end with a semicolon, otherwise two codes merge and neither is found.
const char IOFNations[] =
    "ARG;AUS;AUT;BEL;BLR;BRA;BUL;CAN;CHI;CHN;COL;CRO;CUB;CZE;DEN;ECU;ESP;EST;FIN;FRA;GBR;GER;GRE;"
    "HKG;HUN;INA;IND;IRL;ISR;ITA;JAM;JPN;KAZ;KOR;LAT;LTU;MAS;MDA;MKD;NED;NOR;NZL;PAK;POL;POR;PRK;"
    "ROM;RSA;RUS;SLO;SUI;SVK;SWE;TPE;UKR;URU;USA;VEN;YOG";
const char IOF3Namespace[] = "http://www.orienteering.org/datastandard/3.0";
const char InstanceNamespace[] = "http://www.w3.org/2001/XMLSchema-instance";

// The leading blank lets callers append attributes directly to a tag name or to each other. Only
// the value is escaped, so the name must already be valid XML.
QString Attribute(const QString& name, const QString& value) {
    return ' ' + name + "=\"" + XMLEscape(value) + '"';
}

// Leaves the tag open so that the caller decides between a start tag and an empty tag by adding
// the end.
QString TagWithoutClosingBracket(const QString& name, std::initializer_list<XMLAttr> attributes) {
    QString tag = '<' + name;
    for (const auto& [attribute, value] : attributes) tag += Attribute(attribute, value);
    return tag;
}

// The declaration only names an encoding. The caller must write the bytes in that same encoding,
// so the same utf8 flag has to control both.
QString XMLDeclaration(bool utf8) {
    return "<?xml" + Attribute("version", "1.0") + Attribute("encoding", GetXMLEncoding(utf8)) +
           "?>\r\n";
}

// Tests a single UTF-16 unit. Surrogates pass this test, so XMLEscape() has to check them
// separately.
bool IsXMLChar(QChar c) {
    return c >= ' ' ? c.unicode() < 0xFFFE : c == '\t' || c == '\n' || c == '\r';
}

} // namespace

// --- Writing ---

QString XMLEscape(const QString& text) {
    QString escaped;
    for (qsizetype i = 0; i < text.size(); i++) {
        const QChar c = text[i];
        // A valid surrogate pair is one character beyond the 16-bit range and is copied whole. A
        // lone half fails this test, reaches the last branch and is dropped there.
        if (c.isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate()) {
            escaped += c;
            escaped += text[++i];
        } else if (c == '&') {
            escaped += "&amp;";
            // Skips the second of two ampersands, so "A&&B" gives one escaped ampersand and "&&&"
            // gives two. Text that is already escaped gets escaped again.
            if (i + 1 < text.size() && text[i + 1] == '&') i++;
        } else if (c == '<') {
            escaped += "&lt;";
        } else if (c == '>') {
            escaped += "&gt;";
        } else if (c == '"') {
            escaped += "&quot;";
        } else if (IsXMLChar(c) && !c.isSurrogate()) {
            escaped += c;
        }
    }
    return escaped;
}

QString XMLStartTag(const QString& name) {
    return '<' + name + '>';
}

QString XMLEndTag(const QString& name) {
    return "</" + name + '>';
}

QString XMLRootEndTag(const QString& name) {
    return XMLEndTag(name);
}

QString XMLEmptyTag(const QString& name) {
    return '<' + name + "/>";
}

QString XMLTagValue(const QString& name, const QString& value) {
    return XMLStartTag(name) + XMLEscape(value) + XMLEndTag(name);
}

QString XMLTagAttr(const QString& name, const QString& attribute, const QString& value) {
    return TagWithoutClosingBracket(name, {{attribute, value}}) + '>';
}

QString XMLEmptyTagAttr(const QString& name, const QString& attribute, const QString& value) {
    return TagWithoutClosingBracket(name, {{attribute, value}}) + "/>";
}

QString XMLTagAttr3(const QString& name, const XMLAttr& a, const XMLAttr& b, const XMLAttr& c) {
    return TagWithoutClosingBracket(name, {a, b, c}) + '>';
}

QString XMLTagAttr4(const QString& name, const XMLAttr& a, const XMLAttr& b, const XMLAttr& c,
                    const XMLAttr& d) {
    return TagWithoutClosingBracket(name, {a, b, c, d}) + '>';
}

QString GetXMLEncoding(bool utf8) {
    // For example, code page 1252 gives "windows-1252".
    return utf8 ? "utf-8" : "windows-" + QString::number(AnsiCodePage());
}

// Leaves the root element open. The caller must add the matching end tag after the content.
QString XMLPrologIOF2(const QString& root, bool utf8) {
    return XMLDeclaration(utf8) + "<!DOCTYPE " + root + " SYSTEM \"IOFdata.dtd\">\r\n" +
           XMLStartTag(root) + "\r\n<IOFVersion version=\"2.0.3\" />";
}

// Also leaves the root element open. The creation time is the current local time, so two exports
// of the same data differ here.
QString XMLPrologIOF3(const QString& root, bool utf8, const QString& appVersion) {
    return XMLDeclaration(utf8) + " <" + root + Attribute("xmlns", IOF3Namespace) + "\r\n" +
           Attribute("xmlns:xsi", InstanceNamespace) + "\r\n" + Attribute("iofVersion", "3.0") +
           "\r\n" + Attribute("createTime", DateTimeToXMLStr(QDateTime::currentDateTime())) +
           "\r\n" + Attribute("creator", "Tessarivandel " + appVersion) + '>';
}

QString XMLCountryId(const QString& nation) {
    static const QStringList nations = QString(IOFNations).split(';');
    const QString code = nation.toUpper();
    // The list is in capitals, so the code is compared in capitals and also written that way:
    // "sui" becomes "SUI".
    return XMLEmptyTagAttr("CountryId", "value", nations.contains(code) ? code : "other") + "\r\n";
}

// Takes any number, because stored data may contain unknown codes. 3 gives "MissingPunch"; 42 or
// -1 has no table entry and gives "Inactive", like the user's own codes.
QString NcKenToIOFStatus(int nc) {
    const Wertung::TArt* const art = Wertung::Art(nc);
    return art ? art->IOF3 : "Inactive";
}

QString XMLResultListMode(bool withTimes) {
    return withTimes ? "Default" : "UnorderedNoTimes";
}

// The quotes around the T make it literal text in Qt's format string.
QString DateTimeToXMLStr(const QDateTime& dateTime) {
    return dateTime.toString("yyyy-MM-dd'T'HH:mm:ss.zzz");
}

QString DateToXMLStr(QDate date) {
    return date.toString("yyyy-MM-dd");
}

QString TimeToXMLStr(QTime time) {
    return time.toString("HH:mm:ss.zzz");
}

// A text with a zone or offset is converted to local time. One without is taken as local already
// and keeps its clock time.
QDateTime XMLStrToDateTime(const QString& text) {
    const QDateTime dateTime = QDateTime::fromString(text.trimmed(), Qt::ISODateWithMs);
    return dateTime.isValid() ? dateTime.toLocalTime() : QDateTime();
}

// The first ten characters are the date, so a complete date-time works too; ShiftXMLStartTime()
// relies on this.
QDate XMLStrToDate(const QString& text) {
    // Ignores a time zone behind the date.
    return QDate::fromString(text.trimmed().left(10), Qt::ISODate);
}

// Cuts the zone off without converting, unlike XMLStrToDateTime(): "10:00:00+02:00" gives 10:00.
// The pattern is tied to the end of the text and needs the colon in the offset.
QTime XMLStrToTime(const QString& text) {
    static const QRegularExpression zone("(Z|[+-]\\d\\d:\\d\\d)$");
    return QTime::fromString(text.trimmed().remove(zone), Qt::ISODateWithMs);
}

QString VarToXMLFloatStr(const QVariant& number) {
    if (number.isNull()) return {};
    // The number of decimals comes from the locale, but QString::number() always writes a point as
    // the decimal separator. With two decimals, 5 becomes "5.00".
    return QString::number(number.toDouble(), 'f', GetUserLocale().CurrencyDecimals);
}

// Changes the first start time in the line, and only if both its tags are in this line and its
// value is readable. Otherwise the line stays as it is.
void ShiftXMLStartTime(QString& line, int hours, int minutes) {
    if (hours == 0 && minutes == 0) return;
    const QString startTag = "<StartTime>";
    const qsizetype tag = line.indexOf(startTag);
    if (tag < 0) return;
    const qsizetype begin = tag + startTag.size();
    const qsizetype end = line.indexOf("</StartTime>", begin);
    if (end < 0) return;

    const QString value = line.mid(begin, end - begin);
    const QDate date = XMLStrToDate(value);
    // Position 11 is behind the ten characters of the date and the T.
    const QTime time = XMLStrToTime(value.mid(11));
    if (!date.isValid() || !time.isValid()) return;
    // Adds the absolute values first, so that one negative argument makes the whole shift
    // negative: -1 hour and 30 minutes give -(3600 + 1800) = -5400 s, and 10:00 becomes 08:30.
    int shift = 3600 * std::abs(hours) + 60 * std::abs(minutes);
    if (hours < 0 || minutes < 0) shift = -shift;
    // Calculates in UTC, so that a change to summer time doesn't matter.
    line.replace(begin, end - begin,
                 DateTimeToXMLStr(QDateTime(date, time, Qt::UTC).addSecs(shift)));
}

// --- The base of the readers ---

QString XMLAttrValue(const XMLAttributes& attributes, const QString& name) {
    // The first match wins. An attribute with an empty value can't be told from a missing one.
    for (const auto& [attribute, value] : attributes) {
        if (TXMLImport::IsTag(attribute, name)) return value;
    }
    return {};
}

namespace {

QString NewTempFileName(const QString& folder) {
    static std::atomic<int> count = 0; // two readers may begin in the same millisecond
    return WithSlash(folder) + GetDateTimeStamp() + '_' + QString::number(++count) + ".txt";
}

} // namespace

// Only fixes the name. The file itself is created by the first flush.
TXMLImport::TXMLImport(const QString& folder) : Tempfilename(NewTempFileName(folder)) {}

// Whoever uses the temporary file must be done with it before the reader is destroyed.
TXMLImport::~TXMLImport() {
    QFile::remove(Tempfilename);
}

// Doesn't reset the written lines, their count or a kept write error, so several documents read
// with one reader add to the same temporary file.
void TXMLImport::Clear() {
    TagList.clear();
    XMLDocType = "Unknown";
    ClearRecord();
}

// Also ends ignoring, so that an element left open by a broken document doesn't affect the next
// one.
void TXMLImport::ClearRecord() {
    BeginRec(0);
    IgnoreTag = false;
    ExplicitIgnoredTag.clear();
}

// Flushes even if no lines are pending, so the file exists afterwards even for a document without
// data.
void TXMLImport::Finalize() {
    FlushLinesToTempfile();
    if (writeError_.isEmpty()) return;
    throw EFileError("Datei konnte nicht gespeichert werden", Tempfilename, writeError_);
}

// Doesn't throw, but keeps an error for Finalize() to throw: the scanner would report an exception
// as an error in the document.
void TXMLImport::FlushLinesToTempfile() {
    QFile file(PathAsOnDisk(Tempfilename));
    // The first flush creates or empties the file, and later ones append to it.
    const auto mode = std::exchange(isFileBegun_, true) ? QIODevice::Append : QIODevice::WriteOnly;
    // Comparing the size catches partial writes, for example on a full disk. The explicit flush
    // brings errors to light that QFile's own buffer would hide until closing.
    if (!file.open(mode) || file.write(pending_) != pending_.size() || !file.flush()) {
        writeError_ = file.errorString();
    }
    // Emptied after a failure too, so memory doesn't grow while the rest of the document is read.
    pending_.clear();
}

// Stores only what the document declares. How the bytes are decoded was settled earlier by
// UseDeclaredEncoding().
void TXMLImport::DoXmlProlog(const QString& version, const QString& encoding, bool standalone) {
    XMLVersion = version;
    Encoding = encoding.isEmpty() ? "utf-8" : encoding;
    Standalone = standalone;
}

void TXMLImport::DoDtdRead(const QString& root) {
    XMLDocType = root;
}

// Field types count within a record, so a new record starts without one. Both types are stored in
// 8 bits, so values must stay within 0 to 255.
void TXMLImport::BeginRec(int recTyp) {
    aktRecTyp = recTyp;
    aktFeldTyp = 0;
}

// Only sets the state. The scanner keeps calling the Do… functions for the contents, so the reader
// must test IgnoreTag itself.
void TXMLImport::ExplicitIgnoreTag(const QString& tag) {
    ExplicitIgnoredTag = tag;
    IgnoreTag = true;
}

// The scanner sends no DoEndTag() after DoEmptyTag(), so a reader that ignores an empty tag must
// call this itself, or it goes on ignoring what follows.
bool TXMLImport::ExplicitIgnoreEndTag(const QString& tag) {
    if (!IgnoreTag || !IsTag(tag, ExplicitIgnoredTag)) return false;
    ExplicitIgnoredTag.clear();
    IgnoreTag = false;
    return true;
}

// Acts only on the tag that has just been set as ignored, not on the elements inside it. That is
// why it has to come after the reader's own decision.
void TXMLImport::CheckIgnoreTag(const QString& tag) {
    if (!IgnoreTag || !IsTag(tag, ExplicitIgnoredTag)) return;
    // The binary search needs the list sorted by this same comparison without letter case. It
    // finds the first name not below the tag, which is either the tag itself or the place to
    // insert it.
    const auto insertAt = std::lower_bound(
        TagList.begin(), TagList.end(), tag,
        [](const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) < 0; });
    if (insertAt == TagList.end() || !IsTag(*insertAt, tag)) TagList.insert(insertAt, tag);
    // Otherwise text in the ignored element could be taken for the field that was read before.
    aktFeldTyp = 0;
}

bool TXMLImport::IsTag(const QString& tag, const QString& name) {
    return tag.compare(name, Qt::CaseInsensitive) == 0;
}

bool TXMLImport::SetAdresseContact(TXMLAdresse& adresse, const QString& content) {
    // Takes the type out of the address, so each type is used for one text at most and a later
    // text without its own type is rejected.
    const QString type = std::exchange(adresse.ContactType, QString());
    QString* field = type == "FaxNumber"           ? &adresse.Fax
                     : type == "MobilePhoneNumber" ? &adresse.Mobil
                     : type == "PhoneNumber"       ? &adresse.Tel
                     : type == "EmailAddress"      ? &adresse.EMail
                                                   : nullptr;
    // The first value of a field wins; a second phone number, for example, is not stored.
    if (!field || !field->isEmpty()) return false;
    *field = content;
    return true;
}

void TXMLImport::WriteLine(const QString& line) {
    // Bytes to collect before writing, so that the file isn't opened for each line.
    constexpr int MostPending = 256 * 1024;
    pending_ += line.toUtf8() + "\r\n";
    ++lineCount_;
    if (pending_.size() > MostPending) FlushLinesToTempfile();
}

void TXMLImport::WriteFields(const QStringList& fields, const QList<int>& quoted) {
    QStringList columns;
    for (QString field : fields) {
        // The pair is replaced first, so that a Windows line break gives one blank and not two.
        field.replace("\r\n", " ").replace('\r', ' ').replace('\n', ' ');
        const bool isQuoted =
            field.contains(';') || field.contains('"') || quoted.contains(columns.size());
        // Quotes inside are doubled: a"b becomes "a""b".
        columns += isQuoted ? '"' + field.replace('"', "\"\"") + '"' : field;
    }
    WriteLine(columns.join(';'));
}

// --- The scanner ---

namespace {

// Reading the head as Latin-1 maps each byte to one character, so the ASCII declaration can be
// matched before the encoding is known. Returns the name in lower case, or nothing without a
// declaration.
QByteArray DeclaredEncoding(const QByteArray& head) {
    static const QRegularExpression encoding(
        "^\\s*<\\?xml[^>]*\\sencoding\\s*=\\s*[\"']([^\"']*)[\"']");
    return encoding.match(QString::fromLatin1(head)).captured(1).toLower().toLatin1();
}

void UseDeclaredEncoding(TTextBlocks& file) {
    const QByteArray encoding = DeclaredEncoding(file.FirstBytes);
    // Many programs declare UTF-8 or no encoding, but write in their system's code page. So
    // TTextBlocks detects the encoding.
    if (encoding.isEmpty() || encoding == "utf-8") return;
    // Captures the name by value, because the function is called long after this one has returned.
    file.Decode8Bit = [encoding](const QByteArray& bytes) {
        const icu::UnicodeString text(bytes.constData(), int(bytes.size()), encoding.constData());
        return QString::fromUtf16(text.getBuffer(), text.length());
    };
}

// Passes what Qt reads to a TXMLImport. Joins the pieces of a text, and recognises empty tags,
// which Qt reports as a start tag and an end tag.
class Document {
public:
    Document(TTextBlocks& file, TXMLImport& reader) : file_(file), reader_(reader) {
        // Names arrive as written, including their prefix, and an undeclared prefix is no error.
        xml_.setNamespaceProcessing(false);
    }

    // Returns false if the document isn't well-formed, and throws Refused if the reader refuses it.
    bool Read(const std::function<void()>& onPercent) {
        for (int percent = 0; !xml_.atEnd();) {
            const auto token = ReadNext();
            // Catches up if a block moves the position by several percent: from 10 to 13 makes
            // three calls.
            for (; onPercent && percent < filePercent_; ++percent) onPercent();
            // A start tag is held back for one token. If the next token is its end without any
            // characters between, both become one DoEmptyTag() and the end tag is not passed on.
            if (token == QXmlStreamReader::EndElement && IsEmptyElement()) {
                Refusable([&] { reader_.DoEmptyTag(start_->Name, start_->Attributes); });
                start_.reset();
                continue;
            }
            // The held start tag must go out before the current token is handled, otherwise its
            // contents would reach the reader first. After a parse error it is dropped.
            if (start_ && !xml_.hasError()) {
                Refusable([&] { reader_.DoStartTag(start_->Name, start_->Attributes); });
                start_.reset();
            }
            Handle(token);
        }
        return !xml_.hasError();
    }

    struct Refused {};

private:
    struct StartTag {
        QString Name;
        XMLAttributes Attributes;
        // Offset just behind the start tag, for IsEmptyElement().
        qint64 End;
    };

    // Gives Qt each part of the file before Qt needs it. At the end of the root element, gives Qt
    // the whole rest at once: otherwise Qt would stop there and not notice errors in the rest.
    QXmlStreamReader::TokenType ReadNext() {
        constexpr qint64 Ahead = 32 * 1024;
        while (!file_.AtEnd() && given_ - xml_.characterOffset() < Ahead) GiveMore();
        auto token = xml_.readNext();
        // A single token, such as a long text, can exceed the lead. Qt can recover from this error
        // once more data is added; it remains only if the file has really ended.
        while (xml_.error() == QXmlStreamReader::PrematureEndOfDocumentError && !file_.AtEnd()) {
            GiveMore();
            token = xml_.readNext();
        }
        if (token == QXmlStreamReader::StartElement) ++depth_;
        if (token == QXmlStreamReader::EndElement && --depth_ == 0) {
            while (!file_.AtEnd()) GiveMore();
        }
        return token;
    }

    void GiveMore() {
        const QString text = file_.Read();
        given_ += text.size();
        filePercent_ = file_.PercentRead();
        xml_.addData(text); // as text, so that Qt ignores the declared encoding
    }

    // Qt reports the end of an empty tag without reading on, so the offset is unchanged. A
    // separate end tag moves it, so a pair of tags with nothing between doesn't count as empty.
    bool IsEmptyElement() const { return start_ && start_->End == xml_.characterOffset(); }

    // Turns the reader's exceptions into Refused, which Execute() catches. Errors from reading the
    // file arise outside this function and pass through to the caller.
    template <class Call>
    void Refusable(const Call& call) {
        try {
            call();
        } catch (const EAbort&) {
            throw Refused();
        } catch (const EError&) {
            throw Refused();
        }
    }

    void Handle(QXmlStreamReader::TokenType token) {
        switch (token) {
        case QXmlStreamReader::StartDocument:
            reader_.DoXmlProlog(xml_.documentVersion().toString(),
                                xml_.documentEncoding().toString(), xml_.isStandaloneDocument());
            break;
        case QXmlStreamReader::DTD:
            Refusable([&] { reader_.DoDtdRead(xml_.dtdName().toString()); });
            break;
        case QXmlStreamReader::StartElement:
            // Text before a child element belongs to the parent, so it is delivered before the new
            // tag is kept.
            FlushContent();
            KeepStartTag();
            break;
        case QXmlStreamReader::EndElement:
            FlushContent();
            reader_.DoEndTag(xml_.qualifiedName().toString());
            break;
        case QXmlStreamReader::Characters:
            // Qt may split one text into several tokens. They are joined until the next tag; a
            // comment in between doesn't split the text, but is reported before it.
            content_ += xml_.text();
            break;
        case QXmlStreamReader::EntityReference: // an undeclared entity
            // Keeps the reference as it was written, so that the text doesn't lose it silently.
            content_ += '&' + xml_.name().toString() + ';';
            break;
        case QXmlStreamReader::Comment:
            reader_.DoComment(xml_.text().toString());
            break;
        case QXmlStreamReader::ProcessingInstruction:
            reader_.DoPI(xml_.processingInstructionTarget().toString(),
                         xml_.processingInstructionData().toString());
            break;
        default:
            break;
        }
    }

    // Copies the names and values, because Qt's views of them are valid only until the next token
    // is read.
    void KeepStartTag() {
        start_ = StartTag{xml_.qualifiedName().toString(), {}, xml_.characterOffset()};
        for (const QXmlStreamAttribute& attribute : xml_.attributes()) {
            start_->Attributes.emplace_back(attribute.qualifiedName().toString(),
                                            attribute.value().toString());
        }
    }

    void FlushContent() {
        // Trims the text and reduces inner white space to single blanks, so the indentation
        // between tags gives no call.
        const QString content = std::exchange(content_, QString()).simplified();
        if (!content.isEmpty()) reader_.DoContent(content);
    }

    QXmlStreamReader xml_;
    TTextBlocks& file_;
    qint64 given_ = 0; // characters passed to xml_
    int filePercent_ = 0;
    int depth_ = 0;
    TXMLImport& reader_;
    std::optional<StartTag> start_; // kept until it is known whether it is an empty tag
    QString content_;
};

} // namespace

// Must come before Execute(), which uses the opened file.
void TZNXmlScanner::LoadFromFile(const QString& fileName) {
    file_ = std::make_shared<TTextBlocks>(fileName);
    UseDeclaredEncoding(*file_);
}

void TZNXmlScanner::Execute(TXMLImport& reader) {
    reader.Clear();
    // Starts again at the beginning, so one loaded file can be executed several times, also with
    // different readers.
    file_->Rewind();
    try {
        stopped_ = !Document(*file_, reader).Read(OnPercent);
    } catch (const Document::Refused&) {
        stopped_ = true;
    }
}
