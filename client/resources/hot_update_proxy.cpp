#include "client/resources/hot_update_proxy.h"

#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/file_utils.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/logger.h"
#include "client/resources/resources_manager.h"
#include "client/resources/vexor_downloader.h"
#include "engine/base/clock.h"
#include "engine/base/json.h"
#include "engine/files/archive.h"
#include "engine/files/files.h"

using engine::Json;

static const TextId progress = 13001;

static void setVersion(int version) {
    GameConfig::UpdateVersion = version;
    storedUpdateVersion.set(version);
}

void HotUpdateProxy::CheckLocalData(const std::string& assetUrl) {
    if (m_waiting.isRunning() || isDownLoad) return;
    m_assetUrl = assetUrl;
    const std::string packaged = ResourcesManager::inst().LoadText("AB_matching").value_or("");
    if (!packaged.empty() && GameConfig::UpdateVersion < GameConfig::BaseGameVersion)
        m_waiting = engine::startRoutine(CopyAB(packaged));
    else
        CheckHotUpdate();
}

// The names of a list that may be files below the folder of bundles, with what the list says of them.
static std::vector<ABFileData> readList(const std::string& text) {
    std::string fault;
    const Json list = Json::parse(text, fault);
    if (!list.isObject()) throw std::runtime_error("the list of bundles can't be read: " + fault);
    std::vector<ABFileData> files;
    for (const auto& [name, about] : list.members()) {
        const Json *size = about.find("size"), *md5 = about.find("md5");
        if (!engine::staysInside(name))
            engine::Log::error("the list of bundles names a file outside its folder: " + name);
        else if (size && md5 && size->toInt() && !md5->text().empty())
            files.push_back({name, *size->toInt(), md5->text()});
        else
            engine::Log::error("the list of bundles has no size or md5 for " + name);
    }
    return files;
}

engine::Routine HotUpdateProxy::CopyAB(std::string matchFileTxt) {
    std::vector<ABFileData> files;
    engine::guarded("the app's own bundles", [&] { files = readList(matchFileTxt); });
    double copied = 0;
    for (const ABFileData& file : files) {
        const auto bytes = engine::Files::read(PathUtil::ASSET_BUNDLE_STREAMING() + file.FileName);
        if (!bytes || !FileUtils::saveFileCheckDir(*bytes, PathUtil::ASSET_BUNDLE_LOCAL() + file.FileName))
            Logger::error("the app's own bundle " + file.FileName + " can't be copied");
        EventCtrl::inst().TriggerEvent(GameEventType::CHANGE_HOTUPDATE_VIEW_VALUE,
                                       ++copied / static_cast<double>(files.size()) * 100);
        co_await engine::NextFrame();
    }
    setVersion(GameConfig::BaseGameVersion);
    CheckHotUpdate();
}

void HotUpdateProxy::CheckHotUpdate() {
    if (m_assetUrl.empty()) return HotUpdateEnd();
    Logger::info("CheckHotUpdate");
    m_askedSince = engine::Clock::sinceStart();
    DownLoadVersion();
}

void HotUpdateProxy::DownLoadVersion() {
    DownloadItem file;
    file.path = m_assetUrl + PathUtil::HOT_UPDATE_REMOTE() + "channel.txt";
    file.callback = [this](const DownloadItem&, const std::string& text) { DownLoadVersionFileSucceed(text); };
    file.failedCallback = [this](const DownloadItem& item, const std::string& error) {
        Logger::error(error + "  " + item.path);
        // The player may well play without what is new.
        constexpr double patience = 10;
        if (engine::Clock::sinceStart() > m_askedSince + patience) return HotUpdateEnd();
        m_waiting = engine::after(2, [this] { DownLoadVersion(); });
    };
    VexorDownloader::inst().addLoadTask(std::move(file));
    VexorDownloader::inst().downloadStart(nullptr);
}

static HotUpdateModel readVersion(const std::string& text) {
    std::string fault;
    const Json json = Json::parse(text, fault);
    if (!json.isObject()) throw std::runtime_error("the version file can't be read: " + fault);
    const auto value = [&](const char* key) {
        const Json* found = json.find(key);
        return found ? *found : Json();
    };
    if (!value("TargetVersion").toInt()) throw std::runtime_error("the version file has no version");
    HotUpdateModel model;
    model.TargetVersion = *value("TargetVersion").toInt();
    model.policyVersion = value("Policy").toInt().value_or(GameConfig::PolicyVersio);
    model.ABFolderPath = value("ABFolderPath").text();
    model.ABMatchFilePath = value("ABMatchFilePath").text();
    model.FixPath = value("FixPath").text();
    model.FixPatch = value("FixPatch").text();
    const std::vector<std::string> pieces = Helper::StrToStrArray(model.FixPatch, '_');
    if (pieces.size() > 2) model.FixPatchMD5 = pieces[2];
    return model;
}

