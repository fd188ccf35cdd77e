// The head of the one-file application. The file system behind it holds everything that runs: it is
// unpacked for this run alone, which is twice as fast as mounting it and needs no right and no package.
#define _GNU_SOURCE
#include <dirent.h>
#include <elf.h>
#include <errno.h>
#include <fcntl.h>
#include <ftw.h>
#include <limits.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>
#include <squashfuse/squashfuse.h>

static char folder[PATH_MAX];
static int damaged;

// In German, then in English: no room to unpack, and a damaged file.
static char *const FAILURES[2][2] = {
    {"Vrelka-Wiki kann sich nicht entpacken: /var/tmp und /tmp sind voll oder gesperrt.",
     "Diese Datei von Vrelka-Wiki ist unvollständig. Bitte lade sie noch einmal herunter."},
    {"Vrelka-Wiki can't unpack itself: /var/tmp and /tmp are full or locked.",
     "This Vrelka-Wiki file is incomplete. Please download it again."},
};

static int speaks_english(void);
static const char *user_cache(void);
static int unpack(const char *self, const char *place);
static void remove_after(int application);
static void remove_folder(void);
static void show(char *text);

int main(int argc, char **argv) {
  (void)argc;
  char self[PATH_MAX] = "";
  if (readlink("/proc/self/exe", self, sizeof self - 1) < 0) return perror("/proc/self/exe"), 1;
  // A disk is better than memory, which the third one may be. Some systems let no program run from any of them.
  const char *places[] = {getenv("TMPDIR"), "/var/tmp", "/tmp", user_cache()};
  int unpacked = 0;
  for (int place = 0; place < 4 && !unpacked && !damaged; place++) {
    unpacked = places[place] && *places[place] == '/' && unpack(self, places[place]);
  }
  int application = syscall(SYS_pidfd_open, getpid(), 0);
  if (!unpacked || application < 0) {
    if (unpacked) remove_folder();
    show(FAILURES[speaks_english()][damaged]);
    return 1;
  }
  if (fork() == 0) remove_after(application);
  close(application);

  setenv("APPIMAGE", self, 1);
  setenv("APPDIR", folder, 1);
  setenv("ARGV0", argv[0], 1);
  char start[PATH_MAX + 8];
  snprintf(start, sizeof start, "%s/AppRun", folder);
  execv(start, argv);
  return perror(start), 1;
}

// As in the application, German stands in for every other language.
static int speaks_english(void) {
  const char *settings[] = {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"};
  for (int setting = 0; setting < 4; setting++) {
    const char *language = getenv(settings[setting]);
    if (language && *language) return strncmp(language, "en", 2) == 0;
  }
  return 0;
}

// After a double click nobody sees the console.
static void show(char *text) {
  fprintf(stderr, "%s\n", text);
  char *programs[][5] = {{"zenity", "--error", "--text", text}, {"kdialog", "--error", text}, {"xmessage", text}};
  for (int program = 0; program < 3; program++) {
    pid_t child;
    if (posix_spawnp(&child, programs[program][0], NULL, NULL, programs[program], environ)) continue;
    waitpid(child, NULL, 0);
    return;
  }
}

static const char *user_cache(void) {
  static char cache[PATH_MAX];
  const char *chosen = getenv("XDG_CACHE_HOME"), *home = getenv("HOME");
  int isChosen = chosen && *chosen == '/';
  if (!isChosen && !home) return NULL;
  snprintf(cache, sizeof cache, "%s%s", isChosen ? chosen : home, isChosen ? "" : "/.cache");
  mkdir(cache, 0700);
  return cache;
}

// Tells a fault of this file from one of the place that it is unpacked to.
static int readable(sqfs_err error) {
  damaged = damaged || error != SQFS_OK;
  return error == SQFS_OK;
}

static size_t end_of_program(const char *self) {
  Elf64_Ehdr head;
  int file = open(self, O_RDONLY | O_CLOEXEC);
  int whole = file >= 0 && read(file, &head, sizeof head) == sizeof head;
  if (file >= 0) close(file);
  return whole ? head.e_shoff + (size_t)head.e_shentsize * head.e_shnum : 0;
}

static int unpack_file(sqfs *image, sqfs_inode *inode, const char *path) {
  static char buffer[1 << 20];
  int file = open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, inode->base.mode & 0777);
  if (file < 0) return 0;
  sqfs_off_t size = inode->xtra.reg.file_size, done = 0;
  while (done < size) {
    sqfs_off_t length = sizeof buffer;
    if (!readable(sqfs_read_range(image, inode, done, &length, buffer)) || length <= 0) break;
    if (write(file, buffer, length) != length) break;
    done += length;
  }
  return close(file) == 0 && done == size;
}

