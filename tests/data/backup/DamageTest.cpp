// Damages copies of the demonstrations at random places, repairs and compares them. QV_DAMAGES=2000
// makes a long run, QV_DAMAGE_SEED another one.
#include "base/Abort.h"
#include "data/backup/TableRepair.h"
#include "data/competition/ArchivDaten.h"
#include "data/competition/DatenVerz.h"
#include "data/schema/FieldNames.h"
#include "engine/storage/TableFormats.h"
#include "platform/files/Files.h"
#include "platform/files/Zip.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"

#include <random>

namespace {

using TFiles = QMap<QString, QByteArray>;

struct TRecord {
    QString Values;
    qsizetype From, To; // position in the data file
};
using TTables = QMap<QString, std::vector<TRecord>>;

QStringList ValuesOf(const QString& verz, const QString& tableName, std::vector<int>* ids) {
    QStringList records;
    TKarteiTable table(verz, tableName);
    for (table.Open(); !table.Eof(); table.Next()) {
        QStringList values;
        for (int i = 0; i < table.FieldCount(); ++i) {
            const QVariant value = table.Fields(i).Value();
            values << (value.isNull() ? "-" : value.toString());
        }
        records << values.join('|');
        if (ids) ids->push_back(table.RecordID());
    }
    return records;
}

// A demo competition or archive that can be damaged repeatedly.
class TDemo {
public:
    TDemo(const QString& name, const TRepairSchema& art, const QString& root)
        : Art(art), Verz(root + '/' + name) {
        ExtractZip(QCoreApplication::applicationDirPath() + "/Samples/" + name + ".znb", Verz);
        for (const QString& table : Art.Tables) ReadTable(table);
        GetDefaultSession().DropConnections();
        for (const QFileInfo& file : QDir(Verz).entryInfoList({"*.dat", "*.idx"}, QDir::Files)) {
            sound_[file.fileName()] = ReadWholeFile(file.filePath());
        }
    }

    const TRepairSchema Art;
    const QString Verz;

    // Restores the undamaged files, then damages one of them at random. Returns a description of
    // the damage.
    QString Damage(std::mt19937& random) {
        GetDefaultSession().DropConnections();
        QDir(Verz).removeRecursively();
        QDir().mkpath(Verz);
        const auto below = [&](qsizetype end) {
            return qsizetype(random() % std::max(end, qsizetype(1)));
        };
        damaged_ = std::next(sound_.begin(), below(sound_.size())).key();
        QByteArray bytes = sound_[damaged_];
        const int kind = below(5);
        from_ = below(bytes.size());
        to_ = bytes.size();
        constexpr int sector = 512;
        switch (kind) {
        case 0: // one byte, in half of the cases in the header
            if (random() % 2) from_ = below(std::min<qsizetype>(bytes.size(), 4000));
            to_ = from_ + 1;
            bytes[from_] = static_cast<char>(bytes[from_] + 1 + below(255));
            break;
        case 1: // a sector of zeros or of random bytes
        case 2:
            from_ = from_ / sector * sector;
            to_ = std::min(from_ + sector, bytes.size());
            for (qsizetype i = from_; i < to_; ++i) bytes[i] = kind == 1 ? '\0' : char(random());
            break;
        case 3:
            bytes.truncate(from_);
            break;
        case 4:
            from_ = to_;
            bytes.append(below(5000), '\0');
            break;
        }
        for (const auto& [name, content] : sound_.asKeyValueRange()) {
            ReplaceFile(Verz + '/' + name, name == damaged_ ? bytes : content);
        }
        return QString("%1, kind %2 at %3").arg(Verz + '/' + damaged_).arg(kind).arg(from_);
    }

