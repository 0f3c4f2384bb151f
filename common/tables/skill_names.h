#pragma once

// Ids of the skills that have special code.
inline constexpr int stepBack = 30003, sharpTooth = 30004, secondHelping = 30005, muddle = 30006, hailOfCoals = 30012,
                     noonBell = 30014, looseRockets = 30015, bigWave = 30018, hotPanSwing = 30019, pricklyCoat = 30021,
                     tailwind = 30025, oldDebt = 30027, undertow = 30028, comeHere = 30030, lookingGlass = 30032,
                     eelWhip = 30033, slowClock = 30036, harvestGift = 30037, longFuse = 30038, oneGoodShot = 30039,
                     chainReaction = 30040, luckyStrike = 30042, smallStorm = 30043, oneMoreRound = 30044;

// Ids of the buffs that have special code. Many have the name of the skill that gives them.
namespace BuffId {
inline constexpr int frozen = 40001, bubble = 40007, freshMortar = 40009, noonBell = 40014, nettled = 40017,
                     strongTonic = 40020, pricklyCoat = 40021, brassUmbrella = 40023, hotIron = 40026, oldDebt = 40027,
                     hillHeart = 40029, notToday = 40031, lookingGlass = 40032, numb = 40033, leafShield = 40035,
                     slowClock = 40036, longFuse = 40038, stickyWeb = 40041, luckyStrike = 40042;
}
