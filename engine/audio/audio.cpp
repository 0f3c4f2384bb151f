#include "engine/audio/audio.h"

#include <SDL.h>
#include <SDL_mixer.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <future>
#include <map>
#include <mutex>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/scene/node.h"

namespace engine {

namespace {

// The format of the sound files. With any other one, each file would be converted when it is loaded, which takes time.
constexpr int rate = 32000, channels = 1;

// SDL_mixer clips the sum of all voices if it is too loud. To prevent that, each voice is mixed at a volume divided by
// this factor. restoreVolume() multiplies the sum by the factor again and limits it.
constexpr int volumeDivisor = 2;

void restoreVolume(void*, uint8_t* stream, int length) {
    auto* samples = reinterpret_cast<int16_t*>(stream);
    for (int i = 0; i < length / 2; ++i) samples[i] = AudioOutput::limit(samples[i] * volumeDivisor);
}

// The source that last played on each voice. A voice is a channel of SDL_mixer, and sources take turns on it.
std::vector<const AudioSource*> voiceOwners;

void addVoices() {
    voiceOwners.resize(voiceOwners.size() + 32);
    Mix_AllocateChannels(static_cast<int>(voiceOwners.size()));
}

// Opens the sound device at the first call. If there is none, the game runs without sound.
bool ensureDeviceOpen() {
    static const bool open = [] {
        const auto tryOpen = [] {
            return SDL_InitSubSystem(SDL_INIT_AUDIO) == 0 &&
                   Mix_OpenAudioDevice(rate, MIX_DEFAULT_FORMAT, channels, 1024, nullptr, 0) == 0;
        };
        if (!tryOpen()) {
            Log::info("there is no sound device, so the game plays no sound");
            SDL_QuitSubSystem(SDL_INIT_AUDIO);
            SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
            if (!tryOpen()) return false;
        }
        Mix_SetPostMix(&restoreVolume, nullptr);
        addVoices();
        std::atexit([] {
            std::ranges::fill(voiceOwners, nullptr);  // sources may outlive the mixer
            Mix_CloseAudio();
        });
        return true;
    }();
    return open;
}

std::vector<std::string>& playedNames() {
    static std::vector<std::string> names;
    return names;
}

}  // namespace

int16_t AudioOutput::limit(int sample) {
    constexpr float full = 32767, threshold = 0.7f * full;
    const float size = std::abs(static_cast<float>(sample));
    if (size <= threshold) return static_cast<int16_t>(sample);
    const float room = full - threshold, more = size - threshold;
    return static_cast<int16_t>(std::copysign(threshold + more * room / (more + room), static_cast<float>(sample)));
}

struct AudioClip::Data {
    explicit Data(const std::optional<std::string>& wav)
        : chunk(wav ? Mix_LoadWAV_RW(SDL_RWFromConstMem(wav->data(), static_cast<int>(wav->size())), 1) : nullptr) {
        if (chunk) Mix_VolumeChunk(chunk, MIX_MAX_VOLUME / volumeDivisor);
    }
    ~Data() {
        if (chunk) Mix_FreeChunk(chunk);
    }
    Mix_Chunk* const chunk;
};

// Preloaded sounds by file name. load() takes a sound out and leaves null, so that it isn't preloaded again.
struct AudioClip::PreloadCache {
    using Reader = std::function<std::optional<std::string>()>;
    std::mutex mutex;
    std::map<std::string, std::unique_ptr<Data>> read;
    std::vector<std::future<void>> preloads;

