// A plugin for qemu-arm: prints what ran between the first and second getppid() of every pair, in millions of
// instructions, one line for each pair: first how long the main thread took, with its waits for the core worker, then
// what each thread ran. Two arguments ADDRESS=SIZE, in hexadecimal digits, name the code of share_work and of
// core_worker_loop, in which the two wait for each other; it isn't counted. count-frames builds and loads it.
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>

typedef uint64_t Id;
struct qemu_plugin_tb;
void qemu_plugin_register_vcpu_tb_trans_cb(Id, void (*)(Id, struct qemu_plugin_tb*));
void qemu_plugin_register_vcpu_tb_exec_cb(struct qemu_plugin_tb*, void (*)(unsigned, void*), int, void*);
void qemu_plugin_register_vcpu_syscall_cb(Id, void (*)(Id, unsigned, int64_t, ...));
size_t qemu_plugin_tb_n_insns(const struct qemu_plugin_tb*);
uint64_t qemu_plugin_tb_vaddr(const struct qemu_plugin_tb*);
int qemu_plugin_version = 1;

enum { THREADS = 64, GETPPID = 64, MAIN = 0 };
static uint64_t counts[THREADS];
static struct Range { uint64_t first, size; } share_work, worker_loop;

// What the main thread waited for: in each share_work, what the worker ran more than itself.
static unsigned worker = THREADS - 1; // until it is known
static uint64_t own_before, workers_before; // the present share_work
static uint64_t waited, waits;              // before it, and in it

static void ran(unsigned thread, void* instructions) { counts[thread % THREADS] += (size_t)instructions; }

static void works(unsigned thread, void* unused) {
    (void)unused;
    worker = thread % THREADS;
}

static void shares(unsigned thread, void* begins) {
    if (thread != MAIN) return;
    if (begins) {
        waited += waits;
        own_before = counts[MAIN];
        workers_before = counts[worker];
    }
    const uint64_t own = counts[MAIN] - own_before, workers = counts[worker] - workers_before;
    waits = workers > own ? workers - own : 0;
}

static void translated(Id id, struct qemu_plugin_tb* block) {
    (void)id;
    const uint64_t address = qemu_plugin_tb_vaddr(block);
    if (address - share_work.first < share_work.size) {
        qemu_plugin_register_vcpu_tb_exec_cb(block, shares, 0, (void*)(size_t)(address == share_work.first));
    } else if (address - worker_loop.first < worker_loop.size) {
        qemu_plugin_register_vcpu_tb_exec_cb(block, works, 0, NULL);
    } else {
        qemu_plugin_register_vcpu_tb_exec_cb(block, ran, 0, (void*)qemu_plugin_tb_n_insns(block));
    }
}

static void called(Id id, unsigned thread, int64_t number, ...) {
    static int measuring;
    (void)id, (void)thread;
    if (number != GETPPID) return;
    if (measuring) fprintf(stderr, "%.2f ", (counts[MAIN] + waited + waits) / 1e6);
    own_before = workers_before = waited = waits = 0;
    for (int i = 0; i < THREADS; ++i) {
        if (measuring && counts[i]) fprintf(stderr, "%.2f ", counts[i] / 1e6);
        counts[i] = 0;
    }
    if (measuring) fputc('\n', stderr);
    measuring = !measuring;
}

static struct Range read_range(const char* word) {
    char* size = NULL;
    const uint64_t first = strtoull(word, &size, 16);
    return (struct Range){first, strtoull(size + 1, NULL, 16)};
}

int qemu_plugin_install(Id id, const void* info, int count, char** words) {
    (void)info;
    if (count != 2) return 1;
    share_work = read_range(words[0]);
    worker_loop = read_range(words[1]);
    qemu_plugin_register_vcpu_tb_trans_cb(id, translated);
    qemu_plugin_register_vcpu_syscall_cb(id, called);
    return 0;
}
