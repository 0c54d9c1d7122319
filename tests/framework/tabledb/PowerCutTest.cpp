// Simulates a power cut before each call that changes a file. Afterwards each page has any of its
// contents since the last flush of the file, and files created since the last flush of the folder
// may be missing.

#include "engine/cursor/Cursor.h"
#include "engine/maintenance/TableWork.h"
#include "support/engine/FileCalls.h"
#include "support/framework/Tables.h"

#include <QScopeGuard>

#include <filesystem>
#include <random>
#include <set>

namespace {

using TFiles = std::map<std::string, std::string>;

class TDisk {
public:
    explicit TDisk(std::string folder) : folder_(std::move(folder)) {
        Look();
        KeepNames();
    }

    // Call this before the file call is executed.
    void Notice(const TFileCall& call) {
        if (call.Kind != TFileCall::Flush) return;
        const auto file = versions_.find(call.FileName);
        if (file == versions_.end()) return KeepNames();
        file->second.erase(file->second.begin(), file->second.end() - 1);
    }
    TFiles AfterCut() {
        Look();
        TFiles files;
        for (const auto& [name, versions] : versions_) {
            if (!names_.contains(name) && random_() % 2) continue;
            const auto any = [&]() -> auto& {
                return versions[random_() % versions.size()];
            };
            std::string& bytes = files[name] = std::string(any().size(), '\0');
            for (std::size_t page = 0; page < bytes.size(); page += PageSize) {
                const std::string& version = any();
                if (page < version.size())
                    version.copy(&bytes[page], std::min(PageSize, bytes.size() - page), page);
            }
        }
        return files;
    }

private:
    static constexpr std::size_t PageSize = 4096;

    void Look() {
        for (const auto& entry : std::filesystem::directory_iterator(folder_)) {
            const std::string name = entry.path().filename().string();
            if (name.find('~') != std::string::npos) continue; // not renamed to its final name yet
            std::vector<std::string>& versions = versions_[name];
            std::string bytes = ContentOfFile(entry.path().string());
            if (versions.empty() || versions.back() != bytes) versions.push_back(std::move(bytes));
        }
    }
    void KeepNames() {
        for (const auto& [name, versions] : versions_) names_.insert(name);
    }

    const std::string folder_;
    std::map<std::string, std::vector<std::string>> versions_;
    std::set<std::string> names_;
    std::mt19937 random_{1};
};

class PowerCut : public TableTest {
protected:
    struct TCut {
        TFiles Files;
        std::size_t Saved; // finished steps
        bool IsInStep;
    };

    PowerCut() {
        Create("Teiln", {{"Nr", ftInteger}, {"Name", ftString, 200}, {"Notiz", ftMemo}},
               {{"", "Nr", ixPrimary | ixUnique}, {"Name", "Name"}});
        InitDBEngine(); // a session with the program's settings
    }

    static void Step(TKarteiTable& table, int step) {
        const int nr = step * 7 % 9;
        const bool isThere = table.Locate("Nr", nr);
        if (isThere && step % 3 == 0) return table.Delete();
        isThere ? table.Edit() : table.Append();
        const QChar letter('a' + step % 26);
        table.FieldByName("Nr").SetValue(nr);
        table.FieldByName("Name").SetValue(QString(5, letter));
        table.FieldByName("Notiz").SetValue(QString(step * 911 % 5000, letter));
        table.Post();
    }

    // Returns the number of power cuts that leave the table in neither the old nor the new state.
    int BadCuts() {
        std::vector<QString> texts = {""};
        std::vector<TCut> cuts;
        {
            TDisk disk(Folder / "");
            TKarteiTable table(Path(), "Teiln");
            const TFileCalls calls([&](const TFileCall& call) {
                cuts.push_back({disk.AfterCut(), texts.size() - 1, true});
                disk.Notice(call);
                return TFileCalls::Pass;
            });
            table.Open();
            for (int step = 1; step <= 18; step++) {
                Step(table, step);
                cuts.push_back({disk.AfterCut(), texts.size(), false});
                texts.push_back(Stored("Teiln"));
            }
        }
        EXPECT_GT(cuts.size(), 100u);
        return static_cast<int>(std::ranges::count_if(cuts, [&](const TCut& cut) {
            const QString text = TextAfter(cut);
            return text != texts[cut.Saved] && !(cut.IsInStep && text == texts.at(cut.Saved + 1));
        }));
    }

    QString TextAfter(const TCut& cut) {
        GetDefaultSession().DropConnections();
        std::filesystem::remove_all(Folder / "");
        std::filesystem::create_directory(Folder / "");
        for (const auto& [name, bytes] : cut.Files)
            std::ofstream(Folder / name, std::ios::binary) << bytes;
        try {
            const QString text = Stored("Teiln");
            return IsSound() ? text : "damaged";
        } catch (const EDatabaseError& error) {
            return error.what();
        }
    }

    bool IsSound() {
        TKarteiDatabase& folder = GetDefaultSession().OpenDatabase(Path());
        const auto close = qScopeGuard([&] { GetDefaultSession().CloseDatabase(folder); });
        kartei::TKarteiCursor cursor(*folder.Handle());
        cursor.SetTableName("Teiln");
        cursor.Exclusive = true;
        return RepairTable(cursor, true, false, false, false);
    }
};

TEST_F(PowerCut, SavedRecordsAreKept) {
    EXPECT_EQ(BadCuts(), 0);
}

// This shows that the simulated disk does lose data.
TEST_F(PowerCut, WithoutFlushingRecordsAreLost) {
    GetDefaultSession().SetForceBufferFlush(false);
    EXPECT_GT(BadCuts(), 50);
}

} // namespace
