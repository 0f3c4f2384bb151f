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

// What a path stands for.
enum class ResType { sprite = 1, text = 2, prefab = 4, UIIcon = 8, Music = 16, XML = 32, Lua = 64, Info = 128 };

// One load in the background. Once `isRight`, `asset` is final; it is empty when nothing stands at the path.
struct LoadParm {
    using CallBack = std::function<void(LoadParm&)>;

    ResType type = ResType::prefab;
    std::string fullPath;
    bool isRight = false;
    std::shared_ptr<const engine::Picture> picture;  // sprite, UIIcon
    std::optional<std::string> text;                 // the others
    std::vector<CallBack> onLoaded;
};

// The one place that turns a resource path into an asset: at once, or in the background with a callback from the frame
// step. What was loaded in the background stays known for the whole run.
class ResourcesManager : public SingletonMono<ResourcesManager> {
  public:
    std::optional<std::string> LoadText(const std::string& path);
    std::shared_ptr<const engine::Picture> LoadPicture(const std::string& path);
    // A path that was loaded before calls back at once; requests for one that is loading join it.
    void LoadResAsync(const std::string& path, ResType type, LoadParm::CallBack loaded);

  protected:
    void update() override;

  private:
    std::map<std::string, std::unique_ptr<LoadParm>> _PrefabTable;
    std::deque<std::unique_ptr<LoadParm>> LoaderList;
};

// Fetches UI pictures that are no package items: their addresses are paths below "Textures/".
class ResGloader : public ui::Loader {
  protected:
    void LoadExternal() override;

  private:
    void ResLoadCallback(const LoadParm& param);
};
