#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>

#include "engine/toolkit/controller.h"

namespace engine::ui {
class Button;
class TextField;
class Widget;
}  // namespace engine::ui

enum class ECoinSource;

// Small functions that almost every window uses: addresses of icons, display texts in the player's language, sizes and
// durations as texts, cool-downs on buttons.
struct UIHepler {
    // Picture addresses by ids of the design tables; empty without a row.
    static std::string GetRnakIcon(int level);
    static std::string GetMainRankIcon(int rank);
    static std::string GetPathById(int itemId);
    static std::string GetItemSmallIcon(int itemId);
    static std::string GetItemBigIcon(int itemId);
    static std::string GetChestOpenIcon(int itemId);
    static std::string GetHeroBannerIcon(int itemId);
    static std::string GetShopIcon(int shopId);
    static std::string GetChestModelPath(int chestId);
    static std::string GetSkillIconPath(int skillId);  // 0 to 4: the plain piece of that colour
    static std::string GetGuildBadgePath(std::string_view id);
    static std::string GetTalentIcon(int id);
    static std::string GetPowerIcon(int power);
    static std::string CoinSourceIcon(ECoinSource source);

    // The id, or the standard one when the table doesn't have it.
    static int CheckAvatarIconId(int avatarId);
    static int CheckAvatarFrameIconId(int avatarFrameId);
    static std::string GetAvatarIcon(int avatarId) { return GetItemSmallIcon(CheckAvatarIconId(avatarId)); }
    static std::string GetAvatarFrameIcon(int id) { return GetItemSmallIcon(CheckAvatarFrameIconId(id)); }
    // Into the loaders "headIcon" and "headFrame" of an avatar button.
    static void SetAvatarAndFrame(engine::ui::Button* btn, int avatarId, int avatarFrameId);
    // The number of news on a red point, which shows from so many on.
    static void ShowRedPoint(engine::ui::Switch<> shown, engine::ui::Component* point, int count, int from = 1);

    // A source text of the tables in the player's language; the text itself where there is no translation.
    static std::string GetString(std::string_view key);
    // A display text by id; the id's digits where there is none.
    static std::string GetString(int id);
    static std::string CoinSourceText(ECoinSource source);

    static std::string GetUnitSizeByByte(int size);             // 1.50KB
    static std::array<int, 4> GetTimeFormatValue(int time);     // days, hours, minutes, seconds
    static std::string GetTimeStr(int time, int maxUnitCount);  // "1d 2h": at most so many units in a row

    // Opens a page in the browser. On a device that can't, the player reads where it is.
    static void OpenPage(const std::string& address);

    // Disables the button and counts the seconds down on its text.
    static void SetBtnClickRemainTime(engine::ui::Button* btn, engine::ui::TextField* txt, int time,
                                      std::function<void()> callBack);
    static void OneSecondUpdate();
    static void SetGTextFlash(engine::ui::TextField* text, bool isFlash);
};
