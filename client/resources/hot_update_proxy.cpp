#include "client/resources/hot_update_proxy.h"

#include "client/config/text_id.h"
#include "client/core/build_settings.h"
#include "client/core/event_ctrl.h"
#include "client/core/file_utils.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/logger.h"
#include "client/resources/resources_manager.h"
#include "client/resources/vexor_downloader.h"
#include "engine/base/clock.h"
#include "engine/base/hash.h"
#include "engine/base/json.h"
#include "engine/files/files.h"
#include "engine/files/signature.h"

using engine::Json;

static const TextId progress = 13001, gettingReady = 13002, looking = 13003, comesLater = 13004, noRoom = 13005;

static void tell(const std::string& tips) {
    EventCtrl::inst().TriggerEach(GameEventType::CHANGE_HOTUPDATE_VIEW_TIPS, tips);
}

void HotUpdateProxy::CheckLocalData(const std::string& assetUrl) {
    if (m_isRunning || updateEnd) return;
    m_isRunning = true;
    m_assetUrl = assetUrl;
    const std::string packaged = ResourcesManager::inst().LoadText("AB_matching").value_or("");
    if (!packaged.empty() && GameConfig::UpdateVersion < GameConfig::BaseGameVersion)
        m_waiting = engine::startRoutine(CopyAB(packaged));
    else
        CheckHotUpdate();
}

engine::Routine HotUpdateProxy::CopyAB(std::string matchFileTxt) {
    tell(gettingReady);
    std::vector<ABFileData> files;
    engine::guarded("the app's own bundles", [&] { files = LocalBundles::read(matchFileTxt); });
    bool isWhole = !files.empty() && LocalBundles::hasRoom(files);
    for (size_t i = 0; isWhole && i < files.size(); ++i) {
        const std::string& name = files[i].FileName;
        const auto bytes = engine::Files::read(PathUtil::ASSET_BUNDLE_STREAMING() + name);
        if (!bytes) Logger::error("the app's own bundle " + name + " is missing");
        isWhole = !bytes || LocalBundles::save(name, *bytes);
        EventCtrl::inst().TriggerEvent(GameEventType::CHANGE_HOTUPDATE_VIEW_VALUE,
                                       100 * static_cast<double>(i + 1) / static_cast<double>(files.size()));
        co_await engine::NextFrame();
    }
    GameConfig::UpdateVersion = GameConfig::BaseGameVersion;
    if (isWhole)
        engine::guarded("the app's own bundles", [&] { LocalBundles::settle(files, GameConfig::BaseGameVersion); });
    CheckHotUpdate();
}

void HotUpdateProxy::CheckHotUpdate() {
    if (m_assetUrl.empty()) return HotUpdateEnd();
    Logger::info("CheckHotUpdate");
    tell(looking);
    m_askedSince = engine::Clock::sinceStart();
    DownLoadVersion();
}

// So long a text that tells what is new may keep the player waiting, in seconds without an answer.
constexpr double patience = 3;

void HotUpdateProxy::DownLoadVersion() {
    DownloadItem file;
    file.path = m_assetUrl + PathUtil::HOT_UPDATE_REMOTE() + "channel.txt";
    file.stall = patience;
    file.download_type = E_DOWNLOAD_TYPE::Text;
    file.callback = [this](const DownloadItem&, const Download& got) { DownLoadVersionFileSucceed(got.bytes); };
    file.failedCallback = [this](const DownloadItem& item, const std::string& error) {
        Logger::error(error + "  " + item.path);
        constexpr int notFound = 404;  // nothing is published for this app
        if (item.status == notFound || engine::Clock::sinceStart() > m_askedSince + 3 * patience) return HotUpdateEnd();
        m_waiting = engine::after(2, [this] { DownLoadVersion(); });
    };
    VexorDownloader::inst().addLoadTask(std::move(file));
    VexorDownloader::inst().downloadStart(nullptr);
}

static Json readObject(const std::string& text) {
    std::string fault;
    Json json = Json::parse(text, fault);
    if (!json.isObject()) throw std::runtime_error("the version file can't be read: " + fault);
    return json;
}

