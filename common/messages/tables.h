#pragma once

#include "common/wire/message.h"

struct CG_Load_Csv_Rqst : Request<10088> {
    std::string fileNameList;  // the table names asked for, joined with "|"
    FIELDS(CG_Load_Csv_Rqst, fileNameList)
};

struct ConfigFileContent {
    std::string fileName;
    std::string fileContent;  // Base64 of the table's whole CSV file
    FIELDS(ConfigFileContent, fileName, fileContent)
};

struct GC_Load_Csv_Rspd : Reply<10089> {
    std::vector<ConfigFileContent> fileContentList;  // one entry per table sent
    FIELDS(GC_Load_Csv_Rspd, fileContentList)
};

struct ConfigFile {
    std::string fileName;  // table name as in the registry, without extension
    std::string fileMd5;   // MD5 of the server's copy, lower-case hexadecimal
    FIELDS(ConfigFile, fileName, fileMd5)
};

struct WorldParItem {
    int id = 0;  // world parameter id
    int value = 0;
    FIELDS(WorldParItem, id, value)
};
