/*
 * Checks audio sources in game time, and the sound that reaches a device. SDL's disk driver writes
 * the mixed samples to a path where a plain AudioTest has nothing, so its sounds run without a
 * device. SoundServerTest moves a pipe to that path and reads it like a sound server. The test
 * sounds consist of equal samples, so a single sample from the pipe tells the sum of the volumes
 * that are playing.
 */
#include "engine/audio/audio.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <SDL.h>
#include <SDL_mixer.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <thread>

#include "tests/engine/engine_test.h"

using engine::AudioClip;
using engine::AudioLog;
using engine::AudioSource;
using engine::Node;

namespace {

class AudioTest : public EngineTest {
  protected:
    // Writes a sound of one second, whose samples all have the same value: 16 bits, mono, 8000 samples a second.
    void writeSound(const std::string& name, int16_t sample) {
        // Writes the lowest byte first, as wave files need it: 8000 is 0x1F40 and becomes the
        // bytes 40 1F.
        const auto littleEndian = [](uint32_t value, int bytes) {
            std::string text;
            for (int i = 0; i < bytes; ++i) text += static_cast<char>(value >> 8 * i);
            return text;
        };
        std::string samples;
        for (int i = 0; i < 8000; ++i) samples += littleEndian(static_cast<uint16_t>(sample), 2);
        // 8000 samples of two bytes are 16000 bytes. The first size counts everything after
        // itself: 36 bytes of headers and the samples.
        engine::Files::write(folder + "/content/sounds/" + name + ".wav",
                             "RIFF" + littleEndian(36 + 16000, 4) + "WAVEfmt " + littleEndian(16, 4) +
                                 littleEndian(1, 2) + littleEndian(1, 2) + littleEndian(8000, 4) +
                                 littleEndian(16000, 4) + littleEndian(2, 2) + littleEndian(16, 2) + "data" +
                                 littleEndian(16000, 4) + samples);
    }
    AudioTest() {
        // SDL writes all sounds into this pipe. Only SoundServerTest creates it, so other tests run without a device.
        setenv("SDL_AUDIODRIVER", "disk", 1);
        // SDL reads these variables when it opens the device, so they must be set before the first
        // sound.
        setenv("SDL_DISKAUDIOFILE", (serverFolder + "/pipe").c_str(), 1);
        engine::Files::createFolders(folder + "/content/sounds");
        writeSound("beep", 0);
        // The log is static, so it would still hold the sounds of earlier tests.
        AudioLog::clear();
    }
    static AudioSource* makeSource(bool loop = false, const std::string& name = "beep") {
        auto* source = Node::create("sound")->addBehaviour<AudioSource>();
        // The name has another folder than the file, which is content/sounds/beep.wav; load has to
        // find it all the same.
        source->clip = AudioClip::load("Musics/" + name);
        source->loop = loop;
        return source;
    }

    // The process id keeps test programs that run at the same time apart.
    inline static const std::string serverFolder = "/tmp/engine_sound_" + std::to_string(getpid());
};

TEST_F(AudioTest, ASoundPlaysForItsLengthInGameTime) {
    AudioSource* sound = makeSource();
    ASSERT_TRUE(sound->clip);
    EXPECT_NEAR(sound->clip->length(), 1, 0.01);
    sound->play();
    runFrames(6);
    EXPECT_TRUE(sound->isPlaying());
    sound->pause();
    EXPECT_FALSE(sound->isPlaying());
    // These frames must not count: the sound of one second still plays after 6 + 2 frames and is
    // over after 6 + 2 + 4.
    runFrames(20);
    sound->play();
    runFrames(2);
    EXPECT_TRUE(sound->isPlaying()) << "a paused sound must continue where it stopped";
    runFrames(4);
    EXPECT_FALSE(sound->isPlaying());
    // Continuing after a pause must not be logged as a second sound.
    EXPECT_EQ(AudioLog::played(), std::vector<std::string>{"beep"});
}

TEST_F(AudioTest, ALoopPlaysUntilItsNodeIsHidden) {
    AudioSource* sound = makeSource(true);
    sound->play();
    runFrames(50);
    EXPECT_TRUE(sound->isPlaying());
    sound->node()->setActive(false);
    EXPECT_FALSE(sound->isPlaying());
    sound->play();
    EXPECT_FALSE(sound->isPlaying()) << "a hidden node must not start a sound";
}

TEST_F(AudioTest, AMissingOrBrokenFilePlaysNothingAndIsLoggedOnce) {
    engine::Files::write(folder + "/content/sounds/broken.wav", "RIFF rubbish");
    for (const char* name : {"Musics/missing", "Musics/broken"}) {
        log.clear();
        AudioSource* sound = makeSource();
        sound->clip = AudioClip::load(name);
        EXPECT_FALSE(sound->clip);
        sound->play();
        EXPECT_FALSE(sound->isPlaying());
        // Cuts off "Musics/", which has seven characters.
        EXPECT_TRUE(hasLogged(std::string(name).substr(7)));
        log.clear();
        AudioClip::load(name);
        EXPECT_EQ(log, "");
    }
}

// Plays on a sound server that the test starts and stops. It reads the pipe into which SDL writes. Before the first
// start, there is no device. After a stop, the server doesn't respond.
class SoundServerTest : public AudioTest {
  protected:
    SoundServerTest() {
        // The pipe is created outside the path that SDL knows, so there is no device until
        // startServer moves the folder.
        engine::Files::createFolders(folder + "/server");
        mkfifo((folder + "/server/pipe").c_str(), 0600);
        writeSound("tone", loud);
    }
    ~SoundServerTest() override {
        stopServer();
        std::filesystem::remove_all(serverFolder);
    }

