// Qt reaches the system through functions of the C library. Those defined here take their place in this test program.
#include "tests/program/restless/fence.h"

#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <QDir>
#include <QHostInfo>
#include <QStandardPaths>
#include <QTcpServer>
#include <QTcpSocket>
#include <QUdpSocket>
#include <atomic>
#include <cerrno>
#include <mutex>

#include "platform/places.h"

namespace {

// Serves as switch and as rule at once: any port but 0 puts the fence up, and connections are then
// allowed to that port alone.
std::atomic<int> fencedPort = 0;  // of the bench; 0 while no fence stands
std::atomic<bool> isCableCut = false;
QString fencedHome;
std::mutex refusedWritesLock;
QStringList refusedWrites;

// Fails the way the C library does, with -1 and the reason in errno, so Qt takes its usual path
// for errors.
int Refuse(int reason) {
  errno = reason;
  return -1;
}

bool IsOwnBench(const sockaddr* address) {
  const QHostAddress host(address);
  // The port lies at the same place in both kinds of address.
  return host.isLoopback() && ntohs(reinterpret_cast<const sockaddr_in*>(address)->sin_port) == fencedPort;
}

bool MayWrite(const char* name) {
  // Cleaning resolves "..", so a name cannot leave the folder and still begin with it. The added
  // slash is why the null device is written with one here.
  const QString path = QDir::cleanPath(QDir(fencedHome).absoluteFilePath(QString::fromUtf8(name))) + '/';
  if (path.startsWith(fencedHome) || path == "/dev/null/") return true;
  // Files may be opened from several threads, and the list is shared between them.
  const std::lock_guard lock(refusedWritesLock);
  // A serial port may be chosen, and is locked before it is opened.
  if (!path.startsWith("/dev/") && !path.contains("/LCK..")) refusedWrites += path.chopped(1);
  return false;
}

}  // namespace

// The label gives this function the symbol of the library's own, so calls from Qt arrive here. It
// has to go on by system call, since calling socket would lead back to itself.
int FencedSocket(int family, int type, int protocol) asm("socket");
int FencedSocket(int family, int type, int protocol) {
  // The two flags may be combined with the type, so they are masked out before it is compared.
  const bool isTcp =
      (family == AF_INET || family == AF_INET6) && (type & ~(SOCK_CLOEXEC | SOCK_NONBLOCK)) == SOCK_STREAM;
  return fencedPort && !isTcp ? Refuse(EACCES) : int(syscall(SYS_socket, family, type, protocol));
}

int FencedConnect(int file, const sockaddr* address, socklen_t size) asm("connect");
int FencedConnect(int file, const sockaddr* address, socklen_t size) {
  if (fencedPort && (isCableCut || !IsOwnBench(address))) return Refuse(ECONNREFUSED);
  return int(syscall(SYS_connect, file, address, size));
}

int FencedBind(int file, const sockaddr* address, socklen_t size) asm("bind");
int FencedBind(int file, const sockaddr* address, socklen_t size) {
  return fencedPort ? Refuse(EACCES) : int(syscall(SYS_bind, file, address, size));
}

int FencedLookUp(const char*, const char*, const addrinfo*, addrinfo**) asm("getaddrinfo");
int FencedLookUp(const char*, const char*, const addrinfo*, addrinfo**) {
  // Does not ask whether a fence stands: host names are never resolved in this program.
  return EAI_NONAME;
}

int FencedOpen(const char* path, int flags, mode_t mode) asm("open64");
int FencedOpen(const char* path, int flags, mode_t mode) {
  // Opening for reading with O_CREAT can still make a new file, so it counts as writing.
  const bool writes = (flags & O_ACCMODE) != O_RDONLY || (flags & O_CREAT);
  if (fencedPort && writes && !MayWrite(path)) return Refuse(EACCES);
  return int(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
}

int FencedMakeFolder(const char* path, mode_t mode) asm("mkdir");
int FencedMakeFolder(const char* path, mode_t mode) {
  // A folder that exists is left to the system, which answers EEXIST. Otherwise making a path
  // would note its existing parents as refused writes.
  if (fencedPort && access(path, F_OK) != 0 && !MayWrite(path)) return Refuse(EACCES);
  return int(syscall(SYS_mkdirat, AT_FDCWD, path, mode));
}

Fence::Fence(quint16 benchPort) {
  fencedHome = platform::DataFolder();
  // The mail program and the sound player are looked for along the path.
  for (const char* name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "TMPDIR", "PATH"}) {
    qputenv(name, fencedHome.toUtf8());
  }
  QDir::setCurrent(fencedHome);
  isCableCut = false;
  // Set last, because the functions above start to refuse from here on and need the home folder to
  // be in place.
  fencedPort = benchPort;
}

Fence::~Fence() {
  fencedPort = 0;
}

bool Fence::Holds() const {
  // Lifts the fence for a moment so that a real listener can be set up. The connection refused
  // below then fails because of the fence and not for want of a listener.
  const int port = fencedPort.exchange(0);
  QTcpServer stranger;
  const bool listens = stranger.listen(QHostAddress::LocalHost);
  fencedPort = port;
  QTcpSocket caller;
  caller.connectToHost(QHostAddress::LocalHost, stranger.serverPort());
  return listens && !caller.waitForConnected() && !QTcpServer().listen(QHostAddress::LocalHost) &&
         QUdpSocket().writeDatagram("", 1, QHostAddress::LocalHost, stranger.serverPort()) < 0 &&
         QHostInfo::fromName("localhost").addresses().isEmpty() && !QFile("/dev/zero").open(QIODevice::WriteOnly) &&
         QStandardPaths::findExecutable("sh").isEmpty();
}

QStringList Fence::RefusedWrites() const {
  const std::lock_guard lock(refusedWritesLock);
  return refusedWrites;
}

void Fence::CutCable() {
  // Comes before the loop, so that a client cannot connect again while its old connection is being
  // shut down.
  isCableCut = true;
  constexpr int mostFiles = 256;
  // Starts after the three standard streams. Descriptors that are closed or no connected socket
  // make getpeername fail and are passed over.
  for (int file = 3; file < mostFiles; ++file) {
    sockaddr_in6 peer{};
    socklen_t size = sizeof peer;
    auto* address = reinterpret_cast<sockaddr*>(&peer);
    // Shutting down ends the connection but leaves the descriptor open, so its owner still closes
    // it in the usual way.
    if (getpeername(file, address, &size) == 0 && IsOwnBench(address)) shutdown(file, SHUT_RDWR);
  }
}

void Fence::MendCable() {
  // Connections that were cut stay cut; the client has to connect anew.
  isCableCut = false;
}

bool Fence::IsCableCut() const {
  return isCableCut;
}
