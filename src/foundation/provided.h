#pragma once

#include <memory>
#include <utility>
#include <vector>

/// How a subsystem reaches one that stands above it. The lower one declares an abstract interface and asks:
///     if (auto* gate = provided<IssueGate>()) gate->check(document);
/// The higher one provides an implementation when it is installed. Where nobody has, nothing happens.

/// Provides an object for a scope; a test provides its own in this way.
template <class Interface>
class Provided {
public:
    explicit Provided(Interface& object) : m_before(std::exchange(current, &object)) {}
    ~Provided() { current = m_before; }
    Provided(const Provided&) = delete;
    Provided& operator=(const Provided&) = delete;

    static inline Interface* current = nullptr;

private:
    Interface* m_before;
};

template <class Interface>
[[nodiscard]] Interface* provided() {
    return Provided<Interface>::current;
}

/// Owns what the subsystems make when they are installed, and ends it in the opposite order.
class Providers {
public:
    Providers() = default;
    ~Providers() {
        while (!m_kept.empty()) m_kept.pop_back();
    }
    Providers(const Providers&) = delete;
    Providers& operator=(const Providers&) = delete;

    /// Makes an object that lives as long as the subsystems do.
    template <class Object, class... Arguments>
    Object& keep(Arguments&&... arguments) {
        auto object = std::make_shared<Object>(std::forward<Arguments>(arguments)...);
        m_kept.push_back(object);
        return *object;
    }

    /// Makes such an object and provides it:  providers.provide<IssueGate, WorkflowGate>();
    template <class Interface, class Object, class... Arguments>
    Object& provide(Arguments&&... arguments) {
        Object& object = keep<Object>(std::forward<Arguments>(arguments)...);
        keep<Provided<Interface>>(object);
        return object;
    }

private:
    std::vector<std::shared_ptr<void>> m_kept;
};
