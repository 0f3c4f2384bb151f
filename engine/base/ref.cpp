#include "engine/base/ref.h"

#include <vector>

namespace engine {

static std::vector<Object*>& destroyedObjects() {
    static std::vector<Object*> objects;
    return objects;
}

Object::~Object() {
    if (!m_life) return;
    m_life->alive = false;
    if (--m_life->users == 0) delete m_life;
}

Life* Object::life() const {
    if (!m_life) {
        m_life = new Life;
        m_life->alive = !m_destroyed;
    }
    return m_life;
}

void Object::destroy() {
    if (m_destroyed) return;
    m_destroyed = true;
    onDestroy();
    if (m_life) m_life->alive = false;
    destroyedObjects().push_back(this);
}

void Object::releaseDestroyed() {
    // Repeat until none is left, because a destructor may destroy more objects.
    std::vector<Object*>& objects = destroyedObjects();
    while (!objects.empty()) {
        std::vector<Object*> batch;
        batch.swap(objects);
        for (Object* object : batch) delete object;
    }
}

}  // namespace engine
