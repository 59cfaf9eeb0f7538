// A plugin for qemu-arm: prints what each thread ran between the first and second getppid() of every pair, in millions of
// instructions, one line for each pair. count-frames builds and loads it.
#include <stdint.h>
#include <stdio.h>

typedef uint64_t Id;
struct qemu_plugin_tb;
void qemu_plugin_register_vcpu_tb_trans_cb(Id, void (*)(Id, struct qemu_plugin_tb*));
void qemu_plugin_register_vcpu_tb_exec_cb(struct qemu_plugin_tb*, void (*)(unsigned, void*), int, void*);
void qemu_plugin_register_vcpu_syscall_cb(Id, void (*)(Id, unsigned, int64_t, ...));
size_t qemu_plugin_tb_n_insns(const struct qemu_plugin_tb*);
int qemu_plugin_version = 1;

enum { THREADS = 64, GETPPID = 64 };
static uint64_t counts[THREADS];

static void ran(unsigned thread, void* instructions) { counts[thread % THREADS] += (size_t)instructions; }

static void translated(Id id, struct qemu_plugin_tb* block) {
    (void)id;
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
    (void)info, (void)count, (void)words;
    qemu_plugin_register_vcpu_tb_trans_cb(id, translated);
    qemu_plugin_register_vcpu_syscall_cb(id, called);
    return 0;
}
