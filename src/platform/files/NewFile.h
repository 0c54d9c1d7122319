// A file that is written beside another one to take its place: what TFileReplacement stands on.
#pragma once

#include <QFileDevice>

#include <memory>

// Open for writing, or closed with the reason. Unless it takes its place it goes with the object.
std::unique_ptr<QFileDevice> NewFileFor(const QString& fileName);

// A disk that gets full takes a part, and says only at the next attempt what is wrong.
inline bool FlushBuffer(QFileDevice& file) {
    return file.flush() || file.flush();
}

// Brings it to the disk and under the name in one step. Gives the reason when that fails, and then
// the old file is as it was. Without flush a power cut in the next seconds could cost both, unless
// FlushReplaced comes soon; that one may run on another thread, and tells no failure.
QString TakePlace(QFileDevice& newFile, bool flush = true);
void FlushReplaced(const QString& fileName);