    void startServer() {
        // Only the first start moves the folder. Later the source no longer exists, so rename
        // fails without effect and the pipe is just opened again.
        std::rename((folder + "/server").c_str(), serverFolder.c_str());
        // Without O_NONBLOCK, open would wait for a writer, and reading an empty pipe would block
        // the frames that have to fill it.
        m_pipe = open((serverFolder + "/pipe").c_str(), O_RDONLY | O_NONBLOCK);
    }
    void stopServer() {
        // Without a reader, SDL's next write to the pipe fails, and that is how it notices the
        // loss of the device.
        if (m_pipe >= 0) close(m_pipe);
        // Makes a further call harmless, such as the one in the destructor after a test that has
        // stopped the server.
        m_pipe = -1;
    }
    static AudioSource* play(float volume) {
        // A loop can't end by itself, however long a test waits. It counts as playing even if
        // there is no device.
        AudioSource* music = makeSource(true, "tone");
        music->setVolume(volume);
        music->play();
        EXPECT_TRUE(music->isPlaying());
        return music;
    }
    // Lets frames pass until the condition is true. SDL works in real time, so this also waits a little in each frame.
    // The limit is only reached if the condition never becomes true.
    static bool waitUntil(const std::function<bool()>& condition) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
        while (!condition()) {
            if (std::chrono::steady_clock::now() > end) return false;
            runFrames(1);
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        return true;
    }
    // Gives the game time for several searches.
    static void runWithoutDevice() {
        for (int frame = 0; frame < 100; ++frame) {
            runFrames(1);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    // Waits until the sum of all sounds has this volume.
    bool hears(float volume) {
        return waitUntil([&] {
            int16_t samples[4096]{};
            // Each try also removes older samples from the pipe, so the newer sound is reached
            // after a few frames. The result is 0 or -1 if there is nothing to read.
            const ssize_t size = read(m_pipe, samples, sizeof samples);
            constexpr int tolerance = 50;
            // The size is in bytes and a sample has two, so this is the last and newest sample. A
            // volume of 0.25 must give about 0.25 * 8000 = 2000.
            return size > 1 && std::abs(samples[size / 2 - 1] - static_cast<int>(volume * loud)) < tolerance;
        });
    }

  private:
    // Low enough for the limiter, which leaves even 9000 unchanged, so samples stay proportional
    // up to volume 1.
    static constexpr int16_t loud = 8000;
    int m_pipe = -1;
};

TEST_F(SoundServerTest, MusicPlaysAsSoonAsThereIsADevice) {
    AudioSource* first = play(0.25f);
    runWithoutDevice();
    startServer();
    ASSERT_TRUE(hears(0.25f));

    // An older event would end the wait below at once, so it must go before the server stops.
    SDL_FlushEvent(SDL_AUDIODEVICEREMOVED);
    stopServer();
    ASSERT_TRUE(waitUntil([] { return SDL_HasEvent(SDL_AUDIODEVICEREMOVED); }));
    play(0.5f);
    runWithoutDevice();
    startServer();
    // 0.25 + 0.5: the first sound must come back on the new device without another call of play.
    EXPECT_TRUE(hears(0.75f)) << "both must play";
    first->stop();
    EXPECT_TRUE(hears(0.5f));
    // The repeated searches for a device must not fill the log.
    EXPECT_LE(std::ranges::count(log, '\n'), 1) << log;
}

TEST_F(SoundServerTest, ManySoundsPlayAtOnce) {
    startServer();
    std::vector<AudioSource*> all{play(1)};
    ASSERT_TRUE(hears(1));
    while (all.size() < 100) all.push_back(play(0.5f));
    // -1 counts the playing channels of the whole mixer.
    EXPECT_EQ(Mix_Playing(-1), 100);
    all[0]->stop();
    EXPECT_FALSE(all[0]->isPlaying());
    EXPECT_TRUE(all[2]->isPlaying());
}

TEST_F(SoundServerTest, AStoppedSoundFreesItsVoice) {
    startServer();
    enum { Plays, IsMuted, IsPaused };
    for (const int state : {Plays, IsMuted, IsPaused}) {
        AudioSource* sound = play(1);
        ASSERT_TRUE(hears(1)) << state;
        if (state == IsMuted) sound->setVolume(0);
        if (state == IsPaused) sound->pause();
        sound->stop();
        // The sound is a loop, so its channel only becomes free if stop ends it, even when it is
        // muted or paused.
        EXPECT_TRUE(waitUntil([] { return Mix_Playing(-1) == 0; })) << state;
    }
}

// The sum of two loud sounds can be twice as large as a sample may be.
TEST_F(AudioTest, LimiterCompressesLoudSumsInsteadOfClipping) {
    constexpr int full = 32767;
    for (const int ordinary : {0, 1, -1, 9000, -22000}) EXPECT_EQ(engine::AudioOutput::limit(ordinary), ordinary);
    // Each step must raise the result, up to nearly twice the largest sample. Clipping would give
    // the same value for all sums above 32767.
    for (int sample = 0; sample < 2 * full - 2000; sample += 500) {
        EXPECT_GT(engine::AudioOutput::limit(sample + 500), engine::AudioOutput::limit(sample)) << sample;
        EXPECT_EQ(engine::AudioOutput::limit(-sample), -engine::AudioOutput::limit(sample));
    }
}

}  // namespace