void HotUpdateProxy::DownLoadVersionFileSucceed(const std::string& text) {
    if (!engine::guarded("the update", [&] { updateData = readVersion(text); })) return HotUpdateEnd();
    if (GameConfig::UpdateVersion < updateData->TargetVersion)
        DonwLoadABMatchFile();
    else
        HotUpdateEnd();
}

void HotUpdateProxy::DonwLoadABMatchFile() {
    m_isWhole = false;
    DownloadItem file;
    file.path = updateData->ABMatchFilePath;
    file.callback = [this](const DownloadItem&, const std::string& text) { DownLoadABMatchFileSucceed(text); };
    file.failedCallback = [this](const DownloadItem& item, const std::string& error) {
        Logger::error(error + " : " + item.path);
        HotUpdateEnd();
    };
    if (file.path.empty()) return HotUpdateEnd();
    VexorDownloader::inst().addLoadTask(std::move(file));
    VexorDownloader::inst().downloadStart(nullptr);
}

void HotUpdateProxy::DownLoadABMatchFileSucceed(const std::string& text) {
    std::vector<ABFileData> files;
    if (!engine::guarded("the update", [&] { files = readList(text); })) return HotUpdateEnd();
    m_isWhole = true;
    FileUtils::saveFileCheckDir(text, PathUtil::ASSET_BUNDLE_LOCAL() + "AB_matching.txt");
    updateData->ABFileDatas.clear();
    maxSize = currsize = 0;
    for (const ABFileData& file : files) {
        const std::string local = PathUtil::ASSET_BUNDLE_LOCAL() + file.FileName;
        if (FileUtils::checkFile(local) && FileUtils::GetFileHash(local) == file.Md5) continue;
        maxSize += file.Size;
        updateData->ABFileDatas.push_back(file);
    }
    DownLoadAssetBundles();
}

void HotUpdateProxy::DownLoadAssetBundles() {
    if (updateData->ABFileDatas.empty()) return HotUpdateEnd();
    for (const ABFileData& file : updateData->ABFileDatas) {
        DownloadItem item;
        item.path = updateData->ABFolderPath + file.FileName;
        item.save_path = PathUtil::ASSET_BUNDLE_LOCAL() + file.FileName;
        item.md5 = file.Md5;
        item.size = file.Size;
        item.callback = [this](const DownloadItem& done, const std::string&) {
            currsize += done.size;
            OnUpdate();
        };
        item.failedCallback = [this](const DownloadItem& failed, const std::string& error) {
            m_isWhole = false;
            Logger::error("pathUri = " + failed.path + " , errMsg = " + error);
        };
        VexorDownloader::inst().addLoadTask(std::move(item));
    }
    isDownLoad = true;
    VexorDownloader::inst().downloadStart([this] { HotUpdateEnd(); });
}

void HotUpdateProxy::OnUpdate() {
    if (!isDownLoad || maxSize <= 0) return;
    const int64_t done = std::min(currsize + VexorDownloader::inst().GetCurrentUWRBytes(), maxSize);
    EventCtrl& bus = EventCtrl::inst();
    bus.TriggerEvent(GameEventType::CHANGE_HOTUPDATE_VIEW_VALUE,
                     static_cast<double>(done) / static_cast<double>(maxSize) * 100);
    bus.TriggerEvent(GameEventType::CHANGE_HOTUPDATE_VIEW_TIPS,
                     progress(Helper::GetUnitSizeByByte(done), Helper::GetUnitSizeByByte(maxSize)));
}

void HotUpdateProxy::HotUpdateEnd() {
    isDownLoad = false;
    updateEnd = true;
    if (updateData && GameConfig::UpdateVersion < updateData->TargetVersion) {
        // What did arrive serves already; the rest is asked for again at the next start.
        GameConfig::UpdateVersion = updateData->TargetVersion;
        if (m_isWhole) storedUpdateVersion.set(updateData->TargetVersion);
    } else if (updateData) {
        GameConfig::PolicyVersio = updateData->policyVersion;
    }
    EventCtrl& bus = EventCtrl::inst();
    bus.TriggerEach(GameEventType::CHANGE_HOTUPDATE_VIEW_TIPS, "");
    bus.TriggerEach(GameEventType::EVENT_HOTUPDATE_END);
}
