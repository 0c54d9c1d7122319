#include "imports/ListEvent.h"

#include "base/Abort.h"
#include "imports/XMLImportIOF.h"
#include "platform/files/Files.h"
#include "platform/system/System.h"

namespace {

class TEventReader : public TXMLImportIOF {
public:
    TEventReader(const QString& fileName, const QString& tempFolder) : TXMLImportIOF(tempFolder) {
        TZNXmlScanner scanner;
        scanner.LoadFromFile(PathAsOnDisk(fileName));
        scanner.Execute(*this);
    }

    QString Created, Name, FirstDay, LastDay; // in a cup these days may be months apart

private:
    TChildReader BeginListOrAbort(const TTag& root) override {
        if (!root.Is("EntryList")) Abort();
        Created = root["createTime"];
        return &TEventReader::ReadListChild;
    }
    TChild ReadListChild(const TTag& tag) {
        if (!tag.Is("Event")) Abort(); // only entries follow
        return TElement{&TEventReader::ReadEventChild};
    }
    TChild ReadEventChild(const TTag& tag) {
        if (tag.Is("Name")) return TextInto(Name);
        if (tag.Is("StartTime")) return TElement{&TEventReader::ReadStartTimeChild};
        if (tag.Is("EndTime")) return TElement{&TEventReader::ReadEndTimeChild};
        return TElement();
    }
    TChild ReadStartTimeChild(const TTag& tag) {
        return tag.Is("Date") ? TextInto(FirstDay) : TElement();
    }
    TChild ReadEndTimeChild(const TTag& tag) {
        return tag.Is("Date") ? TextInto(LastDay) : TElement();
    }
};

} // namespace

QString EventTextIfFarFrom(const QString& fileName, const QString& tempFolder, QDate day) {
    constexpr int FarDays = 14;
    const TEventReader reader(fileName, tempFolder);
    const QDate first = XMLStrToDate(reader.FirstDay);
    const QDate last = reader.LastDay.isEmpty() ? first : XMLStrToDate(reader.LastDay);
    if (!day.isValid() || !first.isValid() || !last.isValid()) return {};
    if (day >= first.addDays(-FarDays) && day <= last.addDays(FarDays)) return {};
    const QString name = reader.Name.isEmpty() ? QString() : reader.Name + ", ";
    return name + first.toString(GetUserLocale().ShortDateFormat);
}

QDateTime ListCreationTime(const QString& fileName, const QString& tempFolder) {
    return XMLStrToDateTime(TEventReader(fileName, tempFolder).Created);
}
