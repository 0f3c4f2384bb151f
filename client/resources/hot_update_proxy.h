#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/resources/local_bundles.h"
#include "engine/scene/routine.h"

// What the resource server announces.
struct HotUpdateModel {
    int TargetVersion = 0, policyVersion = 0;
    std::string ABMatchFilePath, ABFolderPath;  // addresses of the list of bundles and of their folder
    std::string ABMatchFileSignature;
    std::string FixPath, FixPatch, FixPatchMD5;  // folder of the script patches, and the archive with their list
    std::vector<ABFileData> ABFileDatas;         // those to fetch
};

// Brings the asset bundles up to date before the player can log in: copies those of a new app into the data folder,
// asks the resource server for its version, and fetches what differs. Bundles of a new version wait beside the old ones
// until all are there: players have one version or the other, whatever is lost and whenever the program ends. It always
// ends, soon when the network is slow; what has arrived by then is there at the next start.
//
// Whatever is passed on by others is believed for our signature alone: it covers the version file, which names that of
// the list and the hash of the patches, and these have the hashes of all files.
class HotUpdateProxy : public Singleton<HotUpdateProxy>, public IModleProx {
  public:
    std::optional<HotUpdateModel> updateData;  // none until the server has told its version
    bool updateEnd = false;
    bool hasChanged = false;  // other bundles serve since then
    std::string notice;       // what the player reads when new content has to wait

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
    engine::Routine CompareBundles(std::vector<ABFileData> files);
    void DownLoadAssetBundles();
    void DownLoadEnd();
    void TakeOver();
    void PutOff(const std::string& reason);
    int64_t arrived() const;
    void Report();
    bool crawls();

    std::string m_assetUrl;
    int64_t currsize = 0, maxSize = 0;  // bytes
    bool m_isRunning = false;
    bool isDownLoad = false;
    std::vector<ABFileData> m_failed;
    int m_rounds = 0;  // of downloads that are left
    double m_askedSince = 0;
    struct {
        double time = 0;
        int64_t bytes = 0;
    } m_measured;  // where the speed was last looked at
    engine::RoutineHandle m_waiting;
};
