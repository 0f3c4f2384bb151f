#pragma once

#include <string>
#include <vector>

#include "common/tables/column.h"

// A row of forbidenWords_mobile.csv: a word that names and chats must not contain.
struct Forbiddenconfig {
    int ID = 0;
    std::string ForbidenWords;

    COLUMNS(Forbiddenconfig, COLUMN("id(k:u)", ID), COLUMN("forbiden_words(v:s)", ForbidenWords))
};

// A row of phrase_mobile.csv: a text that players can send during a fight.
struct PhraseConfig {
    int id = 0;
    std::string phrase;

    COLUMNS(PhraseConfig, COLUMN("id(k:u)", id), COLUMN("phrase(v:s)", phrase))
};

// A row of tips_mobile.csv: a tip that is shown during the search for a rival.
struct tipsconfig {
    int ID = 0;
    std::string tips;

    COLUMNS(tipsconfig, COLUMN("ID(k:u)", ID), COLUMN("tips(v:s)", tips))
};
