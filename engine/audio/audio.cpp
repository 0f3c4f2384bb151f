#include "engine/audio/audio.h"

#include <SDL.h>
#include <SDL_mixer.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <future>
#include <map>
#include <mutex>
#include <utility>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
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
std::vector<const AudioSource*> voiceOwners(32);

// The sound device. If there is none, or the sound server stops, the game is silent and searches for a device every few
// seconds. A search can take long, for example if the sound server doesn't respond, so it runs on another thread. While
// isOpen is false, only that thread may use SDL_mixer.
class SoundDevice {
  public:
    static inline bool isOpen = false;

    // Starts the first search. Later calls do nothing.
    static void start() {
        static bool isStarted = false;
        if (std::exchange(isStarted, true)) return;
        SDL_InitSubSystem(SDL_INIT_EVENTS);  // not on the other thread, because it changes SDL's global settings
        Loop::at(Phase::Requests).add(&update);
        std::atexit([] {
            isOpen = false;  // sources may outlive the mixer
            // Closing also takes forever if the sound server doesn't respond. The game ends nevertheless.
            if (!search.valid()) runInBackground(&close);
            search.wait_for(std::chrono::seconds(1));
        });
    }

  private:
    // The result of the other thread: whether a device is open. Valid while that thread searches or closes. Never
    // destroyed, because its destructor would wait for the thread.
    static inline std::future<bool>& search = *new std::future<bool>;
    static inline double nextSearch = 0;
    static inline std::atomic<bool> isLost = false;

    static void runInBackground(bool (*action)()) {
        search = std::async(std::launch::async, [action] {
            const bool result = action();
            SDL_TLSCleanup();  // SDL frees its data about a thread only if it has created the thread itself
            return result;
        });
    }