    static PreloadCache& inst() {
        static PreloadCache one;
        return one;
    }
    std::unique_ptr<Data> take(const std::string& file) {
        const std::lock_guard<std::mutex> lock(mutex);
        return std::move(read[file]);
    }
    bool has(const std::string& file) {
        const std::lock_guard<std::mutex> lock(mutex);
        return read.contains(file);
    }
    void preload(const std::string& file, const Reader& reader, size_t maxBytes) {
        const std::optional<std::string> wav = has(file) ? std::nullopt : reader();
        if (!wav || wav->size() > maxBytes) return;
        auto data = std::make_unique<Data>(wav);
        const std::lock_guard<std::mutex> lock(mutex);
        read.emplace(file, std::move(data));
    }
    // Reads the files one after another on a new thread, and keeps those of up to `maxBytes` bytes.
    void preloadInBackground(const std::vector<std::string>& files, size_t maxBytes) {
        std::vector<std::pair<std::string, Reader>> all;
        for (const std::string& file : files)
            if (!has(file)) all.emplace_back(file, Assets::reader(file));
        if (all.empty()) return;
        preloads.push_back(std::async(std::launch::async, [this, all, maxBytes] {
            for (const auto& [file, reader] : all) preload(file, reader, maxBytes);
        }));
    }
};

static std::string clipName(const std::string& path) {
    return path.starts_with("Musics/") ? path.substr(7) : path;
}
static std::string clipFile(const std::string& path) {
    return "sounds/" + clipName(path) + ".wav";
}

AudioClip::AudioClip(std::string name, std::unique_ptr<Data> data) : m_name(std::move(name)), m_data(std::move(data)) {}
AudioClip::~AudioClip() = default;

std::shared_ptr<AudioClip> AudioClip::load(const std::string& path) {
    if (!ensureDeviceOpen()) return nullptr;
    const std::string name = clipName(path), file = clipFile(path);
    std::unique_ptr<Data> data = PreloadCache::inst().take(file);
    if (!data) data = std::make_unique<Data>(Assets::read(file));
    if (!data->chunk) {
        Log::warningOnce("there is no sound " + name + (Assets::exists(file) ? ", its file is broken" : ""));
        return nullptr;
    }
    return std::shared_ptr<AudioClip>(new AudioClip(name, std::move(data)));
}

// Whether a WAV file is truncated. SDL_mixer would play the remaining part without an error.
static bool isTruncated(std::string_view file) {
    if (!file.starts_with("RIFF") || file.size() < 8) return false;
    uint32_t rest = 0;
    for (const size_t i : {7, 6, 5, 4}) rest = rest << 8 | static_cast<uint8_t>(file[i]);
    return rest > file.size() - 8;
}

std::shared_ptr<AudioClip> AudioClip::decode(const std::string& name, const std::string& file) {
    if (!ensureDeviceOpen() || isTruncated(file)) return nullptr;
    auto data = std::make_unique<Data>(file);
    return data->chunk ? std::shared_ptr<AudioClip>(new AudioClip(name, std::move(data))) : nullptr;
}

void AudioClip::preload(const std::string& path) {
    if (ensureDeviceOpen()) PreloadCache::inst().preloadInBackground({clipFile(path)}, std::string::npos);
}

void AudioClip::preloadShort() {
    constexpr size_t maxBytes = 1 << 20;
    if (!ensureDeviceOpen()) return;
    std::vector<std::string> files = Assets::list("sounds", "*.wav");
    for (std::string& file : files) file = "sounds/" + file;
    PreloadCache::inst().preloadInBackground(files, maxBytes);
}

bool AudioClip::isPreloading() {
    std::vector<std::future<void>>& preloads = PreloadCache::inst().preloads;
    std::erase_if(preloads,
                  [](const auto& one) { return one.wait_for(std::chrono::seconds(0)) != std::future_status::timeout; });
    return !preloads.empty();
}

double AudioClip::length() const {
    return static_cast<double>(m_data->chunk->alen) / (rate * channels * SDL_AUDIO_BITSIZE(MIX_DEFAULT_FORMAT) / 8);
}

AudioSource::~AudioSource() {
    stop();
}

bool AudioSource::hasVoice() const {
    return m_voice >= 0 && voiceOwners[static_cast<size_t>(m_voice)] == this;
}

void AudioSource::play() {
    if (!clip || !enabled() || !node()->isActiveInScene()) return;
    if (m_paused && hasVoice()) {
        Mix_Resume(m_voice);
        m_paused = false;
        m_endsAt += Clock::sinceStart();
        return;
    }
    stop();
    m_playing = true;
    m_loops = loop;
    m_endsAt = Clock::sinceStart() + clip->length();
    playedNames().push_back(clip->name());
    const int times = loop ? -1 : 0;
    m_voice = Mix_PlayChannel(-1, clip->m_data->chunk, times);
    if (m_voice < 0) {
        addVoices();  // all voices are busy
        m_voice = Mix_PlayChannel(-1, clip->m_data->chunk, times);
    }
    if (m_voice < 0) return;
    voiceOwners[static_cast<size_t>(m_voice)] = this;
    setVolume(m_volume);
}

void AudioSource::pause() {
    if (!isPlaying()) return;
    if (hasVoice()) Mix_Pause(m_voice);
    m_paused = true;
    m_endsAt -= Clock::sinceStart();
}

void AudioSource::stop() {
    if (hasVoice()) {
        voiceOwners[static_cast<size_t>(m_voice)] = nullptr;
        // Without fading out, a sound that is cut off ends with a click. A paused voice wouldn't fade, but stay busy.
        constexpr int fadeMilliseconds = 250;
        if (m_paused)
            Mix_HaltChannel(m_voice);
        else
            Mix_FadeOutChannel(m_voice, fadeMilliseconds);
    }
    m_voice = -1;
    m_playing = m_paused = false;
}

bool AudioSource::isPlaying() const {
    return m_playing && !m_paused && (m_loops || Clock::sinceStart() < m_endsAt);
}

void AudioSource::setVolume(float volume) {
    m_volume = std::clamp(volume, 0.f, 1.f);
    if (hasVoice()) Mix_Volume(m_voice, static_cast<int>(m_volume * MIX_MAX_VOLUME));
}

void AudioSource::onDisable() {
    stop();
}

const std::vector<std::string>& AudioLog::played() {
    return playedNames();
}
void AudioLog::clear() {
    playedNames().clear();
}

}  // namespace engine
