#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <typeinfo>

namespace engine {

// Tells the handles (Ref) of an object whether the object still exists. The object and its handles share one flag, and
// the last of them frees it.
struct AliveFlag {
    uint32_t users = 1;
    bool alive = true;
};

// Base class of objects that may be destroyed while others still refer to them, such as scene nodes and UI objects. A
// parent destroys its children. An object without a parent is destroyed by its creator. destroy() makes all handles
// null, but the memory is freed only at the end of the frame. So an object may destroy itself in its own event handler.
class Object {
  public:
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;

    void destroy();
    bool isDestroyed() const { return m_destroyed; }
    AliveFlag* aliveFlag() const;
    // Returns the object's class as scripts see it. A subclass that scripts don't know returns its base class instead.
    virtual const std::type_info& scriptClass() const { return typeid(*this); }

    // Frees the objects that were destroyed since the last call. Only the frame loop calls it.
    static void freeDestroyed();

  protected:
    Object() = default;
    virtual ~Object();
    // Called once by destroy(), while the object is still intact.
    virtual void onDestroy() {}

  private:
    mutable AliveFlag* m_aliveFlag = nullptr;
    bool m_destroyed = false;
};

// A non-owning handle that becomes null when its target is destroyed.
template <class T>
class Ref {
  public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* target) { reset(target); }
    // Unlike the constructor above, this one works where T is only declared, not defined.
    Ref(const Ref& other) : m_target(other.m_target), m_aliveFlag(other.m_aliveFlag) {
        if (m_aliveFlag) ++m_aliveFlag->users;
    }
    Ref(Ref&& other) noexcept : m_target(other.m_target), m_aliveFlag(other.m_aliveFlag) {
        other.m_target = nullptr;
        other.m_aliveFlag = nullptr;
    }
    template <class U>
    Ref(const Ref<U>& other) {
        reset(other.get());
    }
    ~Ref() { release(); }

    Ref& operator=(const Ref& other) { return *this = Ref(other); }
    Ref& operator=(Ref&& other) noexcept {
        std::swap(m_target, other.m_target);
        std::swap(m_aliveFlag, other.m_aliveFlag);
        return *this;
    }

    T* get() const { return m_aliveFlag && m_aliveFlag->alive ? m_target : nullptr; }
    // Returns true once the target is destroyed. A handle that never had a target returns false.
    bool hasLostTarget() const { return m_aliveFlag && !m_aliveFlag->alive; }
    T* operator->() const { return get(); }
    T& operator*() const { return *get(); }
    explicit operator bool() const { return get() != nullptr; }
    operator T*() const { return get(); }

    friend bool operator==(const Ref& a, const Ref& b) { return a.get() == b.get(); }
    friend bool operator==(const Ref& a, T* b) { return a.get() == b; }

  private:
    void reset(T* target) {
        AliveFlag* aliveFlag = target ? target->aliveFlag() : nullptr;
        if (aliveFlag) ++aliveFlag->users;
        release();
        m_target = target;
        m_aliveFlag = aliveFlag;
    }
    void release() {
        if (m_aliveFlag && --m_aliveFlag->users == 0) delete m_aliveFlag;
        m_aliveFlag = nullptr;
        m_target = nullptr;
    }

    T* m_target = nullptr;
    AliveFlag* m_aliveFlag = nullptr;
};

}  // namespace engine
