/*
 * Turns the mails into bytes and back with a single description of the layout, so writing and
 * reading can't drift apart. visitMembers lists the members of each class, and MailSerializer
 * walks from the MailModel through them, writing or comparing a record for each object, text and
 * list. Ids are counted in the order in which these are met, so the order of the calls is part of
 * the format. Lists wait in a queue and follow the object that refers to them. One failed
 * comparison makes the whole file invalid.
 */
#include "client/social/mail_file.h"

#include <cstring>
#include <deque>
#include <functional>
#include <map>
#include <type_traits>

namespace {

// Each overload passes the names and values of a class's members to `pass`, and returns the name of the class. The file
// contains all of these names.
template <class Pass>
const char* visitMembers(GameItem& item, Pass pass) {
    // The order of these calls is the order in the file. Renaming, moving or adding a member makes
    // ReadMails reject the files that are already on devices.
    pass("itemId", item.itemId);
    pass("itemCount", item.itemCount);
    return "GameItem";
}
template <class Pass>
const char* visitMembers(MailDetailData& detail, Pass pass) {
    pass("languageId", detail.languageId);
    pass("title", detail.title);
    pass("content", detail.content);
    pass("sender", detail.sender);
    return "MailDetailData";
}
template <class Pass>
const char* visitMembers(MailData& mail, Pass pass) {
    pass("id", mail.id);
    pass("mailContentDict", mail.mailContentDict);
    // The enum is stored as its underlying int, so serializeType describes it as an Int32.
    pass("staus", mail.staus);
    pass("accachment", mail.accachment);
    pass("itemList", mail.itemList);
    pass("createTime", mail.createTime);
    pass("expiredTime", mail.expiredTime);
    return "MailData";
}
template <class Pass>
const char* visitMembers(MailModel& mails, Pass pass) {
    pass("MailDict", mails.MailDict);
    return "MailModel";
}

template <class T>
std::string classNameOf() {
    T sample;
    return visitMembers(sample, [](const char*, auto&) {});
}

// Writes or reads the file: each serialize function writes the value if `m_out` is set, or else reads it. When reading,
// everything that is the same in each file is compared, so a file with other classes or members is rejected.
class MailSerializer {
  public:
    // The argument's type selects the direction: a std::string is appended to, a string_view is
    // read.
    explicit MailSerializer(std::string& out) : m_out(&out) {}
    explicit MailSerializer(std::string_view in) : m_in(in) {}

    bool serialize(MailModel& mails) {
        serializeConstant(Header);
        for (const int number : {rootId, -1, 1, 0})
            serializeConstant(number);  // id of the root, id of the header, version 1.0
        serializeConstant(Library);
        serializeConstant(library);
        serializeConstant(std::string("Halfboard"));
        serializeObject(mails);
        // Running a list can queue the lists of its elements, so this goes on until none are left:
        // first all mails, then the texts and items of each. A deque keeps the running function in
        // place while others are added behind it.
        for (; !m_lists.empty(); m_lists.pop_front()) m_lists.front()();
        serializeConstant(End);
        // Bytes after the End record also make a file invalid.
        return m_fits && m_in.empty();
    }

  private:
    // The enums are based on unsigned char because serializeValue stores sizeof value bytes, and
    // these codes take one byte each.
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

    // Skips the id that the library already has. The root gets 1, its list of mails 3, the first
    // mail 4, that mail's two lists 5 and 6, and the second mail 7.
    int nextId() { return ++m_lastId == library ? ++m_lastId : m_lastId; }

    void serializeBytes(void* data, size_t count) {
        if (m_out) {
            m_out->append(static_cast<const char*>(data), count);
        } else if (m_in.size() < count) {
            // Dropping the rest of the input makes later reads fail too, so the callers needn't
            // check each step. The value keeps what it had before.
            m_fits = false;
            m_in = {};
        } else if (count > 0) {
            std::memcpy(data, m_in.data(), count);
            m_in.remove_prefix(count);
        }
    }

