#pragma once

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

/// How a subsystem reaches one that stands above it. The lower one declares an abstract interface and asks:
///     if (auto* gate = provided<IssueGate>()) gate->check(document);
/// The higher one provides an implementation when it is installed. Where nobody has, nothing happens.

/// Provides an object for as long as this lives; a test provides its own in this way. Of several the latest
/// answers, in whatever order they end.
template <class Interface>
class Provided {
public:
    explicit Provided(Interface& object) : m_object(&object) { all.push_back(m_object); }
    ~Provided() { all.erase(std::next(std::find(all.rbegin(), all.rend(), m_object)).base()); }
    Provided(const Provided&) = delete;
    Provided& operator=(const Provided&) = delete;

    [[nodiscard]] static Interface* latest() { return all.empty() ? nullptr : all.back(); }

private:
    static inline std::vector<Interface*> all;

    Interface* m_object;
};

template <class Interface>
[[nodiscard]] Interface* provided() {
    return Provided<Interface>::latest();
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
