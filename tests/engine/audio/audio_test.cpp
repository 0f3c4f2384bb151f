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
        // One second of silence: 16 bits, one channel, 8000 a second.
        const auto number = [](uint32_t value, int bytes) {
            std::string text;
            for (int i = 0; i < bytes; ++i) text += static_cast<char>(value >> 8 * i);
            return text;
        };
        engine::Files::write(folder + "/content/sounds/beep.wav",
                             "RIFF" + number(36 + 16000, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) + number(1, 2) +
                                 number(8000, 4) + number(16000, 4) + number(2, 2) + number(16, 2) + "data" +
                                 number(16000, 4) + std::string(16000, '\0'));
        AudioLog::clear();
    }
    static AudioSource* source(bool loop = false) {
        auto* made = Node::create("sound")->add<AudioSource>();
        made->clip = AudioClip::load("Musics/beep");
        made->loop = loop;
        return made;
    }
};

TEST_F(AudioTest, ASoundPlaysForItsLengthInGameTime) {
    AudioSource* sound = source();
    ASSERT_TRUE(sound->clip);
    EXPECT_NEAR(sound->clip->length(), 1, 0.01);
    sound->play();
    frames(6);
    EXPECT_TRUE(sound->isPlaying());
    sound->pause();
    EXPECT_FALSE(sound->isPlaying());
    frames(20);
    sound->play();
    frames(2);
    EXPECT_TRUE(sound->isPlaying()) << "it goes on where it was paused";
    frames(4);
    EXPECT_FALSE(sound->isPlaying());
    EXPECT_EQ(AudioLog::played(), std::vector<std::string>{"beep"});
}

TEST_F(AudioTest, ALoopPlaysUntilItsObjectEndsOrIsHidden) {
    AudioSource* sound = source(true);
    sound->play();
    frames(50);
    EXPECT_TRUE(sound->isPlaying());
    sound->node()->setActive(false);
    EXPECT_FALSE(sound->isPlaying());
    sound->play();
    EXPECT_FALSE(sound->isPlaying()) << "nobody could end it";
}

TEST_F(AudioTest, AnyNumberPlaysAtOnce) {
    std::vector<AudioSource*> all;
    for (int i = 0; i < 100; ++i) (all.emplace_back(source(i % 2 == 0)))->play();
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
        AudioSource* sound = source();
        sound->clip = AudioClip::load(name);
        EXPECT_FALSE(sound->clip);
        sound->play();
        EXPECT_FALSE(sound->isPlaying());
        EXPECT_TRUE(logged(std::string(name).substr(7)));
        log.clear();
        AudioClip::load(name);
        EXPECT_EQ(log, "");
    }
}

// Two loud sounds together are twice as much as fits.
TEST_F(AudioTest, WhatIsLoudTogetherIsBentAndNotCut) {
    constexpr int full = 32767;
    for (const int ordinary : {0, 1, -1, 9000, -22000}) EXPECT_EQ(engine::AudioOutput::loud(ordinary), ordinary);
    for (int sample = 0; sample < 2 * full - 2000; sample += 500) {
        EXPECT_GT(engine::AudioOutput::loud(sample + 500), engine::AudioOutput::loud(sample)) << sample;
        EXPECT_EQ(engine::AudioOutput::loud(-sample), -engine::AudioOutput::loud(sample));
    }
}

}  // namespace
