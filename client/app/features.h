/*
 * Names the feature classes as lists of types, from which features.cpp generates its code at
 * compile time. For AllModels and AllControllers, SystemRegistry stores a pointer to each class's
 * single instance and appends its update call to the shared list m_steps. AllPatched is
 * independent of them: RegistryTSingleHotFix walks it to install script patches, and GameManager
 * calls that when patches arrive. A class may therefore appear in AllPatched alone, as
 * LocalplayLogic and NetPlayLogic do, and then gets no update call from here. The includes are
 * needed because the generated code uses the members of every listed class.
 */
#pragma once

#include "client/account/account_prox.h"
#include "client/account/account_sys.h"
#include "client/account/game_ad_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/app/error_log_report_sys.h"
#include "client/battle/board/play_logic.h"
#include "client/battle/playback/skill_base.h"
#include "client/config/csv_config_proxy.h"
#include "client/expedition/expedition_proxy.h"
#include "client/expedition/expedition_sys.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guide/guide_sys.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/heroes/talent_proxy.h"
#include "client/heroes/talent_sys.h"
#include "client/lobby/base_home_sys.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/gate_proxy.h"
#include "client/net/server_event_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/resources/game_hot_fix_proxy.h"
#include "client/resources/hot_update_proxy.h"
#include "client/rewards/item_proxy.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/social/friend_proxy.h"
#include "client/social/friend_sys.h"
#include "client/social/mail_proxy.h"
#include "client/social/mail_sys.h"
#include "client/tasks/achieve_data_porx.h"
#include "client/tasks/activity_task_proxy.h"
#include "client/tasks/task_data_prox.h"
#include "client/tasks/task_sys.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/loading_sys.h"

// Carries a list of classes and holds no data. A function that takes a Features<T...> parameter
// gets the classes by deduction from an empty value such as AllModels(), and then repeats an
// expression for each of them in the listed order.
template <class... T>
struct Features {};

// Every feature of the client, in the order in which they start, update and receive replies. Add a new one at the end
// of its list, unless it must receive a reply before others do.
using AllModels = Features<GateProxy, CsvConfigProxy, AccountProx, ItemProxy, heroProxy, gameDataPorx, TaskDataProx,
                           ShopProxy, OpenBoxProxy, BattleMainProxy, AchieveDataPorx, GuildProxy, PvpDataProxy,
                           TalentProxy, HotUpdateProxy, GameHotFixProxy, ActivityProxy, ServerEventProxy, MailProxy,
                           ExpeditionProxy, FriendProxy, ActivityTaskProxy, SkillBase>;
using AllControllers = Features<AccountSys, ShopSys, BattleMainSys, HeroSys, TaskSys, GuildSys, GuideSys, TalentSys,
                                LoadingSys, BaseHomeSys, GameAdManager, ErrorLogReportSys, ActivitySys, MailSys,
                                ExpeditionSys, FriendSys, AutoPopViewSys>;
// The classes for which script patches are installed at the start, in this order.
using AllPatched =
    Features<GuildProxy, heroProxy, PvpDataProxy, ShopProxy, ExpeditionProxy, ActivityTaskProxy, BattleMainProxy,
             ActivityProxy, MailProxy, GuideSys, SkillBase, BattleMainSys, ActivitySys, GuildSys, HeroSys, TaskSys,
             MailSys, AccountSys, AutoPopViewSys, LocalplayLogic, NetPlayLogic>;
