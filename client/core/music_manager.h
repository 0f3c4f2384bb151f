#pragma once

#include <map>
#include <memory>
#include <vector>

#include "client/core/singleton.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

// Plays music and sounds by name. Each playing sound has its own scene node, which has the sound's name. Also stores
// the player's settings for music and sounds.
class MusicManager : public SingletonMono<MusicManager> {
  public:
    bool SoundOpen() const { return _soundOpne; }
    void SetSoundOpen(bool open);
    bool BgmOpen() const { return _bgmOpen; }
    void SetBgmOpen(bool open);

    std::shared_ptr<engine::AudioClip> GetAudioClip(const std::string& name);

    // Only changes the volume if this music is already playing.
    void BGMPlay(const std::string& bgmname, float volume);
    void BGMStop();
    void BGMPause();

    // Ignores a sound that has already started in this frame. With `once`, also ignores it while it is still playing.
    // Sounds with `loop`, or without `destroy`, stay until StopSound().
    void PlaySound(const std::string& name, float volume = 1, bool loop = false, bool once = false,
                   bool destroy = true);
    void StopSound(const std::string& name);

  protected:
    void init() override;

  private:
    engine::AudioSource* play(const std::string& name, const std::shared_ptr<engine::AudioClip>& clip, float volume,
                              bool loop);
    engine::Routine destroyAfterEnd(engine::Ref<engine::AudioSource> source, double length);

    bool _soundOpne = true;
    bool _bgmOpen = true;
    std::map<std::string, std::shared_ptr<engine::AudioClip>> audios;
    std::map<std::string, int64_t> lastStartFrames;  // number of the frame in which a sound started last
    std::vector<engine::Ref<engine::AudioSource>> playingAudios;
    engine::Ref<engine::AudioSource> BGMAudioSource;
};
