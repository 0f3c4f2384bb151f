#pragma once

#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "client/core/singleton.h"
#include "common/tables/column.h"

// A design table. `md5` is the hash of the text that it was read from. The table is outdated if the server's hash
// differs.
class CsvConfigManagerBase {
  public:
    std::string md5;

    virtual ~CsvConfigManagerBase() = default;
    // Reads the table again, from the copy that the server sent, or else from the built-in file. If that fails, logs
    // the error and keeps the current rows.
    void InitCSVConfig();
    // Replaces all rows. If the text is invalid, throws std::runtime_error with row and column, and changes nothing.
    virtual void ReadText(const std::string& text) = 0;
    // Returns whether the text is valid. If it isn't, `fault` is the reason.
    virtual bool CheckText(const std::string& text, std::string& fault) const = 0;
    virtual const char* TableName() const = 0;
};

// The part of ConfigManager that is the same for every class of rows, so that it is compiled only once.
class RowTable : public CsvConfigManagerBase {
  public:
    void ReadText(const std::string& text) override;
    bool CheckText(const std::string& text, std::string& fault) const override;

  protected:
    struct RowKind {
        std::span<const Column> columns;
        void* (*make)();
        void (*free)(void*);
    };
    explicit RowTable(const RowKind& kind) : m_kind(kind) {}
    const void* find(int key) const;
    // Receives the new rows, in the order of the file.
    virtual void take(const std::vector<const void*>& rows) = 0;
    // Runs after the rows have changed. Some tables build further lookups here.
    virtual void Loaded() {}

  private:
    using OwnedRow = std::unique_ptr<void, void (*)(void*)>;
    struct Rows {
        std::vector<OwnedRow> all;
        std::vector<const void*> inOrder;
        std::unordered_map<int, const void*> byKey;
    };
    Rows read(const std::string& text) const;

    const RowKind m_kind;
    Rows m_rows;
    std::vector<std::vector<OwnedRow>> m_old;  // rows of earlier versions, because callers may still use them
};

// Lets scripts read a table through its manager, for example HeroconfigManager:GetConfig(20001).power_base.
template <class Manager, class Row>
struct ScriptedTable {
    static const Row* get(const Manager& table, int key) { return table.GetConfig(key); }
    static const std::vector<const Row*>& getAll(const Manager& table) { return table.GetAllConfig(); }
    static void readAgain(Manager& table) { table.InitCSVConfig(); }
    static inline const engine::ScriptOperation one{"GetConfig", engine::scriptMethod<&get>},
        all{"GetAllConfig", engine::scriptMethod<&getAll>}, again{"InitCSVConfig", engine::scriptMethod<&readAgain>};
};

// A table with one class of rows. `Manager` is the derived class; its CONFIG_NAME is the name of the file.
template <class Manager, class Row>
class ConfigManager : public RowTable {
  public:
    using RowType = Row;

    static Manager& Instance() {
        (void)&ScriptedSingle<Manager>::registered;
        (void)&ScriptedTable<Manager, Row>::one;
        (void)&ScriptedTable<Manager, Row>::all;
        (void)&ScriptedTable<Manager, Row>::again;
        static Manager* instance = nullptr;
        if (!instance) {
            instance = new Manager;
            instance->InitCSVConfig();
        }
        return *instance;
    }

    // Returns null if there is no such row. When the table is read again, old rows stay valid but keep their old
    // values.
    const Row* GetConfig(int key) const { return static_cast<const Row*>(find(key)); }
    // Returns all rows in the order of the file.
    const std::vector<const Row*>& GetAllConfig() const { return m_all; }
    const char* TableName() const override { return Manager::CONFIG_NAME; }

  protected:
    ConfigManager()
        : RowTable(
              {Row::columns(), []() -> void* { return new Row; }, [](void* row) { delete static_cast<Row*>(row); }}) {}

  private:
    void take(const std::vector<const void*>& rows) override {
        m_all.clear();
        for (const void* row : rows) m_all.push_back(static_cast<const Row*>(row));
    }
    std::vector<const Row*> m_all;
};
