/*
 * Brings the bundles up to date at the start of the game, one step calling the next.
 * CheckLocalData may first copy the app's own bundles; then the version file, the list of bundles
 * and the missing bundles are downloaded in turn, and TakeOver installs them together. Steps that
 * span time leave their timer or routine in m_waiting, while OnUpdate reports progress and can
 * break off a slow download. Success, failure and postponement all end in HotUpdateEnd, whose
 * event lets the script patches follow.
 */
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

static const TextId progress = 13001, gettingReady = 13002, lookingForUpdate = 13003, comesLater = 13004,
                    noRoom = 13005;

static void showTips(const std::string& tips) {
    EventCtrl::inst().TriggerEach(GameEventType::CHANGE_HOTUPDATE_VIEW_TIPS, tips);
}

// Runs once: calls during or after an update return at once. The app's bundles are copied if the
// installed version is older than the app, for example 120 under 130.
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

// Takes the list by value, because the routine goes on in later frames, when the caller's string
// is gone. An unreadable list leaves no files, which counts as incomplete and skips the loop.
engine::Routine HotUpdateProxy::CopyAB(std::string matchFileTxt) {
    showTips(gettingReady);
    std::vector<ABFileData> files;
    engine::tryOrLog("the app's own bundles", [&] { files = LocalBundles::parseList(matchFileTxt); });
    bool isComplete = !files.empty() && LocalBundles::hasRoom(files);
    for (size_t i = 0; isComplete && i < files.size(); ++i) {
        const std::string& name = files[i].FileName;
        const auto bytes = engine::Files::read(PathUtil::ASSET_BUNDLE_STREAMING() + name);
        if (!bytes) Logger::error("the app's own bundle " + name + " is missing");
        // A bundle missing from the app doesn't stop the copy, but one that can't be saved does.
        isComplete = !bytes || LocalBundles::saveBundle(name, *bytes);
        EventCtrl::inst().TriggerEvent(GameEventType::CHANGE_HOTUPDATE_VIEW_VALUE,
                                       100 * static_cast<double>(i + 1) / static_cast<double>(files.size()));
        // One bundle per frame lets the progress be drawn: the second of eight files shows 25.
        co_await engine::NextFrame();
    }
    // Set even after a failed copy. With equal versions AssetBundleManager reads the bundles
    // inside the app, so the game can still run; only a complete copy is committed.
    GameConfig::UpdateVersion = GameConfig::BaseGameVersion;
    if (isComplete)
        engine::tryOrLog("the app's own bundles",
                         [&] { LocalBundles::commitVersion(files, GameConfig::BaseGameVersion); });
    CheckHotUpdate();
}

void HotUpdateProxy::CheckHotUpdate() {
    if (m_assetUrl.empty()) return HotUpdateEnd();
    Logger::info("CheckHotUpdate");
    showTips(lookingForUpdate);
    // Taken here and not in DownLoadVersion, so that all retries share one time limit.
    m_askedSince = engine::Clock::sinceStart();
    DownLoadVersion();
}

// A request for a version file or a list of bundles fails after this many seconds without data.
constexpr double requestTimeout = 3;

void HotUpdateProxy::DownLoadVersion() {
    DownloadItem file;
    file.path = m_assetUrl + PathUtil::HOT_UPDATE_REMOTE() + "channel.txt";
    file.stall = requestTimeout;
    file.download_type = E_DOWNLOAD_TYPE::Text;
    file.callback = [this](const DownloadItem&, const Download& got) { DownLoadVersionFileSucceed(got.bytes); };
    file.failedCallback = [this](const DownloadItem& item, const std::string& error) {
        Logger::error(error + "  " + item.path);
        constexpr int notFound = 404;  // nothing is published for this app
        // Retries stop at the first failure more than 9 seconds after the first request. If each
        // request fails after 3 seconds, failures come at 3, 8 and 13 seconds, and the third ends
        // the update. updateData then stays empty, so no new patches are fetched either.
        if (item.status == notFound || engine::Clock::sinceStart() > m_askedSince + 3 * requestTimeout)
            return HotUpdateEnd();
        m_waiting = engine::runAfter(2, [this] { DownLoadVersion(); });
    };
    VexorDownloader::inst().addLoadTask(std::move(file));
    VexorDownloader::inst().downloadStart(nullptr);
}

static Json parseObject(const std::string& text) {
    std::string fault;
    Json json = Json::parse(text, fault);
    if (!json.isObject()) throw std::runtime_error("the version file can't be read: " + fault);
    return json;
}

