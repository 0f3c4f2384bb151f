#pragma once

// Steps of the guide's main line from which, or up to which, features behave otherwise. guide_mobile.csv says what each
// one shows.
namespace GuideStep {

constexpr int first = 1;
constexpr int firstBlowAtABase = 4;
constexpr int heroIsStrong = 6;
constexpr int lastOfOpening = 8;  // of the fight that runs on the device
constexpr int openingIsWon = 9;   // its results are the same for everybody
constexpr int secondFight = 10;   // the first one on the server
constexpr int powerCounts = 15;   // the line shows how strong its hero becomes
constexpr int nameYourself = 16;
constexpr int isNamed = 17;
constexpr int firstSkill = 19;         // a line brings one
constexpr int lobby = 21;              // fights are free
constexpr int lastDealtLine = 25;      // the server shows a line
constexpr int lastGuidedLine = 26;     // other lines aren't taken
constexpr int lastOfSecondFight = 27;  // its pieces come from a table
constexpr int lastGuidedTurn = 28;
constexpr int toTheHeroes = 30;
constexpr int firstLevel = 32;  // a hero rises

}  // namespace GuideStep
