#include "engine/audio/audio.h"

#include "tests/engine/engine_test.h"

using engine::AudioClip;
using engine::AudioLog;
using engine::AudioSource;
using engine::Node;

namespace {

class AudioTest : public EngineTest {
  protected:
    AudioTest() {
        setenv("SDL_AUDIODRIVER", "dummy", 1);
        engine::Files::createFolders(folder + "/content/sounds");
        // One second of silence: 16 bits, mono, 8000 samples a second.
        const auto littleEndian = [](uint32_t value, int bytes) {
            std::string text;
            for (int i = 0; i < bytes; ++i) text += static_cast<char>(value >> 8 * i);
            return text;
        };
        engine::Files::write(folder + "/content/sounds/beep.wav",
                             "RIFF" + littleEndian(36 + 16000, 4) + "WAVEfmt " + littleEndian(16, 4) +
                                 littleEndian(1, 2) + littleEndian(1, 2) + littleEndian(8000, 4) +
                                 littleEndian(16000, 4) + littleEndian(2, 2) + littleEndian(16, 2) + "data" +
                                 littleEndian(16000, 4) + std::string(16000, '\0'));
        AudioLog::clear();
    }
    static AudioSource* makeSource(bool loop = false) {
        auto* source = Node::create("sound")->addBehaviour<AudioSource>();
        source->clip = AudioClip::load("Musics/beep");
        source->loop = loop;
        return source;
    }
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
    runFrames(20);
    sound->play();
    runFrames(2);
    EXPECT_TRUE(sound->isPlaying()) << "a paused sound must continue where it stopped";
    runFrames(4);
    EXPECT_FALSE(sound->isPlaying());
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

TEST_F(AudioTest, ManySoundsPlayAtOnce) {
    std::vector<AudioSource*> all;
    for (int i = 0; i < 100; ++i) (all.emplace_back(makeSource(i % 2 == 0)))->play();
    for (AudioSource* one : all) {
        one->setVolume(0.5f);
        EXPECT_TRUE(one->isPlaying());
    }
    all[0]->stop();
    EXPECT_FALSE(all[0]->isPlaying());
    EXPECT_TRUE(all[2]->isPlaying());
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
        EXPECT_TRUE(hasLogged(std::string(name).substr(7)));
        log.clear();
        AudioClip::load(name);
        EXPECT_EQ(log, "");
    }
}

// The sum of two loud sounds can be twice as large as a sample may be.
TEST_F(AudioTest, LimiterCompressesLoudSumsInsteadOfClipping) {
    constexpr int full = 32767;
    for (const int ordinary : {0, 1, -1, 9000, -22000}) EXPECT_EQ(engine::AudioOutput::limit(ordinary), ordinary);
    for (int sample = 0; sample < 2 * full - 2000; sample += 500) {
        EXPECT_GT(engine::AudioOutput::limit(sample + 500), engine::AudioOutput::limit(sample)) << sample;
        EXPECT_EQ(engine::AudioOutput::limit(-sample), -engine::AudioOutput::limit(sample));
    }
}

}  // namespace
