/*
 * Destroys objects in two steps: destroy() marks and queues them, and freeDestroyed() deletes them
 * later. A flag made on demand tells the handles.
 */
#include "engine/base/ref.h"

#include <vector>

namespace engine {

static std::vector<Object*>& destroyedObjects() {
    static std::vector<Object*> objects;
    return objects;
}

Object::~Object() {
    if (!m_aliveFlag) return;
    m_aliveFlag->alive = false;
    if (--m_aliveFlag->users == 0) delete m_aliveFlag;
}

AliveFlag* Object::aliveFlag() const {
    if (!m_aliveFlag) {
        m_aliveFlag = new AliveFlag;
        m_aliveFlag->alive = !m_destroyed;
    }
    return m_aliveFlag;
}

void Object::destroy() {
    if (m_destroyed) return;
    // Set before onDestroy(), so that a nested destroy() returns at once and the object is queued
    // only once.
    m_destroyed = true;
    onDestroy();
    if (m_aliveFlag) m_aliveFlag->alive = false;
    destroyedObjects().push_back(this);
}

void Object::freeDestroyed() {
    // Repeat until none is left, because a destructor may destroy more objects.
    std::vector<Object*>& objects = destroyedObjects();
    while (!objects.empty()) {
        std::vector<Object*> batch;
        // Destructors may add to `objects`, so the loop needs its own list.
        batch.swap(objects);
        for (Object* object : batch) delete object;
    }
}

}  // namespace engine
