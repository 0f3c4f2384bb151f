#pragma once

#include "engine/script/values.h"
#include "engine/toolkit/window.h"

// A window that a script defines by a table. The table's "package" and "uiname" name the content. Its optional
// functions OnInit, OnShown, OnHide, DoShowAnimation and DoHideAnimation receive the table. "window" and "contentPane"
// in the table are set to the window and its content. Without a table, CreatObject() fills the window.
class WindowBase : public ui::Window {
  public:
    explicit WindowBase(engine::ScriptValue table) : luaTable(std::move(table)) {}

    // Throws ScriptError if there is no such component. `package` is a path such as "UIRes/MsgBoxUI".
    void CreatObject(const std::string& package, const std::string& comname);
    // Stops calling the table's functions.
    void ClerLuaFunction();
    std::string Comname;  // component of the content

  protected:
    bool makeContent() override;
    void OnInit() override { Run("OnInit"); }
    void OnShown() override { Run("OnShown"); }
    void OnHide() override { Run("OnHide"); }
    // A script with its own animation must call OnShown and HideImmediately itself.
    void DoShowAnimation() override {
        if (!Run("DoShowAnimation")) OnShown();
    }
    void DoHideAnimation() override {
        if (!Run("DoHideAnimation")) HideImmediately();
    }

  private:
    // Returns false if the table has no such function, or if the function failed.
    bool Run(const char* hook);
    engine::ScriptValue luaTable;
    bool m_hasFunctions = true;
};