static int unpack_all(sqfs *image) {
  sqfs_traverse walk;
  sqfs_err error = sqfs_traverse_open(&walk, image, sqfs_inode_root(image));
  int whole = readable(error);
  while (whole && sqfs_traverse_next(&walk, &error)) {
    if (walk.dir_end) continue;
    char path[2 * PATH_MAX];
    snprintf(path, sizeof path, "%s/%s", folder, walk.path);
    sqfs_inode inode;
    whole = readable(sqfs_inode_get(image, &inode, sqfs_dentry_inode(&walk.entry))) &&
            (S_ISDIR(inode.base.mode) ? mkdir(path, 0700) == 0 : unpack_file(image, &inode, path));
  }
  return whole && readable(error);
}

// After a power failure nobody was left to remove it. A folder in use is locked, but for its first moment.
static void remove_leftovers(const char *place) {
  DIR *entries = opendir(place);
  struct dirent *entry;
  while (entries && (entry = readdir(entries))) {
    if (strncmp(entry->d_name, ".mount_vrelka", 13) != 0) continue;
    snprintf(folder, sizeof folder, "%s/%s", place, entry->d_name);
    int lock = open(folder, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    struct stat status;
    if (lock < 0) continue;
    if (fstat(lock, &status) == 0 && status.st_uid == getuid() && status.st_mtime < time(NULL) - 60 &&
        flock(lock, LOCK_EX | LOCK_NB) == 0) remove_folder();
    close(lock);
  }
  if (entries) closedir(entries);
}

static int unpack(const char *self, const char *place) {
  char *real = realpath(place, NULL);
  if (!real) return 0;
  remove_leftovers(real);
  snprintf(folder, sizeof folder, "%s/.mount_vrelkaXXXXXX", real);
  struct statvfs system;
  int runs_programs = statvfs(real, &system) == 0 && !(system.f_flag & ST_NOEXEC);
  free(real);
  if (!runs_programs || !mkdtemp(folder)) return 0;
  // Nobody who tidies up takes a locked folder. The application inherits the lock and so keeps it.
  flock(open(folder, O_RDONLY | O_DIRECTORY), LOCK_SH);
  sqfs image;
  if (readable(sqfs_open_image(&image, self, end_of_program(self))) && unpack_all(&image)) return 1;
  remove_folder();
  return 0;
}

static void remove_after(int application) {
  setsid();
  // The end of a session ends every process at once, but this one has to be the last.
  for (int ending = 0; ending < 3; ending++) signal((int[]){SIGHUP, SIGINT, SIGTERM}[ending], SIG_IGN);
  // A browser waits until every copy of its pipes is closed.
  int null = open("/dev/null", O_RDWR);
  for (int stream = 0; stream < 3; stream++) dup2(null, stream);
  struct pollfd end = {application, POLLIN, 0};
  while (poll(&end, 1, -1) < 0 && errno == EINTR) {}
  remove_folder();
  _exit(0);
}

static int remove_entry(const char *path, const struct stat *status, int kind, struct FTW *place) {
  (void)status, (void)kind, (void)place;
  remove(path);
  return 0;
}

static void remove_folder(void) { nftw(folder, remove_entry, 16, FTW_DEPTH | FTW_PHYS); }
