/*
 * Registers text ids in a set created on first use, so that static TextIds of other files can
 * register.
 */
#include "client/config/text_id.h"

#include "client/config/string_config.h"

static std::set<int>& knownIds() {
    static std::set<int> ids;
    return ids;
}

TextId::TextId(int id) : m_id(id) {
    knownIds().insert(id);
}

TextId::operator std::string() const {
    return stringTableconfigManager::Instance().GetString(m_id);
}

const std::set<int>& TextId::all() {
    return knownIds();
}
