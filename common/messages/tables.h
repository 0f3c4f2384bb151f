#pragma once

#include "common/wire/message.h"

// Requests design tables that have changed on the server.
struct CG_Load_Csv_Rqst : Request<10088, Repeated::Ignored> {
    std::string fileNameList;  // such as "hero_mobile|skill_mobile"
    FIELDS(CG_Load_Csv_Rqst, fileNameList)
};

struct ConfigFileContent {
    std::string fileName;
    std::string fileContent;  // the CSV file in Base64
    FIELDS(ConfigFileContent, fileName, fileContent)
};

struct GC_Load_Csv_Rspd : Reply<10089> {
    std::vector<ConfigFileContent> fileContentList;
    FIELDS(GC_Load_Csv_Rspd, fileContentList)
};

struct ConfigFile {
    std::string fileName;  // without the extension
    std::string fileMd5;   // MD5 of the server's file, in lower-case hexadecimal digits
    FIELDS(ConfigFile, fileName, fileMd5)
};

// A value from worldpar_mobile.csv. Its id is a Parameter.
struct WorldParItem {
    int id = 0;
    int value = 0;
    FIELDS(WorldParItem, id, value)
};
