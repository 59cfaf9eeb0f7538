// An unbounded queue from worker threads to one receiver (or the other way), closed when either side is gone.
#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>

namespace channel_detail {

template <class T>
struct State {
    std::mutex lock;
    std::condition_variable changed;
    std::deque<T> items;
    size_t senders = 0;
    bool receiver_gone = false;
};

} // namespace channel_detail

// May be copied, one for each sending thread.
template <class T>
class Sender {
public:
    Sender() = default;
    explicit Sender(std::shared_ptr<channel_detail::State<T>> state) : state_(std::move(state)) { join(); }
    Sender(const Sender& other) : state_(other.state_) { join(); }
    Sender(Sender&& other) noexcept : state_(std::exchange(other.state_, nullptr)) {}
    Sender& operator=(Sender other) noexcept {
        std::swap(state_, other.state_);
        return *this;
    }
    ~Sender() {
        if (!state_) return;
        const std::lock_guard guard(state_->lock);
        if (--state_->senders == 0) state_->changed.notify_all();
    }

    // False when the receiver is gone; the item is then dropped.
    bool send(T item) const {
        if (!state_) return false;
        const std::lock_guard guard(state_->lock);
        if (state_->receiver_gone) return false;
        state_->items.push_back(std::move(item));
        state_->changed.notify_one();
        return true;
    }

private:
    void join() {
        if (!state_) return;
        const std::lock_guard guard(state_->lock);
        ++state_->senders;
    }

    std::shared_ptr<channel_detail::State<T>> state_;
};

template <class T>
class Receiver {
public:
    Receiver() = default;
    explicit Receiver(std::shared_ptr<channel_detail::State<T>> state) : state_(std::move(state)) {}
    Receiver(Receiver&& other) noexcept : state_(std::exchange(other.state_, nullptr)) {}
    Receiver& operator=(Receiver&& other) noexcept {
        std::swap(state_, other.state_);
        return *this;
    }
    ~Receiver() {
        if (!state_) return;
        const std::lock_guard guard(state_->lock);
        state_->receiver_gone = true;
        state_->items.clear();
    }

    // The oldest item, if there is one now.
    std::optional<T> poll() {
        if (!state_) return std::nullopt;
        const std::lock_guard guard(state_->lock);
        return take();
    }

    // Waits for the next item; nothing once every sender is gone and the queue is empty.
    std::optional<T> wait() {
        if (!state_) return std::nullopt;
        std::unique_lock guard(state_->lock);
        state_->changed.wait(guard, [&] { return !state_->items.empty() || state_->senders == 0; });
        return take();
    }

    // True when nothing more can come: every sender is gone and the queue is empty.
    bool closed() const {
        if (!state_) return true;
        const std::lock_guard guard(state_->lock);
        return state_->senders == 0 && state_->items.empty();
    }

private:
    std::optional<T> take() {
        if (state_->items.empty()) return std::nullopt;
        std::optional<T> item(std::move(state_->items.front()));
        state_->items.pop_front();
        return item;
    }

    std::shared_ptr<channel_detail::State<T>> state_;
};

// auto [sender, receiver] = make_channel<Reply>();
template <class T>
std::pair<Sender<T>, Receiver<T>> make_channel() {
    auto state = std::make_shared<channel_detail::State<T>>();
    return {Sender<T>(state), Receiver<T>(state)};
}