// What we signed for this channel and app. It doesn't know where it is served.
static std::string proven(const std::string& text) {
    const Json file = readObject(text);
    const Json *content = file.find("Signed"), *signature = file.find("Signature");
    std::string own = engine::fromBase64(content ? content->text() : "").value_or("");
    if (!signature || !engine::Signature::fits(own, signature->text(), BuildSettings::publishingKey))
        throw std::runtime_error("the version file isn't ours");
    const std::string place = PathUtil::HOT_UPDATE_REMOTE() + "\n";
    if (!own.starts_with(place)) throw std::runtime_error("the version file is another app's");
    own.erase(0, place.size());
    return own;
}

// `server` is where players ask. Nobody signed it, so it stands in the addresses alone.
static HotUpdateModel readVersion(const std::string& text, const std::string& server) {
    const Json json = readObject(text);
    const auto value = [&](const char* key) {
        const Json* found = json.find(key);
        return found ? *found : Json();
    };
    const auto address = [&](const char* key) {
        constexpr std::string_view place = "{server}";
        const std::string whole = value(key).text();
        return whole.starts_with(place) ? server + whole.substr(place.size()) : whole;
    };
    if (!value("TargetVersion").toInt()) throw std::runtime_error("the version file has no version");
    HotUpdateModel model;
    model.TargetVersion = *value("TargetVersion").toInt();
    model.policyVersion = value("Policy").toInt().value_or(GameConfig::PolicyVersio);
    model.ABFolderPath = address("ABFolderPath");
    model.ABMatchFilePath = address("ABMatchFilePath");
    model.ABMatchFileSignature = value("ABMatchFileSignature").text();
    model.FixPath = address("FixPath");
    model.FixPatch = value("FixPatch").text();
    const std::vector<std::string> pieces = Helper::StrToStrArray(model.FixPatch, '_');
    if (pieces.size() > 2) model.FixPatchMD5 = pieces[2];
    return model;
}

void HotUpdateProxy::DownLoadVersionFileSucceed(const std::string& text) {
    if (!engine::guarded("the update", [&] {
            const HotUpdateModel announced = readVersion(proven(text), m_assetUrl);
            LocalBundles::checkAge(announced.TargetVersion);
            updateData = announced;
        }))
        return HotUpdateEnd();
    if (GameConfig::UpdateVersion < updateData->TargetVersion)
        DonwLoadABMatchFile();
    else
        HotUpdateEnd();
}

void HotUpdateProxy::DonwLoadABMatchFile() {
    DownloadItem file;
    file.path = updateData->ABMatchFilePath;
    file.stall = patience;
    file.download_type = E_DOWNLOAD_TYPE::Text;
    file.callback = [this](const DownloadItem&, const Download& got) { DownLoadABMatchFileSucceed(got.bytes); };
    file.failedCallback = [this](const DownloadItem& item, const std::string& error) {
        Logger::error(error + " : " + item.path);
        PutOff(comesLater);
    };
    if (file.path.empty()) return PutOff(comesLater);
    VexorDownloader::inst().addLoadTask(std::move(file));
    VexorDownloader::inst().downloadStart(nullptr);
}

void HotUpdateProxy::DownLoadABMatchFileSucceed(const std::string& text) {
    std::vector<ABFileData> files;
    const auto read = [&] {
        if (!engine::Signature::fits(text, updateData->ABMatchFileSignature, BuildSettings::publishingKey))
            throw std::runtime_error("the list of bundles isn't ours");
        files = LocalBundles::read(text);
    };
    if (!engine::guarded("the update", read)) return PutOff(comesLater);
    if (!LocalBundles::await(text)) return PutOff(noRoom);
    m_waiting = engine::startRoutine(CompareBundles(std::move(files)));
}

