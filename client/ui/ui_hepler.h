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

// Helper functions for windows: URLs of icons, texts in the player's language, sizes and times, disabled buttons.
struct UIHepler {
    // Return the URL of an icon by an id of the design tables, or an empty text if the table doesn't have it.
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

    // Return the id, or the standard one if the table doesn't have it.
    static int CheckAvatarIconId(int avatarId);
    static int CheckAvatarFrameIconId(int avatarFrameId);
    static std::string GetAvatarIcon(int avatarId) { return GetItemSmallIcon(CheckAvatarIconId(avatarId)); }
    static std::string GetAvatarFrameIcon(int id) { return GetItemSmallIcon(CheckAvatarFrameIconId(id)); }
    // Shows the pictures in the loaders "headIcon" and "headFrame" of a button.
    static void SetAvatarAndFrame(engine::ui::Button* btn, int avatarId, int avatarFrameId);
    // Shows a badge ("red point") with a number, or hides it if the number is less than `from`.
    static void ShowRedPoint(engine::ui::Switch<> shown, engine::ui::Component* point, int count, int from = 1);

    // Returns the translation of an English text from the tables, or the English text if there is none.
    static std::string GetString(std::string_view key);
    // Returns the text with this id in the player's language, or the digits of the id if there is none.
    static std::string GetString(int id);
    static std::string CoinSourceText(ECoinSource source);

    static std::string GetUnitSizeByByte(int size);             // 1.50KB
    static std::array<int, 4> GetTimeFormatValue(int time);     // days, hours, minutes, seconds
    static std::string GetTimeStr(int time, int maxUnitCount);  // "1d 2h": at most so many units in a row

    // Opens a page in the browser. If the device has none, a tip shows the URL. Does nothing without a URL.
    static void OpenPage(const std::string& address);

    // Disables the button for some seconds, and counts them down in its text. `callBack` runs at the end.
    static void SetBtnClickRemainTime(engine::ui::Button* btn, engine::ui::TextField* txt, int time,
                                      std::function<void()> callBack);
    static void OneSecondUpdate();
    static void SetGTextFlash(engine::ui::TextField* text, bool isFlash);
};
