// State that one subsystem of the engine keeps in an instance. The instance owns it through a pointer to an incomplete
// type. So if you add a member to the state of one subsystem, the others need not be compiled again. make() needs the
// complete type.
#pragma once

#include <utility>

template <class State>
class RoomState {
public:
    RoomState() = default;
    RoomState(const RoomState&) = delete;
    RoomState& operator=(const RoomState&) = delete;
    ~RoomState() { reset(); }

    template <class... Arguments>
    State& make(Arguments&&... arguments) {
        reset();
        destroy_ = [](State* state) { delete state; };
        close_ = [](State& state) {
            if constexpr (requires { state.close(); }) state.close();
        };
        state_ = new State{std::forward<Arguments>(arguments)...};
        return *state_;
    }

    // Closes what the state has open, such as windows, timers, cursors and files. Does not free the memory of the
    // state, because it may still be in use.
    void close() {
        if (state_) close_(*state_);
    }
    void reset() {
        if (State* state = std::exchange(state_, nullptr)) destroy_(state);
    }

    State* get() const { return state_; }
    State* operator->() const { return state_; }
    State& operator*() const { return *state_; }
    explicit operator bool() const { return state_ != nullptr; }

private:
    State* state_ = nullptr;
    void (*destroy_)(State*) = nullptr;
    void (*close_)(State&) = nullptr;
};
