#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/behaviour.h"

namespace engine {

// A decoded sound, shared by all sources that play it.
class AudioClip {
  public:
    // Loads a sound by its asset path without extension. Logs a warning and returns null if that fails.
    static std::shared_ptr<AudioClip> load(const std::string& path);
    // Decodes the content of a WAV file. Returns null if it is broken or incomplete.
    static std::shared_ptr<AudioClip> decode(const std::string& name, const std::string& file);
    // Loads a sound on another thread before it is needed. Call this for long music, which preloadShort() skips.
    static void preload(const std::string& path);
    // Preloads all short sounds, so that no frame has to wait for one.
    static void preloadShort();
    // Whether sounds are still being preloaded. Tests that run faster than real time slow down until that is done.
    static bool isPreloading();
    ~AudioClip();
    double length() const;
    const std::string& name() const { return m_name; }

  private:
    friend class AudioSource;
    struct Data;
    struct PreloadCache;
    AudioClip(std::string name, std::unique_ptr<Data> data);
    std::string m_name;
    std::unique_ptr<Data> m_data;
};

// Plays one clip at a time. Any number of sources may play at once. The sound stops when the node is destroyed or
// deactivated. While the node is inactive, play() does nothing. isPlaying() is calculated from the engine's clock, so
// it also works in tests that step the clock by hand, and without a sound device.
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
    void update() override;
    void onDisable() override;

  private:
    bool hasVoice() const;
    void startVoice();

    float m_volume = 1;
    int m_voice = -1;
    bool m_playing = false, m_paused = false, m_loops = false;
    double m_endsAt = 0;  // time on the engine's clock; while paused, the remaining seconds
};

// The sum of all playing sounds. A limiter prevents clipping, however many sounds play at once.
class AudioOutput {
  public:
    // Limits a mixed sample to 16 bits. Quiet samples stay as they are, loud ones are compressed.
    static int16_t limit(int sample);
};

// Lets tests check which sounds the game has started. played() returns their names, newest last.
class AudioLog {
  public:
    static const std::vector<std::string>& played();
    static void clear();
};

}  // namespace engine
