#pragma once

#include "engine/script/values.h"
#include "engine/toolkit/window.h"

// A window whose whole behaviour is a table of a script: "package" and "uiname" name its content, and it may have the
// functions OnInit, OnShown, OnHide, DoShowAnimation and DoHideAnimation, which get the table. The table gets the
// window as "window" and the content as "contentPane". Without a table it is empty until CreatObject fills it.
class WindowBase : public ui::Window {
  public:
    explicit WindowBase(engine::ScriptValue table) : luaTable(std::move(table)) {}

    // Throws ScriptError when there is no such component. The package is named by its path, "UIRes/MsgBoxUI".
    void CreatObject(const std::string& package, const std::string& comname);
    // The table's functions aren't called any more.
    void ClerLuaFunction();
    std::string Comname;  // of the content

  protected:
    bool makeContent() override;
    void OnInit() override { Run("OnInit"); }
    void OnShown() override { Run("OnShown"); }
    void OnHide() override { Run("OnHide"); }
    // With its own animation the script also says what follows.
    void DoShowAnimation() override {
        if (!Run("DoShowAnimation")) OnShown();
    }
    void DoHideAnimation() override {
        if (!Run("DoHideAnimation")) HideImmediately();
    }

  private:
    // False when the table has no such function, or when it failed.
    bool Run(const char* hook);
    engine::ScriptValue luaTable;
    bool m_hasFunctions = true;
};
