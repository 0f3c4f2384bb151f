#pragma once

#include <string>

#include "client/core/singleton.h"

namespace engine::ui {
class Package;
}

// Makes the UI packages known to the toolkit, with the client's classes, image loader and click sound, and brings their
// texts in the player's language.
class UIPackageManager : public Singleton<UIPackageManager> {
  public:
    // `path` is "UIRes/" and the package's name. A known package is returned as it is.
    engine::ui::Package* AddUIPackage(const std::string& path);
    // The packages of the loading screen, the message boxes and the login.
    void AddHotUpdatePackage();
    void AddPackages();
    void AddPackages(const std::string& packname) { AddUIPackage("UIRes/" + packname); }
    void LoadUIExXML();
    void UnloadAllUIPackage();
    void UnloadUIPackageByName(const std::string& packagename);

  protected:
    void init() override;

  private:
    void BindAll();
};
