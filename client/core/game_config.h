#pragma once

#include <string>

// Settings of the whole program. They are set at the start, from the build's settings and the stored preferences.
struct GameConfig {
    static constexpr int uiDesignWitch = 1080;
    static constexpr int uiDesignHeight = 1920;
    static constexpr int BaseGameVersion = 2108260100;
    static constexpr int DefaultLanguageId = 10001;

    static inline int UpdateVersion = 0;
    static inline int PolicyVersio = BaseGameVersion;
    static inline int LuaHotFixVersion = BaseGameVersion;
    static inline std::string ServerVersion;
    static inline int GameStartCount = 0;
    static inline int LanguageId = DefaultLanguageId;
    static inline std::string CurrencySign = "￥";
    static inline std::string Channel_Name = "GOOGLE";
    static inline bool m_IsGuide = false;
    static inline bool m_IsAIBattle = false;
    static inline bool m_OpenGMInput = false;
    static inline bool m_IsAssetBundle = false;  // assets come from bundles, and scripts must be signed
    static inline bool m_IsHotFixLua = false;    // scripts may patch the game
    static inline bool m_PowerOpen = true;       // costly effects are on
    static inline bool m_PolicyLogin = false;    // the player still has to accept the privacy policy
};