    static void update() {
        if (search.valid()) {
            if (search.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
            isOpen = search.get();
            if (isOpen)
                Mix_AllocateChannels(static_cast<int>(voiceOwners.size()));
            else
                searchLater();
        } else if (isOpen && isLost) {
            Mix_HaltChannel(-1);  // the mixer goes on reading the clips until the next search closes it
            isOpen = false;
            std::ranges::fill(voiceOwners, nullptr);
            searchLater();
        } else if (!isOpen && Clock::realSeconds() >= nextSearch) {
            runInBackground(&open);
        }
    }

    static void searchLater() {
        constexpr double pause = 3;  // a sound server needs some time to restart
        nextSearch = Clock::realSeconds() + pause;
        Log::warningOnce("there is no sound device, so the game is silent until it finds one");
    }

    static bool open() {
        // Close everything first, because SDL can't use its connection again after the sound server has stopped.
        Mix_CloseAudio();
        SDL_DelEventWatch(&noticeLoss, nullptr);
        // SDL counts the users of its events. Without the check, the window would lose its events.
        if (SDL_WasInit(SDL_INIT_AUDIO)) SDL_QuitSubSystem(SDL_INIT_AUDIO);
        isLost = false;
        if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return false;
        SDL_AddEventWatch(&noticeLoss, nullptr);
        // Try to open a device even if none is listed, but only once: ALSA prints eight lines at each failure.
        static bool isFirstSearch = true;
        if (!std::exchange(isFirstSearch, false) && SDL_GetNumAudioDevices(0) == 0) return false;
        if (Mix_OpenAudioDevice(rate, MIX_DEFAULT_FORMAT, channels, 1024, nullptr, 0) != 0) return false;
        Mix_SetPostMix(&restoreVolume, nullptr);
        return true;
    }

    static bool close() {
        Mix_CloseAudio();
        return false;
    }

    // SDL calls this for each event, on any thread.
    static int SDLCALL noticeLoss(void*, SDL_Event* event) {
        // `which` is 0 if the game hadn't opened the removed device.
        if (event->type == SDL_AUDIODEVICEREMOVED && event->adevice.which != 0 && !event->adevice.iscapture)
            isLost = true;
        return 0;
    }
};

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

// The samples of a WAV file, in the format of the device. SDL_mixer could load the file only while a device is open.
struct AudioClip::Data {
    explicit Data(const std::string& wav) {
        SDL_AudioSpec format;
        uint8_t* read = nullptr;
        uint32_t size = 0;
        if (!SDL_LoadWAV_RW(SDL_RWFromConstMem(wav.data(), static_cast<int>(wav.size())), 1, &format, &read, &size))
            return;
        SDL_AudioCVT conversion;
        const int result = SDL_BuildAudioCVT(&conversion, format.format, format.channels, format.freq,
                                             MIX_DEFAULT_FORMAT, channels, rate);
        if (result >= 0) samples.assign(read, read + size);
        SDL_FreeWAV(read);
        if (result > 0) {
            samples.resize(size * static_cast<size_t>(conversion.len_mult));
            conversion.buf = samples.data();
            conversion.len = static_cast<int>(size);
            SDL_ConvertAudio(&conversion);
            samples.resize(static_cast<size_t>(conversion.len_cvt));
        }
        chunk.abuf = samples.data();
        chunk.alen = static_cast<uint32_t>(samples.size());
    }
    std::vector<uint8_t> samples;  // empty if the file is broken
    Mix_Chunk chunk{.allocated = 0, .abuf = nullptr, .alen = 0, .volume = MIX_MAX_VOLUME / volumeDivisor};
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
        auto data = std::make_unique<Data>(*wav);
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
AudioClip::~AudioClip() {
    for (int voice = 0; SoundDevice::isOpen && voice < static_cast<int>(voiceOwners.size()); ++voice)
        if (Mix_GetChunk(voice) == &m_data->chunk) Mix_HaltChannel(voice);
}

std::shared_ptr<AudioClip> AudioClip::load(const std::string& path) {
    SoundDevice::start();
    const std::string name = clipName(path), file = clipFile(path);
    std::unique_ptr<Data> data = PreloadCache::inst().take(file);
    if (!data) data = std::make_unique<Data>(Assets::read(file).value_or(""));
    if (data->samples.empty()) {
        Log::warningOnce("there is no sound " + name + (Assets::exists(file) ? ", its file is broken" : ""));
        return nullptr;
    }
    return std::shared_ptr<AudioClip>(new AudioClip(name, std::move(data)));
}

// Whether a WAV file is truncated. SDL would play the remaining part without an error.
static bool isTruncated(std::string_view file) {
    if (!file.starts_with("RIFF") || file.size() < 8) return false;
    uint32_t rest = 0;
    for (const size_t i : {7, 6, 5, 4}) rest = rest << 8 | static_cast<uint8_t>(file[i]);
    return rest > file.size() - 8;
}

std::shared_ptr<AudioClip> AudioClip::decode(const std::string& name, const std::string& file) {
    SoundDevice::start();
    if (isTruncated(file)) return nullptr;
    auto data = std::make_unique<Data>(file);
    return data->samples.empty() ? nullptr : std::shared_ptr<AudioClip>(new AudioClip(name, std::move(data)));
}

void AudioClip::preload(const std::string& path) {
    PreloadCache::inst().preloadInBackground({clipFile(path)}, std::string::npos);
}

void AudioClip::preloadShort() {
    constexpr size_t maxBytes = 1 << 20;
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
    return static_cast<double>(m_data->samples.size()) / (rate * channels * SDL_AUDIO_BITSIZE(MIX_DEFAULT_FORMAT) / 8);
}

AudioSource::~AudioSource() {
    stop();
}

bool AudioSource::hasVoice() const {
    return SoundDevice::isOpen && m_voice >= 0 && voiceOwners[static_cast<size_t>(m_voice)] == this;
}

void AudioSource::play() {
    if (!clip || !enabled() || !node()->isActiveInScene()) return;
    if (m_paused) {
        if (hasVoice()) Mix_Resume(m_voice);
        m_paused = false;
        m_endsAt += Clock::sinceStart();
        return;
    }
    stop();
    m_playing = true;
    m_loops = loop;
    m_endsAt = Clock::sinceStart() + clip->length();
    playedNames().push_back(clip->name());
    startVoice();
}

void AudioSource::startVoice() {
    if (!SoundDevice::isOpen) return;
    const auto start = [this] { return Mix_PlayChannel(-1, &clip->m_data->chunk, m_loops ? -1 : 0); };
    m_voice = start();
    if (m_voice < 0) {  // all voices are busy
        voiceOwners.resize(2 * voiceOwners.size());
        Mix_AllocateChannels(static_cast<int>(voiceOwners.size()));
        m_voice = start();
    }
    if (m_voice < 0) return;
    voiceOwners[static_cast<size_t>(m_voice)] = this;
    setVolume(m_volume);
}

void AudioSource::update() {
    // The music goes on when the game has found a sound device. Other sounds are too short for that.
    if (clip && m_loops && isPlaying() && !hasVoice()) startVoice();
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
        // Without fading out, a sound that is cut off ends with a click. A paused or muted voice can't fade, and would
        // stay busy forever.
        constexpr int fadeMilliseconds = 250;
        if (m_paused || Mix_FadeOutChannel(m_voice, fadeMilliseconds) == 0) Mix_HaltChannel(m_voice);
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