    template <class T>
    void serializeValue(T& value) {
        if constexpr (std::is_same_v<T, bool>) {
            // Goes through a byte, because a bool must not hold anything but 0 or 1. Any other
            // byte from a file counts as true.
            unsigned char flag = value;
            serializeBytes(&flag, 1);
            value = flag != 0;
        } else {
            serializeBytes(&value, sizeof value);
        }
    }
    // The text follows its length, which is stored as seven bits in each byte.
    void serializeValue(std::string& text) {
        // The lowest seven bits come first, and 128 marks that another byte follows. A length of
        // 300 becomes 172 (44 + 128) and 2, which is read as 44 + 2 * 128. Five bytes are the
        // limit.
        size_t length = text.size(), read = 0;
        for (int shift = 0; shift < 35; shift += 7) {
            unsigned char part =
                static_cast<unsigned char>((length >> shift & 127) | (length >> shift > 127 ? 128 : 0));
            serializeValue(part);
            read |= static_cast<size_t>(part & 127) << shift;
            if (part < 128) break;
        }
        // A length beyond the end of the file is cut to one byte more than is left, so that
        // serializeBytes fails without a huge allocation first.
        if (!m_out) text.resize(std::min(read, m_in.size() + 1));
        serializeBytes(text.data(), text.size());
    }
    template <class T>
    void serializeConstant(T expected) {
        // When writing, `found` stays as it is and the comparison holds. When reading, it is
        // overwritten from the file.
        T found = expected;
        serializeValue(found);
        m_fits = m_fits && found == expected;
    }

    template <class T>
    void serializeObject(T& object) {
        const std::string name = classNameOf<T>();
        const int id = nextId();
        // Only the first object of a class carries the description of its members. Later ones name
        // that object's id: with two mails, the second has its own id 7 and refers to 4.
        if (const auto known = m_classes.find(name); known != m_classes.end()) {
            serializeConstant(KnownClass);
            serializeConstant(id);
            serializeConstant(known->second);
        } else {
            m_classes[name] = id;
            serializeConstant(NewClass);
            serializeConstant(id);
            serializeClass<T>(name);
        }
        visitMembers(object, [this](const char*, auto& member) { this->serializeMember(member); });
    }

    template <class T>
    void serializeClass(const std::string& name) {
        T sample;
        int count = 0;
        visitMembers(sample, [&](const char*, auto&) { ++count; });
        serializeConstant(name);
        serializeConstant(count);
        visitMembers(sample, [&](const char* member, auto&) { serializeConstant(std::string(member)); });
        visitMembers(sample, [&](const char*, auto& member) { serializeConstant(memberKind(member)); });
        visitMembers(sample, [&](const char*, auto& member) { serializeType(member); });
        serializeConstant(library);
    }

    template <class T>
    static Kind memberKind(const T&) {
        return Primitive;
    }
    static Kind memberKind(const std::string&) { return String; }
    template <class T>
    static Kind memberKind(const std::vector<T>&) {
        return Class;
    }
    template <class T>
    void serializeType(const T&) {
        serializeConstant(std::is_same_v<T, bool> ? Boolean : sizeof(T) == 8 ? Int64 : Int32);
    }
    void serializeType(const std::string&) {}
    template <class T>
    void serializeType(const std::vector<T>&) {
        serializeConstant(classNameOf<T>() + "[]");
        serializeConstant(library);
    }

    template <class T>
    void serializeMember(T& number) {
        serializeValue(number);
    }
    void serializeMember(std::string& text) {
        serializeConstant(Text);
        serializeConstant(nextId());
        serializeValue(text);
    }
    // A list is written after the object that contains it, which only has the list's id.
    template <class T>
    void serializeMember(std::vector<T>& list) {
        const int id = nextId();
        serializeConstant(Reference);
        serializeConstant(id);
        // The function keeps a reference to the list, so the object that contains it must not move
        // until the queue is empty. That's why a list gets its full size before its elements are
        // read.
        m_lists.push_back([this, id, &list] {
            int count = static_cast<int>(list.size());
            serializeConstant(List);
            serializeConstant(id);
            serializeConstant(static_cast<unsigned char>(0));  // a simple array
            serializeConstant(1);                              // with one dimension
            serializeValue(count);
            serializeConstant(Class);
            serializeConstant(classNameOf<T>());
            serializeConstant(library);
            // Every element has at least one byte, so a larger count is invalid.
            if (!m_out)
                list.resize(
                    m_fits && count > 0 && static_cast<size_t>(count) <= m_in.size() ? static_cast<size_t>(count) : 0);
            for (T& one : list) serializeObject(one);
        });
    }

    std::string* m_out = nullptr;  // null when reading
    std::string_view m_in;
    // Once false, it stays false.
    bool m_fits = true;
    int m_lastId = 0;
    std::map<std::string, int> m_classes;  // class name to the id of its first object
    std::deque<std::function<void()>> m_lists;
};

}  // namespace

std::string WriteMails(const MailModel& mails) {
    std::string file;
    // serialize needs a model that it could change, as it also reads.
    MailModel copy = mails;
    MailSerializer(file).serialize(copy);
    return file;
}

std::optional<MailModel> ReadMails(std::string_view file) {
    // What was read before an error is thrown away with `mails`.
    MailModel mails;
    return MailSerializer(file).serialize(mails) ? std::optional(std::move(mails)) : std::nullopt;
}
