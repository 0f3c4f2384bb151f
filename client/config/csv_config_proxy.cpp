/*
 * Keeps the managers of the design tables in a dictionary by name and brings them in line with the
 * server. After init has read the local copies, a ping reply leads to UpdateConfig, which compares
 * hashes and requests what differs. LoadCsvRspd then checks, saves and reads each received table.
 * EVENT_CSV_UPDATE reports the end of this, whether or not a download was needed. The world
 * parameters take a separate path, because their manager isn't in the dictionary.
 */
#include "client/config/csv_config_proxy.h"

#include "client/config/csv_helper.h"
#include "client/config/event_config.h"
#include "client/config/guide_config.h"
#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/config/language_config.h"
#include "client/config/rank_config.h"
#include "client/config/skill_config.h"
#include "client/config/string_config.h"
#include "client/config/task_config.h"
#include "client/config/text_config.h"
#include "client/config/world_par_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/file_utils.h"
#include "client/core/game_event_type.h"
#include "common/messages/server.h"
#include "engine/base/hash.h"
#include "engine/base/log.h"
#include "engine/files/files.h"

using engine::Log;

void CsvConfigProxy::init() {
    initAllCSVConfig();
}

// The first call of Instance reads a table, so building the array already loads all of them. The
// dictionary can hold plain pointers, because these managers are never deleted.
void CsvConfigProxy::initAllCSVConfig() {
    CsvConfigManagerBase* const all[] = {&AchieveconfigManager::Instance(),
                                         &BadgeconfigManager::Instance(),
                                         &BaseconfigManager::Instance(),
                                         &BuffconfigManager::Instance(),
                                         &ChestconfigManager::Instance(),
                                         &ForbiddenConfigManager::Instance(),
                                         &giftconfigManager::Instance(),
                                         &gloryroadconfigManager::Instance(),
                                         &GoldCarconfigManager::Instance(),
                                         &GuideBoardConfigManager::Instance(),
                                         &GuideconfigManager::Instance(),
                                         &HeadPortraitConfigManager::Instance(),
                                         &HeroconfigManager::Instance(),
                                         &ItemconfigManager::Instance(),
                                         &languageconfigManager::Instance(),
                                         &LevelUpconfigManager::Instance(),
                                         &RankconfigManager::Instance(),
                                         &ShopConfigManager::Instance(),
                                         &SkillInfoConfigManager::Instance(),
                                         &stringTableconfigManager::Instance(),
                                         &SystemLanguageConfigManager::Instance(),
                                         &TalentConfigManager::Instance(),
                                         &TaskconfigManager::Instance(),
                                         &tipsconfigManager::Instance(),
                                         &translationconfigManager::Instance(),
                                         &ExpeditionLevelUpConfigManager::Instance(),
                                         &ExpeditionRewardConfigManager::Instance(),
                                         &EventsBannerConfigManager::Instance(),
                                         &EventsConfigManger::Instance(),
                                         &TrialConfigManager::Instance(),
                                         &ActivityGiftConfigManager::Instance(),
                                         &ActivityTaskConfigManager::Instance()};
    for (CsvConfigManagerBase* table : all) csvDict[table->TableName()] = table;
    AddLanguages();
    // AddLanguages only creates the text tables, so they have to be read here.
    for (const auto& language : m_languages) language->InitCSVConfig();
}

// Adds an empty text table for each new language. The caller has to read it.
void CsvConfigProxy::AddLanguages() {
    // Each row's `patch` gives the name of a table: "en" becomes "en_str_mobile".
    for (const languageconfig* row : languageconfigManager::Instance().GetAllConfig()) {
        const std::string name = row->patch + "_str_mobile";
        // Skipping known names allows repeated calls: a later one adds only the languages that are
        // new.
        if (csvDict.contains(name)) continue;
        // m_languages owns the table and csvDict only points to it, so an entry may not leave
        // m_languages while its name is still in csvDict.
        m_languages.push_back(std::make_shared<StrConfigManager>(name));
        csvDict[name] = m_languages.back().get();
        ++m_generation;
    }
}

void CsvConfigProxy::AddListeners() {
    m_listening.to(this, &CsvConfigProxy::pingRspd);
    m_listening.to(this, &CsvConfigProxy::LoadCsvRspd);
}

// Uses find, because operator[] would add a null entry for an unknown name, and TableNames would
// then list it.
CsvConfigManagerBase* CsvConfigProxy::GetCfgManangerByName(const std::string& name) const {
    const auto found = csvDict.find(name);
    return found == csvDict.end() ? nullptr : found->second;
}

std::vector<std::string> CsvConfigProxy::TableNames() const {
    std::vector<std::string> names;
    for (const auto& [name, table] : csvDict) names.push_back(name);
    return names;
}