    void RepairAndCompare() {
        ASSERT_FALSE(HasOpenTables(Verz));
        TTableRepair repair(Verz, Art);
        for (const QString& name : repair.Tables()) repair.ReadTable(name);
        QMap<QString, TTableRepair::TTableResult> befunde;
        for (const QString& name : repair.Tables()) befunde[name] = repair.CopyRecords(name);
        const bool hasLostRunners = !repair.RepairTeamsAndRunners().isEmpty();
        const QString oldVerz = repair.ReplaceOldTablesOrAbort();
        EXPECT_TRUE(repair.DeleteTempVerz());
        EXPECT_TRUE(QFileInfo::exists(oldVerz + '/' + damaged_));
        for (const QString& name : Art.Tables) {
            if (hasLostRunners && QStringList{Teiln::Table, TeilnSt::Table}.contains(name)) {
                befunde[name].Doubtful << AddedTo(name, befunde[name]);
            }
            Compare(name, befunde[name], repair);
        }
        if (QString(Art.WKApp) == "QV") {
            TQVWKDaten().Create(Verz);
        } else {
            TArchivDaten().Create(Verz);
        }
    }

private:
    // Vacant places added to teams, and teams added for runners without one.
    QStringList AddedTo(const QString& name, const TTableRepair::TTableResult& befund) const {
        return QStringList(ValuesOf(Verz, name, nullptr).size() - befund.RecordsAfter, "added");
    }
    void ReadTable(const QString& name) {
        std::vector<int> ids;
        const QStringList values = ValuesOf(Verz, name, &ids);
        const QByteArray data = ReadWholeFile(Verz + '/' + name + ".dat");
        kartei::TKarteiDataHeader header;
        std::memcpy(&header, data.data(), sizeof header);
        const qsizetype start = kartei::FileHeaderSize + header.FieldCount * kartei::DefinitionSize;
        const qsizetype length = header.RecordLength;
        QHash<int, qsizetype> places;
        for (qsizetype at = start; at < data.size(); at += length) {
            if (header.Encrypted) {
                places[ids[0]] = at; // the settings have a single record
            } else if (data[at] == 0) {
                places[kartei::LoadValue<std::int32_t>(
                    reinterpret_cast<const std::uint8_t*>(data.data()) + at + 5)] = at;
            }
        }
        for (int i = 0; i < values.size(); ++i) {
            ASSERT_TRUE(places.contains(ids[i]));
            tables_[name].push_back({values[i], places[ids[i]], places[ids[i]] + length});
        }
    }

    void Compare(const QString& name, const TTableRepair::TTableResult& befund,
                 const TTableRepair& repair) const {
        QStringList found = ValuesOf(Verz, name, nullptr);
        int changed = 0;
        for (const TRecord& record : tables_[name]) {
            if (found.removeOne(record.Values)) continue;
            const bool isTouched =
                damaged_ == name + ".dat" && record.From < to_ && from_ < record.To;
            EXPECT_TRUE(isTouched)
                << "lost: " << name.toStdString() << ' ' << record.Values.toStdString();
            ++changed;
        }
        if (name == WKCfg::Table) {
            EXPECT_TRUE(changed == 0 || repair.AreSettingsLost());
            return;
        }
        if (befund.IsMissing) {
            EXPECT_TRUE(damaged_ == name + ".dat" && from_ < kartei::FileHeaderSize) << "lost";
            return;
        }
        const auto named =
            befund.LeftOut.size() + befund.Doubtful.size() + befund.UnreadableCount();
        EXPECT_LE(changed, named) << name.toStdString();
        EXPECT_FALSE(befund.LeftOut.contains("")) << name.toStdString();
        EXPECT_LE(found.size(), befund.Doubtful.size()) << found.join('\n').toStdString();
        EXPECT_EQ(befund.RecordsBefore, tables_[name].size()) << name.toStdString();
    }

    TFiles sound_;
    TTables tables_;
    QString damaged_; // file name
    qsizetype from_ = 0, to_ = 0;
};

int Setting(const char* name, int usual) {
    const int value = qEnvironmentVariableIntValue(name);
    return value > 0 ? value : usual;
}

TEST(RandomDamage, LosesOnlyTheDamagedRecords) {
    const Competition keepsTheEngine = Competition::With();
    const bool flushes = GetDefaultSession().ForceBufferFlush();
    GetDefaultSession().SetForceBufferFlush(false);
    const auto restore = qScopeGuard([=] { GetDefaultSession().SetForceBufferFlush(flushes); });
    const QTemporaryDir root;
    TDemo demos[]{{"Demo2", RepairSchemaOfWK(), root.path()},
                  {"Demo1", RepairSchemaOfWK(), root.path()},
                  {"Demo3", RepairSchemaOfArchiv(), root.path()}};
    const int seed = Setting("QV_DAMAGE_SEED", 18);
    const int count = Setting("QV_DAMAGES", 15);
    for (int i = 0; i < count && !testing::Test::HasFatalFailure(); ++i) {
        std::mt19937 random(seed + i);
        TDemo& demo = demos[i % std::size(demos)];
        const QString damage = demo.Damage(random);
        SCOPED_TRACE(std::to_string(seed + i) + ": " + damage.toStdString());
        try {
            demo.RepairAndCompare();
        } catch (const std::exception& error) {
            ADD_FAILURE() << error.what();
        } catch (const EAbort&) {
            ADD_FAILURE() << "told and given up: " << ShownBoxes().join('|').toStdString();
        }
    }
}

} // namespace