// Returns the content of the version file. Throws if we haven't signed it for this channel and app.
static std::string verifiedContent(const std::string& text) {
    // The outer object holds the content as Base64 under "Signed". The signature covers the
    // decoded bytes, so nothing in them is read before it has been verified.
    const Json file = parseObject(text);
    const Json *content = file.find("Signed"), *signature = file.find("Signature");
    std::string signedText = engine::fromBase64(content ? content->text() : "").value_or("");
    if (!signature || !engine::Signature::verify(signedText, signature->text(), BuildSettings::publishingKey))
        throw std::runtime_error("the version file has no valid signature");
    // The signed text begins with a line that names the channel's folder. Without this test, a
    // correctly signed file of another channel would be accepted. The line is removed afterwards,
    // because the rest must be plain JSON.
    const std::string channelLine = PathUtil::HOT_UPDATE_REMOTE() + "\n";
    if (!signedText.starts_with(channelLine))
        throw std::runtime_error("the version file belongs to another app or channel");
    signedText.erase(0, channelLine.size());
    return signedText;
}

// Reads the content of the version file. Its addresses may contain "{server}", which stands for `server`, the address
// that the file comes from. That address isn't signed, so nothing else uses it.
static HotUpdateModel readVersion(const std::string& text, const std::string& server) {
    const Json json = parseObject(text);
    const auto value = [&](const char* key) {
        const Json* found = json.find(key);
        return found ? *found : Json();
    };
    const auto address = [&](const char* key) {
        constexpr std::string_view placeholder = "{server}";
        const std::string url = value(key).text();
        // With the server "S/", "{server}ab/" becomes "S/ab/". An address without the placeholder
        // at its start is used as it is.
        return url.starts_with(placeholder) ? server + url.substr(placeholder.size()) : url;
    };
    if (!value("TargetVersion").toInt()) throw std::runtime_error("the version file has no TargetVersion");
    HotUpdateModel model;
    model.TargetVersion = *value("TargetVersion").toInt();
    // Without a policy in the file, the current one stays.
    model.policyVersion = value("Policy").toInt().value_or(GameConfig::PolicyVersio);
    model.ABFolderPath = address("ABFolderPath");
    model.ABMatchFilePath = address("ABMatchFilePath");
    model.ABMatchFileSignature = value("ABMatchFileSignature").text();
    model.FixPath = address("FixPath");
    model.FixPatch = value("FixPatch").text();
    const std::vector<std::string> pieces = Helper::StrToStrArray(model.FixPatch, '_');
    // The archive's MD5 is the third piece of its name: "a_b_c" gives "c". As the name is part of
    // the signed content, the signature covers this hash too.
    if (pieces.size() > 2) model.FixPatchMD5 = pieces[2];
    return model;
}

void HotUpdateProxy::DownLoadVersionFileSucceed(const std::string& text) {
    if (!engine::tryOrLog("the update", [&] {
            const HotUpdateModel offered = readVersion(verifiedContent(text), m_assetUrl);
            LocalBundles::checkVersion(offered.TargetVersion);
            // Assigned last, so a file that fails any check leaves updateData empty.
            updateData = offered;
        }))
        return HotUpdateEnd();
    if (GameConfig::UpdateVersion < updateData->TargetVersion)
        DonwLoadABMatchFile();
    else
        HotUpdateEnd();
}

// Unlike the version file, the list is requested only once; a failure postpones the update.
void HotUpdateProxy::DonwLoadABMatchFile() {
    DownloadItem file;
    file.path = updateData->ABMatchFilePath;
    file.stall = requestTimeout;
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
        // Verified before parsing, because the names, sizes and hashes in this list decide what is
        // downloaded and how it is checked.
        if (!engine::Signature::verify(text, updateData->ABMatchFileSignature, BuildSettings::publishingKey))
            throw std::runtime_error("the list of bundles has no valid signature");
        files = LocalBundles::parseList(text);
    };
    if (!engine::tryOrLog("the update", read)) return PutOff(comesLater);
    if (!LocalBundles::saveNextList(text)) return PutOff(noRoom);
    m_waiting = engine::startRoutine(CompareBundles(std::move(files)));
}

// Finds out which bundles are missing and adds up their sizes. updateData->ABFileDatas becomes the
// list of work still to do, and DownLoadEnd takes it as complete when it is empty.
engine::Routine HotUpdateProxy::CompareBundles(std::vector<ABFileData> files) {
    updateData->ABFileDatas.clear();
    maxSize = currsize = 0;
    int64_t checkedBytes = 0;
    for (const ABFileData& file : files) {
        constexpr int64_t bytesPerFrame = 4 << 20;  // compared in one frame
        checkedBytes += file.Size;
        // Waits a frame whenever the running total crosses a multiple of 4 MiB. Two files of 3 MiB
        // give totals of 3 and 6, so the wait comes before the second is compared.
        if (checkedBytes / bytesPerFrame > (checkedBytes - file.Size) / bytesPerFrame) co_await engine::NextFrame();
        if (LocalBundles::hasBundle(file)) continue;
        maxSize += file.Size;
        updateData->ABFileDatas.push_back(file);
    }
    m_rounds = 3;
    m_measured = {engine::Clock::sinceStart(), 0};
    if (!LocalBundles::hasRoom(updateData->ABFileDatas)) co_return PutOff(noRoom);
    DownLoadAssetBundles();
}

