#pragma once

// Steps of the main tutorial at which other code changes its behaviour. guide_mobile.csv describes each step.
namespace GuideStep {

constexpr int first = 1;
constexpr int firstHitOnBase = 4;
constexpr int strongHero = 6;
constexpr int lastOfOpening = 8;  // last step of the first fight, which runs without the server
constexpr int openingIsWon = 9;   // the first fight is won; its results are the same for everybody
constexpr int secondFight = 10;   // the first one on the server
constexpr int powerShown = 15;    // from here on, the number beside a line includes the hero's power
constexpr int chooseName = 16;
constexpr int nameChosen = 17;
constexpr int firstSkill = 19;         // the first line that gives a skill
constexpr int lobby = 21;              // the player may start fights
constexpr int lastSuggestedLine = 25;  // the last line that the server suggests
constexpr int lastGuidedLine = 26;     // up to here, only the suggested line is accepted
constexpr int lastOfSecondFight = 27;  // the pieces of this fight come from a table
constexpr int lastGuidedTurn = 28;
constexpr int openHeroes = 30;
constexpr int firstLevel = 32;  // the player levels up a hero

}  // namespace GuideStep
