#pragma once

#include <map>
#include <memory>
#include <vector>

#include "client/core/singleton.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

// Plays music and effects by name, each on a scene object of its own that bears the clip's name, and keeps the player's
// two switches over restarts.
class MusicManager : public SingletonMono<MusicManager> {
  public:
    bool SoundOpen() const { return _soundOpne; }
    void SetSoundOpen(bool open);
    bool BgmOpen() const { return _bgmOpen; }
    void SetBgmOpen(bool open);

    // Null when there is no such clip.
    std::shared_ptr<engine::AudioClip> GetAudioClip(const std::string& name);

    // The track that plays already only changes its volume.
    void BGMPlay(const std::string& bgmname, float volume);
    void BGMStop();
    void BGMPause();

    // What begins twice in a frame is heard once. `once`: not a second time beside one that still plays. Looping sounds
    // and those not destroyed stay until StopSound.
    void PlaySound(const std::string& name, float volume = 1, bool loop = false, bool once = false,
                   bool destroy = true);
    void StopSound(const std::string& name);

  protected:
    void init() override;

  private:
    engine::AudioSource* play(const std::string& name, const std::shared_ptr<engine::AudioClip>& clip, float volume,
                              bool loop);
    engine::Routine removeWhenOver(engine::Ref<engine::AudioSource> source, double length);

    bool _soundOpne = true;
    bool _bgmOpen = true;
    std::map<std::string, std::shared_ptr<engine::AudioClip>> audios;
    std::map<std::string, int64_t> begunIn;  // the frame in which a sound began last
    std::vector<engine::Ref<engine::AudioSource>> playingAudios;
    engine::Ref<engine::AudioSource> BGMAudioSource;
};
