#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/behaviour.h"

namespace engine {

// A sound file in memory, shared by all that play it.
class AudioClip {
  public:
    // By asset path without extension; null, logged once with its name, when missing or broken.
    static std::shared_ptr<AudioClip> load(const std::string& path);
    // Null when the bytes of a sound file aren't a whole sound.
    static std::shared_ptr<AudioClip> decode(const std::string& name, const std::string& file);
    // Reads the file on another thread meanwhile, for a long piece that is heard soon.
    static void prepare(const std::string& path);
    // The same for all short sounds, so that no frame waits for one.
    static void prepareShort();
    // Whether that goes on. Where frames go faster than time, they need a rest now.
    static bool isPreparing();
    ~AudioClip();
    double length() const;
    const std::string& name() const { return m_name; }

  private:
    friend class AudioSource;
    struct Data;
    struct Shelf;
    AudioClip(std::string name, std::unique_ptr<Data> data);
    std::string m_name;
    std::unique_ptr<Data> m_data;
};

// Plays one clip from a scene object; any number may play at once. Destroying or deactivating the object ends the
// sound, and an inactive one plays none. Playing runs on the engine's clock too, so that a practice run knows when a
// sound would have ended.
class AudioSource : public Behaviour {
  public:
    std::shared_ptr<AudioClip> clip;
    bool loop = false;

    ~AudioSource() override;
    void play();
    void pause();
    void stop();
    bool isPlaying() const;
    float volume() const { return m_volume; }
    void setVolume(float volume);

  protected:
    void onDisable() override;

  private:
    bool hasVoice() const;

    float m_volume = 1;
    int m_voice = -1;
    bool m_playing = false, m_paused = false, m_endless = false;
    double m_endsAt = 0;  // in engine time; what is left of the sound while it is paused
};

// What leaves the device: whatever sounds together, nothing is cut off.
class AudioOutput {
  public:
    // Most samples stay as they are; the loudest are bent until they fit.
    static int16_t loud(int sample);
};

// Names of all sounds that began, newest last, for tests and practice runs.
class AudioLog {
  public:
    static const std::vector<std::string>& played();
    static void clear();
};

}  // namespace engine
