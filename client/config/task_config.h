/*
 * Makes the tables of tasks, achievements, activities and expeditions available through the
 * functions of ConfigManager, without searches of their own. Each class passes its row type to the
 * template and names its table in CONFIG_NAME.
 */
#pragma once

#include "client/config/config_manager.h"
#include "common/tables/task_rows.h"

/* The class passes itself as the first argument, so each manager has a base class of its own and
   shares no static members with the others. */
class TaskconfigManager : public ConfigManager<TaskconfigManager, taskConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "task_mobile";
};

class AchieveconfigManager : public ConfigManager<AchieveconfigManager, AchieveConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "achievement_mobile";
};

class ActivityTaskConfigManager : public ConfigManager<ActivityTaskConfigManager, ActivityTaskConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "activitytask_mobile";
};

class ActivityGiftConfigManager : public ConfigManager<ActivityGiftConfigManager, ActivityGiftConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "activitygift_mobile";
};

class ExpeditionRewardConfigManager : public ConfigManager<ExpeditionRewardConfigManager, ExpeditionRewardConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "expeditionreward_mobile";
};

class ExpeditionLevelUpConfigManager : public ConfigManager<ExpeditionLevelUpConfigManager, ExpeditionLevelUpConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "expeditionlevelup_mobile";
};
