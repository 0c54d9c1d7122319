// The files that an output has written, for a later upload or e-mail.
#pragma once

#include <QStringList>

#include <vector>

struct TUploadFile {
    // Marks files that don't belong to one group of the report, such as a style sheet.
    static constexpr int KeinHeader = -1;

    QString FileName;
    // Index in ZeilenListe of the file's group header. A group may have no file or several.
    int HeaderIndex = KeinHeader;

    bool operator==(const TUploadFile&) const = default;
};

class TUploadFiles : public std::vector<TUploadFile> {
public:
    void Add(const QString& fileName, int headerIndex = TUploadFile::KeinHeader) {
        push_back({fileName, headerIndex});
    }
    QStringList Names() const {
        QStringList names;
        for (const TUploadFile& file : *this) names += file.FileName;
        return names;
    }
};
