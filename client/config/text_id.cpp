#include "client/config/text_id.h"

#include "client/config/string_config.h"

static std::set<int>& known() {
    static std::set<int> ids;
    return ids;
}

TextId::TextId(int id) : m_id(id) {
    known().insert(id);
}

TextId::operator std::string() const {
    return stringTableconfigManager::Instance().GetString(m_id);
}

const std::set<int>& TextId::all() {
    return known();
}
