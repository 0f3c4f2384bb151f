/*
 * Turns the command line into ClientOptions, starts the client and runs frames until the engine
 * loop reports that it is quitting. The exit code is 2 for a bad argument, 1 if the client fails
 * to start, and 0 after a normal end.
 */
#include <cstdio>
#include <cstring>
#include <string>

#include "client/app/client.h"
#include "engine/base/loop.h"
#include "engine/files/files.h"

int main(int count, char** arguments) {
    ClientOptions options;
    options.isHotFixLua = true;
    for (int i = 1; i < count; ++i) {
        const std::string name = arguments[i];
        const char* value = i + 1 < count ? arguments[i + 1] : "";
        if (name == "--log") {
            options.log = true;
        } else if (name == "--save-log") {
            options.saveLog = true;
        } else if (name == "--debug-input") {
            options.debugInput = true;
        } else if (name == "--packaged") {
            engine::Files::setContentFolder(engine::Files::contentFolder() + "/../packaged/app");
            options.isAssetBundle = true;
        } else if (name == "--gate" && *value) {
            options.gate = value;
            // Skips the value, which the next pass would otherwise take for an option and reject.
            ++i;
        } else if (name == "--size" && std::sscanf(value, "%dx%d", &options.width, &options.height) == 2) {
            // Needs both numbers: "800x" yields only one, so it ends at the usage text.
            options.growsOnLargeScreens = false;
            ++i;
        } else {
            std::fprintf(stderr,
                         "usage: halfboard [--gate URL] [--size WIDTHxHEIGHT] [--log] [--save-log] [--debug-input] "
                         "[--packaged]\n");
            return 2;
        }
    }
    Client client;
    if (!client.start(options)) return 1;
    while (!engine::Loop::isQuitting()) engine::Loop::frame();
    return 0;
}
