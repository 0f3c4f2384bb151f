/*
 * Plays one piece of music at a time and many sounds, each on its own child of the manager's node.
 * A request to play is checked against the player's setting, gets its clip from a cache, and then
 * play() creates the node and its source. Later calls recognise what is playing by the node's
 * name. References to sources are tested before use, because their nodes may be gone.
 */
#include "client/core/music_manager.h"

#include <utility>

#include "engine/audio/audio.h"
#include "engine/base/clock.h"
#include "engine/files/preference.h"

using namespace engine;

static constexpr Preference<bool> soundOn{"sound", true}, musicOn{"bgm", true};

void MusicManager::init() {
    SetSoundOpen(soundOn.get());
    SetBgmOpen(musicOn.get());
}

void MusicManager::SetSoundOpen(bool open) {
    _soundOpne = open;
    soundOn.set(open);
    for (const Ref<AudioSource>& source : playingAudios)
        if (source) source->setVolume(open ? 1 : 0);
}

// Turning music on doesn't start any: if BGMPlay() was refused while music was off, it must be
// called again.
void MusicManager::SetBgmOpen(bool open) {
    _bgmOpen = open;
    musicOn.set(open);
    if (BGMAudioSource) BGMAudioSource->setVolume(open ? 1 : 0);
}

std::shared_ptr<AudioClip> MusicManager::GetAudioClip(const std::string& name) {
    if (const auto known = audios.find(name); known != audios.end()) return known->second;
    std::shared_ptr<AudioClip> clip = AudioClip::load("Musics/" + name);
    // A failed load isn't stored, so the next request tries again.
    if (clip) audios.emplace(name, clip);
    return clip;
}

AudioSource* MusicManager::play(const std::string& name, const std::shared_ptr<AudioClip>& clip, float volume,
                                bool loop) {
    AudioSource* source = Node::create(name, node())->addBehaviour<AudioSource>();
    source->clip = clip;
    source->loop = loop;
    source->setVolume(volume);
    source->play();
    return source;
}

void MusicManager::BGMPlay(const std::string& bgmname, float volume) {
    if (!_bgmOpen) return;
    if (BGMAudioSource && BGMAudioSource->node()->name() == bgmname) {
        BGMAudioSource->setVolume(volume);
        return;
    }
    BGMStop();
    if (const auto clip = GetAudioClip(bgmname)) BGMAudioSource = play(bgmname, clip, volume, true);
}

void MusicManager::BGMStop() {
    if (BGMAudioSource) BGMAudioSource->node()->destroy();
    BGMAudioSource = nullptr;
}

void MusicManager::BGMPause() {
    if (BGMAudioSource) BGMAudioSource->pause();
}

void MusicManager::PlaySound(const std::string& name, float volume, bool loop, bool once, bool destroy) {
    if (!_soundOpne) return;
    // Drops the sources that were destroyed, because the loop below uses the others without a
    // test.
    std::erase_if(playingAudios, [](const Ref<AudioSource>& source) { return !source; });
    if (once) {
        for (const Ref<AudioSource>& source : playingAudios) {
            if (source->node()->name() != name) continue;
            // A finished source that was kept starts again with its old volume and loop setting,
            // not those of this call.
            if (!source->isPlaying()) source->play();
            return;
        }
    }
    const auto clip = GetAudioClip(name);
    // Ignore a sound that has already started in this frame, because playing it twice would only be louder.
    const int64_t frame = Clock::frame();
    const auto [lastStart, isFirst] = lastStartFrames.try_emplace(name, frame);
    // The first call ever, in frame 500, inserts 500 and plays because isFirst is set. A second
    // call in that frame finds 500 and returns. One in frame 501 finds 500 and plays.
    if (!clip || (std::exchange(lastStart->second, frame) == frame && !isFirst)) return;
    AudioSource* source = play(name, clip, volume, loop);
    playingAudios.emplace_back(source);
    if (!loop && destroy) startRoutine(destroyAfterEnd(source, clip->length()));
}

// StopSound() may destroy the source during the wait, so it is held by a Ref and tested
// afterwards.
Routine MusicManager::destroyAfterEnd(Ref<AudioSource> source, double length) {
    co_await Seconds(length);
    if (source) source->node()->destroy();
}

void MusicManager::StopSound(const std::string& name) {
    if (Node* playing = node()->child(name)) playing->destroy();
}

OFFER_METHOD("MusicManager::PlaySound", [](MusicManager& music, const std::string& name) { music.PlaySound(name); });
OFFER(MusicManager::BGMPause);