engine::Routine HotUpdateProxy::CompareBundles(std::vector<ABFileData> files) {
    updateData->ABFileDatas.clear();
    maxSize = currsize = 0;
    int64_t looked = 0;
    for (const ABFileData& file : files) {
        constexpr int64_t aFrame = 4 << 20;  // as much as is looked through without a halt
        looked += file.Size;
        if (looked / aFrame > (looked - file.Size) / aFrame) co_await engine::NextFrame();
        if (LocalBundles::has(file)) continue;
        maxSize += file.Size;
        updateData->ABFileDatas.push_back(file);
    }
    m_rounds = 3;
    m_measured = {engine::Clock::sinceStart(), 0};
    if (!LocalBundles::hasRoom(updateData->ABFileDatas)) co_return PutOff(noRoom);
    DownLoadAssetBundles();
}

void HotUpdateProxy::DownLoadAssetBundles() {
    m_failed.clear();
    for (const ABFileData& file : updateData->ABFileDatas) {
        DownloadItem item;
        item.path = updateData->ABFolderPath + file.FileName;
        item.save_path = LocalBundles::waiting(file.FileName);
        item.md5 = file.Md5;
        item.size = file.Size;
        item.download_type = E_DOWNLOAD_TYPE::SelfAssetBundle;
        item.callback = [this](const DownloadItem& done, const Download&) {
            currsize += done.size;
            Report();
        };
        item.failedCallback = [this, file](const DownloadItem& failed, const std::string& error) {
            m_failed.push_back(file);
            Logger::error("pathUri = " + failed.path + " , errMsg = " + error);
        };
        VexorDownloader::inst().addLoadTask(std::move(item));
    }
    isDownLoad = true;
    VexorDownloader::inst().downloadStart([this] { DownLoadEnd(); });
}

void HotUpdateProxy::DownLoadEnd() {
    if (m_failed.empty()) return TakeOver();
    if (--m_rounds == 0) return PutOff(comesLater);
    updateData->ABFileDatas = m_failed;
    m_waiting = engine::after(2, [this] { DownLoadAssetBundles(); });
}

void HotUpdateProxy::TakeOver() {
    engine::guarded("the update", [&] { hasChanged = LocalBundles::takeOver(updateData->TargetVersion); });
    GameConfig::UpdateVersion = hasChanged ? updateData->TargetVersion : GameConfig::BaseGameVersion;
    if (!hasChanged) notice = noRoom;
    HotUpdateEnd();
}

void HotUpdateProxy::PutOff(const std::string& reason) {
    notice = reason;
    HotUpdateEnd();
}

int64_t HotUpdateProxy::arrived() const {
    return std::min(currsize + VexorDownloader::inst().GetCurrentUWRBytes(), maxSize);
}

void HotUpdateProxy::Report() {
    if (maxSize <= 0) return;
    EventCtrl::inst().TriggerEvent(GameEventType::CHANGE_HOTUPDATE_VIEW_VALUE,
                                   static_cast<double>(arrived()) / static_cast<double>(maxSize) * 100);
    tell(progress(Helper::GetUnitSizeByByte(arrived()), Helper::GetUnitSizeByByte(maxSize)));
}

void HotUpdateProxy::OnUpdate() {
    if (!isDownLoad) return;
    Report();
    if (!crawls()) return;
    Logger::error("the update is too slow to wait for");
    m_waiting.stop();
    VexorDownloader::inst().Stop();
    PutOff(comesLater);
}

// Nobody waits longer than this for the rest. What has arrived is kept for the next start.
bool HotUpdateProxy::crawls() {
    constexpr double longest = 300, span = 20;
    const double seconds = engine::Clock::sinceStart() - m_measured.time;
    if (seconds < span) return false;
    const double speed = static_cast<double>(arrived() - m_measured.bytes) / seconds;
    m_measured = {engine::Clock::sinceStart(), arrived()};
    return static_cast<double>(maxSize - arrived()) >= speed * longest;
}

void HotUpdateProxy::HotUpdateEnd() {
    m_isRunning = isDownLoad = false;
    updateEnd = true;
    if (updateData && !hasChanged && GameConfig::UpdateVersion >= updateData->TargetVersion)
        GameConfig::PolicyVersio = updateData->policyVersion;
    tell("");
    EventCtrl::inst().TriggerEach(GameEventType::EVENT_HOTUPDATE_END);
}
