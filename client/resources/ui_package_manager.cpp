/*
 * Connects the UI toolkit to the client and manages the UI packages. init() gives the toolkit its
 * loader class, sound handlers and component classes. AddHotUpdatePackage() loads a small first
 * set and AddPackages() the larger one, both through AddUIPackage(). LoadUIExXML() supplies the
 * texts of the current language, and the unload methods release packages and bundles.
 */
#include "client/resources/ui_package_manager.h"

#include "client/config/language_config.h"
#include "client/core/game_config.h"
#include "client/core/music_manager.h"
#include "client/resources/asset_bundle_manager.h"
#include "client/resources/resources_manager.h"
#include "engine/render/picture.h"
#include "engine/toolkit/button.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/root.h"
#include "ui_packages/binders.h"
#include "ui_packages/PublicBetaUI/PublicBetaUIBinder.h"

using engine::ui::Package;

void UIPackageManager::init() {
    // Loaders that the toolkit makes from now on are ResGloader objects, whose LoadExternal()
    // fetches pictures that belong to no package.
    ui::Loader::factory() = [] { return new ResGloader; };
    ui::Button::clickSound() = [] { MusicManager::inst().PlaySound("CLICK3newC"); };
    ui::Root::soundPlayer() = [](const std::string& name) { MusicManager::inst().PlaySound(name); };
    BindAll();
}

void UIPackageManager::BindAll() {
    bindAllPackages();
}

Package* UIPackageManager::AddUIPackage(const std::string& path) {
    return Package::add(path);
}

void UIPackageManager::AddHotUpdatePackage() {
    for (const char* name : {"LoadingUI", "MsgBoxUI", "AccountUI"}) AddPackages(name);
}

void UIPackageManager::AddPackages() {
    // LoadingUI and AccountUI may already be there from AddHotUpdatePackage(). Adding them again
    // just returns the loaded package.
    for (const char* name : {"common", "MainUI", "HeroUI", "ShopUI", "TaskUI", "AchieveUI", "BaseHomeUI", "SettingUI",
                             "Box", "BattleMainUI", "Guild", "Guide", "TalentUI", "LoadingUI", "MailUI", "ChallengeUI",
                             "ExpeditionUI", "FriendUI", "AccountUI"})
        AddPackages(name);
    // Preload the pictures of the main window while the loading screen is open.
    for (const char* name : {"common", "MainUI", "BattleMainUI", "headicon"}) engine::Pictures::preload(name);
}

void UIPackageManager::LoadUIExXML() {
    const languageconfig* language = languageconfigManager::Instance().GetConfig(GameConfig::LanguageId);
    // A language id without a table row falls back to "CN", which gives the path
    // "Config/CN_ui_string". If that file is missing, the strings stay as they are.
    const std::string patch = language ? language->patch : "CN";
    if (const auto xml = ResourcesManager::inst().LoadText("Config/" + patch + "_ui_string")) Package::setStrings(*xml);
}

void UIPackageManager::UnloadAllUIPackage() {
    // Remove the packages before the bundles, so that no registered package outlives the bundles
    // that are unloaded here.
    Package::removeAll();
    AssetBundleManager::inst().RemoveAllUIAssetBundle();
}

void UIPackageManager::UnloadUIPackageByName(const std::string& packagename) {
    // This releases the assets but doesn't remove the package itself, unlike UnloadAllUIPackage().
    // Unknown names are ignored.
    if (Package* package = Package::byName(packagename)) package->unloadAssets();
}

// Only scripts use this package.
OFFER(PublicBetaUIBinder::BindAll);
// Scripts learn only whether the package was loaded and don't receive the pointer.
OFFER_METHOD("UIPackageManager::AddUIPackage", [](UIPackageManager& packages, const std::string& path) {
    return packages.AddUIPackage(path) != nullptr;
});