// Reads one table again from the local copies, without asking the server. Unknown names are
// ignored. The generation rises even if the reading failed, which costs no more than a needless
// rebuild of cached lookups.
void CsvConfigProxy::ReloadCsvFile(const std::string& name) {
    CsvConfigManagerBase* table = GetCfgManangerByName(name);
    if (!table) return;
    table->InitCSVConfig();
    ++m_generation;
}

void CsvConfigProxy::pingRspd(const GC_Ping_Rspd& reply) {
    // After a refused ping, no comparison takes place and no event is sent.
    if (reply.errorCode == 0) UpdateConfig(reply.configList);
}

void CsvConfigProxy::UpdateConfig(const std::vector<ConfigFile>& list) {
    // The list describes one comparison only. Names left from an earlier one would be requested
    // again.
    updateFlieList.clear();
    for (const ConfigFile& file : list) {
        const CsvConfigManagerBase* table = GetCfgManangerByName(file.fileName);
        // A name without a manager has no hash to compare, so it is requested each time the server
        // lists it. This includes worldpar_mobile.
        if (!table || table->md5 != file.fileMd5) updateFlieList.push_back(file.fileName);
    }
    // If nothing differs, no reply will follow, so the event has to be sent from here. Otherwise
    // LoadCsvRspd sends it.
    if (updateFlieList.empty())
        EventCtrl::inst().TriggerEvent(GameEventType::EVENT_CSV_UPDATE);
    else
        UpdateCsvRqst();
}

void CsvConfigProxy::UpdateCsvRqst() {
    CG_Load_Csv_Rqst request;
    // Joins the names with a bar and puts none before the first: "a" and "b" become "a|b".
    for (const std::string& name : updateFlieList)
        request.fileNameList += (request.fileNameList.empty() ? "" : "|") + name;
    // The request is repeated until LoadCsvRspd calls stop.
    m_tables.start(request);
}

void CsvConfigProxy::LoadCsvRspd(const GC_Load_Csv_Rspd& reply) {
    // Returns before stop, so after a refusal the request continues to be repeated.
    if (reply.errorCode != 0) return;
    for (const ConfigFileContent& file : reply.fileContentList) {
        // If a table is invalid, skip it and keep its current rows.
        try {
            SaveServerConfig(file.fileName, file.fileContent);
        } catch (const std::exception& error) {
            Log::warning("table " + file.fileName + " from the server is invalid and isn't used: " + error.what());
        }
    }
    // The world parameters are the only table without a built-in copy. Without their prices and limits nobody can play,
    // so keep requesting them.
    if (WorldParconfigManager::Instance().GetAllConfig().empty()) return;
    // This point is also reached if some tables were invalid. Those aren't requested again before
    // the next comparison in UpdateConfig, which still finds their old hash.
    m_tables.stop();
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_CSV_UPDATE);
}

// Decodes, checks, saves and applies one table, in this order. The checks throw before anything is
// written, so a refused table changes neither the disk nor the rows in memory.
void CsvConfigProxy::SaveServerConfig(const std::string& fileName, const std::string& fileContent) {
    const auto content = engine::fromBase64(fileContent);
    if (!content) throw std::runtime_error("its content isn't valid Base64");
    // The world parameters go straight to their own manager. None of the steps below apply to
    // them, so m_generation doesn't rise either.
    if (fileName == "worldpar_mobile") return WorldParconfigManager::Instance().InitConfigByStr(*content);
    // The name becomes part of a path, so it is checked before SavedPath is used for writing.
    if (!engine::Files::isSafeName(fileName)) throw std::runtime_error("its name can't be used as a file name");

    CsvConfigManagerBase* table = GetCfgManangerByName(fileName);
    std::string fault;
    // Checks before saving, because InitCSVConfig would otherwise find an invalid file at the next
    // start. A table without a manager can't be checked, since its columns aren't known here.
    if (table && !table->CheckText(*content, fault)) throw std::runtime_error(fault);
    // If the file can't be written, the new table is used until the game ends.
    FileUtils::saveFileCheckDir(*content, CSVHelper::SavedPath(fileName));
    // A table without a manager is only saved. CSVHelper::ReadConfigFromCSV can still read it by
    // name.
    if (!table) return;
    table->ReadText(*content);
    // Set only after ReadText has succeeded, so the hash belongs to the rows in use.
    table->md5 = FileUtils::GetStringMD5(*content);
    ++m_generation;
    // New rows may name languages that have no text table yet. Once they are in csvDict, a file
    // for them later in the same reply is checked and read, not just saved.
    if (fileName == "language_mobile") AddLanguages();
}