void HotUpdateProxy::DownLoadAssetBundles() {
    for (const ABFileData& file : updateData->ABFileDatas) {
        DownloadItem item;
        item.path = updateData->ABFolderPath + file.FileName;
        item.save_path = LocalBundles::downloadPath(file.FileName);
        item.md5 = file.Md5;
        item.size = file.Size;
        item.download_type = E_DOWNLOAD_TYPE::SelfAssetBundle;
        // Captures the file by value, because its entry is erased from the list here. A failed
        // file keeps its entry, so the next round requests just those that are left.
        item.callback = [this, file](const DownloadItem&, const Download&) {
            currsize += file.Size;
            std::erase(updateData->ABFileDatas, file);
        };
        item.failedCallback = [](const DownloadItem& failed, const std::string& error) {
            Logger::error("pathUri = " + failed.path + " , errMsg = " + error);
        };
        VexorDownloader::inst().addLoadTask(std::move(item));
    }
    // From here on OnUpdate shows progress and measures the speed.
    isDownLoad = true;
    VexorDownloader::inst().downloadStart([this] { DownLoadEnd(); });
}

void HotUpdateProxy::DownLoadEnd() {
    if (updateData->ABFileDatas.empty()) return TakeOver();
    // m_rounds starts at 3, so the third round that leaves files missing postpones the update.
    if (--m_rounds == 0) return PutOff(comesLater);
    m_waiting = engine::runAfter(2, [this] { DownLoadAssetBundles(); });
}

// Installs only when all bundles have arrived. If that fails, the version falls back to the app's
// own, which makes AssetBundleManager ignore the data folder instead of reading a mixture of
// bundles.
void HotUpdateProxy::TakeOver() {
    engine::tryOrLog("the update", [&] { hasChanged = LocalBundles::installDownloads(updateData->TargetVersion); });
    GameConfig::UpdateVersion = hasChanged ? updateData->TargetVersion : GameConfig::BaseGameVersion;
    if (!hasChanged) notice = noRoom;
    HotUpdateEnd();
}

void HotUpdateProxy::PutOff(const std::string& reason) {
    notice = reason;
    HotUpdateEnd();
}

int64_t HotUpdateProxy::arrived() const {
    // Adds the downloader's current bytes to the finished files. The cap keeps the progress from
    // passing 100 percent.
    return std::min(currsize + VexorDownloader::inst().GetCurrentUWRBytes(), maxSize);
}

void HotUpdateProxy::OnUpdate() {
    // Also guards the division below, as maxSize is 0 if no bundle is missing.
    if (!isDownLoad || maxSize == 0) return;
    EventCtrl::inst().TriggerEvent(GameEventType::CHANGE_HOTUPDATE_VIEW_VALUE,
                                   static_cast<double>(arrived()) / static_cast<double>(maxSize) * 100);
    showTips(progress(Helper::GetUnitSizeByByte(arrived()), Helper::GetUnitSizeByByte(maxSize)));
    if (!isTooSlow()) return;
    Logger::error("the update downloads too slowly and is postponed to the next start");
    // Between two rounds a timer is pending, which would start the next round after the downloader
    // has been stopped.
    m_waiting.stop();
    VexorDownloader::inst().Stop();
    PutOff(comesLater);
}

// Returns whether the rest of the download would take more than five minutes at the current speed.
bool HotUpdateProxy::isTooSlow() {
    constexpr double maxSeconds = 300, interval = 20;
    const double seconds = engine::Clock::sinceStart() - m_measured.time;
    if (seconds < interval) return false;
    const double speed = static_cast<double>(arrived() - m_measured.bytes) / seconds;
    m_measured = {engine::Clock::sinceStart(), arrived()};
    return static_cast<double>(maxSize - arrived()) >= speed * maxSeconds;
}

void HotUpdateProxy::HotUpdateEnd() {
    m_isRunning = isDownLoad = false;
    updateEnd = true;
    // The new policy version applies only if the player already had the offered version. After an
    // installation or a postponement in this run, the old one stays.
    if (updateData && !hasChanged && GameConfig::UpdateVersion >= updateData->TargetVersion)
        GameConfig::PolicyVersio = updateData->policyVersion;
    showTips("");
    // Comes last, because GameHotFixProxy compares updateData with UpdateVersion when it receives
    // this event, so both must be final.
    EventCtrl::inst().TriggerEach(GameEventType::EVENT_HOTUPDATE_END);
}
