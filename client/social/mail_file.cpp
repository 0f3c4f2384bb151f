#include "client/social/mail_file.h"

#include <cstring>
#include <deque>
#include <functional>
#include <map>
#include <type_traits>

namespace {

// What the file says of each class: its name and its members.
template <class Pass>
const char* members(GameItem& item, Pass pass) {
    pass("itemId", item.itemId);
    pass("itemCount", item.itemCount);
    return "GameItem";
}
template <class Pass>
const char* members(MailDetailData& detail, Pass pass) {
    pass("languageId", detail.languageId);
    pass("title", detail.title);
    pass("content", detail.content);
    pass("sender", detail.sender);
    return "MailDetailData";
}
template <class Pass>
const char* members(MailData& mail, Pass pass) {
    pass("id", mail.id);
    pass("mailContentDict", mail.mailContentDict);
    pass("staus", mail.staus);
    pass("accachment", mail.accachment);
    pass("itemList", mail.itemList);
    pass("createTime", mail.createTime);
    pass("expiredTime", mail.expiredTime);
    return "MailData";
}
template <class Pass>
const char* members(MailModel& mails, Pass pass) {
    pass("MailDict", mails.MailDict);
    return "MailModel";
}

template <class T>
std::string nameOf() {
    T one;
    return members(one, [](const char*, auto&) {});
}

// Passes through the graph and either writes it or reads it, so both agree. What is the same in every file is compared
// when reading: a file with other classes or members isn't taken for this one.
class Graph {
  public:
    explicit Graph(std::string& out) : m_out(&out) {}
    explicit Graph(std::string_view in) : m_in(in) {}

    bool pass(MailModel& mails) {
        same(Header);
        for (const int number : {rootId, -1, 1, 0}) same(number);  // the root, no header, version 1.0
        same(Library);
        same(library);
        same(std::string("Halfboard"));
        object(mails);
        for (; !m_lists.empty(); m_lists.pop_front()) m_lists.front()();
        same(End);
        return m_fits && m_in.empty();
    }

  private:
    enum Record : unsigned char {
        Header = 0,
        KnownClass = 1,
        NewClass = 5,
        Text = 6,
        List = 7,
        Reference = 9,
        End = 11,
        Library = 12
    };
    enum Kind : unsigned char { Primitive = 0, String = 1, Class = 4 };
    enum PrimitiveKind : unsigned char { Boolean = 1, Int32 = 8, Int64 = 9 };
    static constexpr int rootId = 1, library = 2;

    int nextId() { return ++m_lastId == library ? ++m_lastId : m_lastId; }

    void bytes(void* data, size_t count) {
        if (m_out) {
            m_out->append(static_cast<const char*>(data), count);
        } else if (m_in.size() < count) {
            m_fits = false;
            m_in = {};
        } else if (count > 0) {
            std::memcpy(data, m_in.data(), count);
            m_in.remove_prefix(count);
        }
    }

    template <class T>
    void value(T& value) {
        if constexpr (std::is_same_v<T, bool>) {
            unsigned char flag = value;
            bytes(&flag, 1);
            value = flag != 0;
        } else {
            bytes(&value, sizeof value);
        }
    }
    // Behind its length, seven bits a byte.
    void value(std::string& text) {
        size_t length = text.size(), read = 0;
        for (int shift = 0; shift < 35; shift += 7) {
            unsigned char part =
                static_cast<unsigned char>((length >> shift & 127) | (length >> shift > 127 ? 128 : 0));
            value(part);
            read |= static_cast<size_t>(part & 127) << shift;
            if (part < 128) break;
        }
        if (!m_out) text.resize(std::min(read, m_in.size() + 1));
        bytes(text.data(), text.size());
    }
    template <class T>
    void same(T expected) {
        T found = expected;
        value(found);
        m_fits = m_fits && found == expected;
    }

    template <class T>
    void object(T& object) {
        const std::string name = nameOf<T>();
        const int id = nextId();
        if (const auto known = m_classes.find(name); known != m_classes.end()) {
            same(KnownClass);
            same(id);
            same(known->second);
        } else {
            m_classes[name] = id;
            same(NewClass);
            same(id);
            describe<T>(name);
        }
        members(object, [this](const char*, auto& member) { this->member(member); });
    }

    template <class T>
    void describe(const std::string& name) {
        T one;
        int count = 0;
        members(one, [&](const char*, auto&) { ++count; });
        same(name);
        same(count);
        members(one, [&](const char* member, auto&) { same(std::string(member)); });
        members(one, [&](const char*, auto& member) { same(kindOf(member)); });
        members(one, [&](const char*, auto& member) { describeKind(member); });
        same(library);
    }

    template <class T>
    static Kind kindOf(const T&) {
        return Primitive;
    }
    static Kind kindOf(const std::string&) { return String; }
    template <class T>
    static Kind kindOf(const std::vector<T>&) {
        return Class;
    }
    template <class T>
    void describeKind(const T&) {
        same(std::is_same_v<T, bool> ? Boolean : sizeof(T) == 8 ? Int64 : Int32);
    }
    void describeKind(const std::string&) {}
    template <class T>
    void describeKind(const std::vector<T>&) {
        same(nameOf<T>() + "[]");
        same(library);
    }

    template <class T>
    void member(T& number) {
        value(number);
    }
    void member(std::string& text) {
        same(Text);
        same(nextId());
        value(text);
    }
    // Lists stand behind the objects that have them.
    template <class T>
    void member(std::vector<T>& list) {
        const int id = nextId();
        same(Reference);
        same(id);
        m_lists.push_back([this, id, &list] {
            int count = static_cast<int>(list.size());
            same(List);
            same(id);
            same(static_cast<unsigned char>(0));  // a plain one
            same(1);                              // of one dimension
            value(count);
            same(Class);
            same(nameOf<T>());
            same(library);
            // Each takes some bytes.
            if (!m_out)
                list.resize(
                    m_fits && count > 0 && static_cast<size_t>(count) <= m_in.size() ? static_cast<size_t>(count) : 0);
            for (T& one : list) object(one);
        });
    }

    std::string* m_out = nullptr;  // null: reads
    std::string_view m_in;
    bool m_fits = true;
    int m_lastId = 0;
    std::map<std::string, int> m_classes;  // by name, the first object that has it
    std::deque<std::function<void()>> m_lists;
};

}  // namespace

std::string WriteMails(const MailModel& mails) {
    std::string file;
    MailModel copy = mails;
    Graph(file).pass(copy);
    return file;
}

std::optional<MailModel> ReadMails(std::string_view file) {
    MailModel mails;
    return Graph(file).pass(mails) ? std::optional(std::move(mails)) : std::nullopt;
}
