#pragma once

#include <string>
#include <vector>

#include "common/tables/column.h"

struct Forbiddenconfig {
    int ID = 0;
    std::string ForbidenWords;

    COLUMNS(Forbiddenconfig, COLUMN("id(k:u)", ID), COLUMN("forbiden_words(v:s)", ForbidenWords))
};

struct PhraseConfig {
    int id = 0;
    std::string phrase;

    COLUMNS(PhraseConfig, COLUMN("id(k:u)", id), COLUMN("phrase(v:s)", phrase))
};

struct tipsconfig {
    int ID = 0;
    std::string tips;

    COLUMNS(tipsconfig, COLUMN("ID(k:u)", ID), COLUMN("tips(v:s)", tips))
};
