// A plugin for qemu-arm: prints what each thread ran between the first and second getppid() of every pair, in millions
// of instructions, one line for each pair. Arguments ADDRESS=SIZE, in hexadecimal digits, name code that isn't counted,
// in which threads wait for each other. count-frames builds and loads it.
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

enum { THREADS = 64, GETPPID = 64, WAITS = 8 };
static uint64_t counts[THREADS];
static struct Range { uint64_t first, size; } waits[WAITS];

static void ran(unsigned thread, void* instructions) { counts[thread % THREADS] += (size_t)instructions; }

static void translated(Id id, struct qemu_plugin_tb* block) {
    (void)id;
    const uint64_t address = qemu_plugin_tb_vaddr(block);
    for (int i = 0; i < WAITS; ++i) {
        if (address - waits[i].first < waits[i].size) return;
    }
    qemu_plugin_register_vcpu_tb_exec_cb(block, ran, 0, (void*)qemu_plugin_tb_n_insns(block));
}

static void called(Id id, unsigned thread, int64_t number, ...) {
    static int measuring;
    (void)id, (void)thread;
    if (number != GETPPID) return;
    for (int i = 0; i < THREADS; ++i) {
        if (measuring && counts[i]) fprintf(stderr, "%.2f ", counts[i] / 1e6);
        counts[i] = 0;
    }
    if (measuring) fputc('\n', stderr);
    measuring = !measuring;
}

int qemu_plugin_install(Id id, const void* info, int count, char** words) {
    (void)info;
    for (int i = 0; i < count && i < WAITS; ++i) {
        char* size = NULL;
        waits[i].first = strtoull(words[i], &size, 16);
        waits[i].size = strtoull(size + 1, NULL, 16);
    }
    qemu_plugin_register_vcpu_tb_trans_cb(id, translated);
    qemu_plugin_register_vcpu_syscall_cb(id, called);
    return 0;
}
