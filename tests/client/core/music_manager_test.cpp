/*
 * Starts music and sound effects and looks at the nodes that the music manager creates for them. A
 * playing sound is a child node with the sound's name, so the tests count children or search by
 * name to learn what is playing.
 */
#include "client/core/music_manager.h"

#include "engine/audio/audio.h"
#include "tests/client/client_test.h"

namespace {

class Music : public ClientTest {
  protected:
    engine::AudioSource* findSource(const std::string& name) const {
        engine::Node* node = music.node()->child(name);
        return node ? node->getBehaviour<engine::AudioSource>() : nullptr;
    }
    MusicManager& music = MusicManager::inst();
};

TEST_F(Music, OnlyOneTrackPlaysAndTheSettingMutesIt) {
    EXPECT_EQ(engine::Preferences::getInt("bgm"), 1) << "both switches must be on at first, and stored";
    EXPECT_EQ(engine::Preferences::getInt("sound"), 1);
    music.BGMPlay("EpicMenuFinal", 0.3f);
    engine::AudioSource* track = findSource("EpicMenuFinal");
    ASSERT_TRUE(track);
    // Muting sets the volume to 0 but keeps the track.
    music.SetBgmOpen(false);
    EXPECT_EQ(track->volume(), 0);
    music.SetBgmOpen(true);
    music.BGMPlay("EpicMenuFinal", 0.3f);
    // Asking for the current track again must not restart it, so the source is still the same
    // object.
    EXPECT_EQ(findSource("EpicMenuFinal"), track);
    EXPECT_FLOAT_EQ(track->volume(), 0.3f);
    music.BGMPlay("CLICK3newC", 1);
    EXPECT_FALSE(findSource("EpicMenuFinal"));
}

TEST_F(Music, SoundEffectsAreRemovedWhenTheyEnd) {
    music.PlaySound("CLICK3newC");
    music.PlaySound("AddKey2", 1, true);
    music.PlaySound("AddKey2", 1, true, true);
    music.PlaySound("no such sound");
    const auto children = [this] { return music.node()->children().size(); };
    // The second start of AddKey2 and the unknown name add no node.
    EXPECT_EQ(children(), 2u);
    // Long enough for the click to end, while the looped sound goes on.
    for (int i = 0; i < 50; ++i) runFrame();
    EXPECT_FALSE(findSource("CLICK3newC"));
    EXPECT_TRUE(findSource("AddKey2"));
    music.StopSound("AddKey2");
    music.SetSoundOpen(false);
    music.PlaySound("CLICK3newC");
    EXPECT_EQ(children(), 0u);
}

TEST_F(Music, ASoundStartedTwiceInAFramePlaysOnce) {
    runFrame();
    // The repeated name isn't the last one started, so comparing with just the previous sound
    // wouldn't be enough.
    for (const char* name : {"CopHit", "hit_1", "CopHit"}) music.PlaySound(name);
    EXPECT_EQ(music.node()->children().size(), 2u);
    runFrame();
    music.PlaySound("CopHit");
    EXPECT_EQ(music.node()->children().size(), 3u);
}

}  // namespace
