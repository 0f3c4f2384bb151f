#pragma once

#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "client/core/singleton.h"
#include "common/tables/column.h"

// One design table: its rows by key, and the MD5 of the text they came from, by which the server knows whether it has a
// newer one.
class CsvConfigManagerBase {
  public:
    std::string md5;

    virtual ~CsvConfigManagerBase() = default;
    // Reads the table again: the server's saved copy if there is one, else the built-in one. What can't be read is
    // logged with file, row and column, and the table stays as it was.
    void InitCSVConfig();
    // Replaces the rows by those of a text. Throws std::runtime_error with row and column, and changes nothing then.
    virtual void ReadText(const std::string& text) = 0;
    // Whether a text could be read; the reason if not.
    virtual bool CheckText(const std::string& text, std::string& fault) const = 0;
    virtual const char* TableName() const = 0;
};

// A table of rows, whatever their class: everything that needn't know it is compiled once.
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
    // The new rows, in the order of the file.
    virtual void take(const std::vector<const void*>& rows) = 0;
    // Builds further look-ups after the rows have changed.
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
    std::vector<std::vector<OwnedRow>> m_old;  // others may hold rows of these
};

// Lets scripts read a table by its manager's name: HeroconfigManager:GetConfig(20001).power_base.
template <class Manager, class Row>
struct ScriptedTable {
    static const Row* get(const Manager& table, int key) { return table.GetConfig(key); }
    static const std::vector<const Row*>& getAll(const Manager& table) { return table.GetAllConfig(); }
    static void readAgain(Manager& table) { table.InitCSVConfig(); }
    static inline const engine::ScriptOperation one{"GetConfig", engine::scriptMethod<&get>},
        all{"GetAllConfig", engine::scriptMethod<&getAll>}, again{"InitCSVConfig", engine::scriptMethod<&readAgain>};
};

// The table of one row class; `Manager` is the class that derives from this and names the file in CONFIG_NAME.
template <class Manager, class Row>
class ConfigManager : public RowTable {
  public:
    using RowType = Row;

    static Manager& Instance() {
        (void)&ScriptedSingle<Manager>::known;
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

    // Null without such a row. Rows stay valid when the table is read again, with their old values.
    const Row* GetConfig(int key) const { return static_cast<const Row*>(find(key)); }
    // In the order of the file.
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
