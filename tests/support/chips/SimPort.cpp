/*
 * Creates a pseudo terminal, holds both ends open and publishes the terminal end as a symbolic
 * link that the program opens like a serial port. Bytes from the program reach OnData through a
 * read notifier. Write() queues bytes in output_ and sends what the line takes at once; a write
 * notifier sends the rest. The notifiers need a running event loop.
 */
#include "support/chips/SimPort.h"

#include <QDir>
#include <QTemporaryDir>

#include <fcntl.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

TSimPort::TSimPort(QString name) : name_(std::move(name)) {
    if (qEnvironmentVariableIsEmpty("QV_SERIAL_PORTS")) {
        static const QTemporaryDir folder;
        qputenv("QV_SERIAL_PORTS", folder.path().toLocal8Bit());
    }
    Plug();
    // Releases the terminal, since a program that was killed leaves it reserved.
    connect(&release_, &QTimer::timeout, this, [this] { ioctl(terminal_, TIOCNXCL); });
    release_.start(1000);
}

TSimPort::~TSimPort() {
    Unplug();
}

QString TSimPort::Link() const {
    return qEnvironmentVariable("QV_SERIAL_PORTS") + '/' + name_;
}

void TSimPort::Plug() {
    if (device_ >= 0) return;
    device_ = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (device_ < 0 || grantpt(device_) != 0 || unlockpt(device_) != 0)
        qFatal("no pseudo terminal");
    // ptsname() returns a buffer that its next call may overwrite, so the path is copied.
    const QByteArray path = ptsname(device_);
    terminal_ = open(path.constData(), O_RDWR | O_NOCTTY | O_CLOEXEC);
    termios line{};
    tcgetattr(terminal_, &line);
    // Raw mode turns off echo and the translation of line ends, which would alter binary frames.
    cfmakeraw(&line);
    tcsetattr(terminal_, TCSANOW, &line);

    QDir().mkpath(QFileInfo(Link()).path());
    // QFile::link() doesn't replace an existing file, so a leftover link has to go first.
    QFile::remove(Link());
    QFile::link(path, Link());
    readable_ = std::make_unique<QSocketNotifier>(device_, QSocketNotifier::Read);
    connect(readable_.get(), &QSocketNotifier::activated, this, [this] { Read(); });
    writable_ = std::make_unique<QSocketNotifier>(device_, QSocketNotifier::Write);
    connect(writable_.get(), &QSocketNotifier::activated, this, [this] { Write({}); });
}

void TSimPort::Unplug() {
    if (device_ < 0) return;
    QFile::remove(Link());
    readable_.reset();
    writable_.reset();
    output_.clear();
    close(std::exchange(terminal_, -1));
    close(std::exchange(device_, -1));
}

int TSimPort::BaudRate() const {
    static const QHash<speed_t, int> rates{{B1200, 1200},    {B2400, 2400},   {B4800, 4800},
                                           {B9600, 9600},    {B19200, 19200}, {B38400, 38400},
                                           {B115200, 115200}};
    termios line{};
    tcgetattr(terminal_, &line);
    // Gives 0 for a rate that isn't in the table.
    return rates.value(cfgetospeed(&line));
}

void TSimPort::Write(const QByteArray& bytes) {
    if (device_ < 0) return;
    output_ += bytes;
    const ssize_t written = write(device_, output_.constData(), output_.size());
    if (written > 0) output_.remove(0, written);
    // Enabled only while bytes are left over, since a notifier on a writable line would fire again
    // and again.
    writable_->setEnabled(!output_.isEmpty());
}

void TSimPort::Read() {
    char buffer[1024];
    const ssize_t count = read(device_, buffer, sizeof buffer);
    if (count > 0 && OnData) OnData(QByteArray(buffer, count));
}
