#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "engine/files/preference.h"
#include "engine/scene/routine.h"

struct DownloadItem;

// The version of the bundles in the data folder.
inline constexpr engine::Preference<int> storedUpdateVersion{"UpdateVersion"};

struct ABFileData {
    std::string FileName;  // the bundle's key
    int Size = 0;
    std::string Md5;
};

// What the resource server announces.
struct HotUpdateModel {
    int TargetVersion = 0, policyVersion = 0;
    std::string ABMatchFilePath, ABFolderPath;   // addresses of the list of bundles and of their folder
    std::string FixPath, FixPatch, FixPatchMD5;  // folder of the script patches, and the archive with their list
    std::vector<ABFileData> ABFileDatas;
};

// Brings the asset bundles up to date before the player can log in: copies those of a new app into the data folder,
// asks the resource server for its version, and fetches what differs. It always ends; what failed is fetched at the
// next start.
class HotUpdateProxy : public Singleton<HotUpdateProxy>, public IModleProx {
  public:
    std::optional<HotUpdateModel> updateData;  // none until the server has told its version
    bool updateEnd = false;

    void OnEnter() override {}
    void OnUpdate() override;
    void Forget() override {}  // bundles are for all players
    // `assetUrl` is the resource server's; empty when there is none.
    void CheckLocalData(const std::string& assetUrl);
    void HotUpdateEnd();

  private:
    engine::Routine CopyAB(std::string matchFileTxt);
    void CheckHotUpdate();
    void DownLoadVersion();
    void DownLoadVersionFileSucceed(const std::string& text);
    void DonwLoadABMatchFile();
    void DownLoadABMatchFileSucceed(const std::string& text);
    void DownLoadAssetBundles();

    std::string m_assetUrl;
    int64_t currsize = 0, maxSize = 0;  // bytes
    bool isDownLoad = false;
    bool m_isWhole = true;  // everything that was wanted has arrived
    double m_askedSince = 0;
    engine::RoutineHandle m_waiting;
};
