#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "client/core/singleton.h"
#include "engine/toolkit/loader.h"

namespace engine {
struct Picture;
}

// The kind of asset at a path.
enum class ResType { sprite = 1, text = 2, prefab = 4, UIIcon = 8, Music = 16, XML = 32, Lua = 64, Info = 128 };

// A load in the background. Once it `isRight`, `picture` or `text` holds the asset, or is empty if there is none.
struct LoadParm {
    using CallBack = std::function<void(LoadParm&)>;

    ResType type = ResType::prefab;
    std::string fullPath;
    bool isRight = false;
    std::shared_ptr<const engine::Picture> picture;  // for sprite and UIIcon
    std::optional<std::string> text;                 // for all other types
    std::vector<CallBack> onLoaded;
};

// Loads assets by their paths, immediately or in the background. Keeps what was loaded in the background for the whole
// run.
class ResourcesManager : public SingletonMono<ResourcesManager> {
  public:
    std::optional<std::string> LoadText(const std::string& path);
    std::shared_ptr<const engine::Picture> LoadPicture(const std::string& path);
    // Calls `loaded` immediately if the asset was loaded before, or else from update() when it is ready.
    void LoadResAsync(const std::string& path, ResType type, LoadParm::CallBack loaded);

  protected:
    void update() override;

  private:
    std::map<std::string, std::unique_ptr<LoadParm>> _PrefabTable;
    std::deque<std::unique_ptr<LoadParm>> LoaderList;
};

// Loads UI pictures that belong to no package. Their URLs are paths below "Textures/".
class ResGloader : public ui::Loader {
  protected:
    void LoadExternal() override;

  private:
    void ResLoadCallback(const LoadParm& param);
};
