#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/resources/local_bundles.h"
#include "engine/scene/routine.h"

// An update that the resource server offers.
struct HotUpdateModel {
    int TargetVersion = 0, policyVersion = 0;
    std::string ABMatchFilePath, ABFolderPath;  // addresses of the list of bundles and of their folder
    std::string ABMatchFileSignature;
    std::string FixPath, FixPatch, FixPatchMD5;  // folder of the script patches, and the archive with their list
    std::vector<ABFileData> ABFileDatas;         // the bundles that are still to download
};

// Updates the asset bundles before the player can log in: copies the bundles of a new app into the data folder, asks
// the resource server for its version, and downloads the bundles that differ. They replace the old ones only when all
// have arrived, so an interrupted update never mixes two versions. If the network is slow, the update ends early, and
// goes on at the next start.
//
// An update needs this project's signature, whoever delivers it. Signed are the version file and the list of bundles.
// The version file also has the hash of the list of patches, and the two lists have the hashes of all files.
class HotUpdateProxy : public Singleton<HotUpdateProxy>, public IModleProx {
  public:
    std::optional<HotUpdateModel> updateData;  // empty until a valid version file has arrived
    bool updateEnd = false;
    bool hasChanged = false;  // this run has installed new bundles
    std::string notice;       // tells the player why new content has to wait; usually empty

    void OnEnter() override {}
    void OnUpdate() override;
    void Forget() override {}  // bundles don't depend on the player
    // Starts the update. `assetUrl` is the address of the resource server, or empty if there is none.
    void CheckLocalData(const std::string& assetUrl);
    void HotUpdateEnd();

  private:
    engine::Routine CopyAB(std::string matchFileTxt);
    void CheckHotUpdate();
    void DownLoadVersion();
    void DownLoadVersionFileSucceed(const std::string& text);
    void DonwLoadABMatchFile();
    void DownLoadABMatchFileSucceed(const std::string& text);
    engine::Routine CompareBundles(std::vector<ABFileData> files);
    void DownLoadAssetBundles();
    void DownLoadEnd();
    void TakeOver();
    void PutOff(const std::string& reason);
    int64_t arrived() const;
    bool isTooSlow();

    std::string m_assetUrl;
    int64_t currsize = 0, maxSize = 0;  // bytes downloaded, and bytes in all
    bool m_isRunning = false;
    bool isDownLoad = false;
    int m_rounds = 0;  // rounds of downloads that are left
    double m_askedSince = 0;
    struct {
        double time = 0;
        int64_t bytes = 0;
    } m_measured;  // time in seconds and bytes downloaded when the speed was last measured
    engine::RoutineHandle m_waiting;
};
