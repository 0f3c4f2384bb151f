#pragma once

// Skills and buffs that the code treats in a way of their own, by the ids of their tables.
inline constexpr int stepBack = 30003, sharpTooth = 30004, secondHelping = 30005, muddle = 30006, hailOfCoals = 30012,
                     noonBell = 30014, looseRockets = 30015, bigWave = 30018, hotPanSwing = 30019, pricklyCoat = 30021,
                     tailwind = 30025, oldDebt = 30027, undertow = 30028, comeHere = 30030, lookingGlass = 30032,
                     eelWhip = 30033, slowClock = 30036, longFuse = 30038, oneGoodShot = 30039, chainReaction = 30040,
                     luckyStrike = 30042, smallStorm = 30043, oneMoreRound = 30044;

inline constexpr int coldSnap = 40001, bubble = 40007, mossPoultice = 40009, tonic = 40020, image = 40032,
                     underTheBranches = 40035;
