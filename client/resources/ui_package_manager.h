#pragma once

#include <string>

#include "client/core/singleton.h"

namespace engine::ui {
class Package;
}

// Loads the UI packages, and sets up the UI toolkit: the client's component classes, image loader and click sound.
class UIPackageManager : public Singleton<UIPackageManager> {
  public:
    // Loads a package, or returns it if it is already loaded. `path` is "UIRes/" and the package's name.
    engine::ui::Package* AddUIPackage(const std::string& path);
    // Loads the packages of the loading screen, the message boxes and the login.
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
