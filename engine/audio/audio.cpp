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

// The mixer uses the format of the sound files. With another one, each file would take longer to load.
constexpr int rate = 32000, channels = 1;

// SDL_mixer clips the sum of all voices if it is too loud. To prevent that, each voice is mixed at a volume divided by
// this factor. makeLoud() multiplies the sum by the factor again and limits it.
constexpr int headroom = 2;

void makeLoud(void*, uint8_t* stream, int length) {
    auto* samples = reinterpret_cast<int16_t*>(stream);
    for (int i = 0; i < length / 2; ++i) samples[i] = AudioOutput::loud(samples[i] * headroom);
}

// The source that last played on each voice. A voice is a channel of SDL_mixer, and sources take turns on it.
std::vector<const AudioSource*> owners;

void addVoices() {
    owners.resize(owners.size() + 32);
    Mix_AllocateChannels(static_cast<int>(owners.size()));
}

// Opens the sound device at the first call. If there is none, the game runs without sound.
bool isOpen() {
    static const bool open = [] {
        const auto tryOpen = [] {
            return SDL_InitSubSystem(SDL_INIT_AUDIO) == 0 &&
                   Mix_OpenAudioDevice(rate, MIX_DEFAULT_FORMAT, channels, 1024, nullptr, 0) == 0;
        };
        if (!tryOpen()) {
            Log::info("there is no sound device: the game is silent");
            SDL_QuitSubSystem(SDL_INIT_AUDIO);
            SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
            if (!tryOpen()) return false;
        }
        Mix_SetPostMix(&makeLoud, nullptr);
        addVoices();
        std::atexit([] {
            std::ranges::fill(owners, nullptr);  // sources may outlive the mixer
            Mix_CloseAudio();
        });
        return true;
    }();
    return open;
}

std::vector<std::string>& log() {
    static std::vector<std::string> names;
    return names;
}

}  // namespace

int16_t AudioOutput::loud(int sample) {
    constexpr float full = 32767, bent = 0.7f * full;
    const float size = std::abs(static_cast<float>(sample));
    if (size <= bent) return static_cast<int16_t>(sample);
    const float room = full - bent, more = size - bent;
    return static_cast<int16_t>(std::copysign(bent + more * room / (more + room), static_cast<float>(sample)));
}

struct AudioClip::Data {
    explicit Data(const std::optional<std::string>& wav)
        : chunk(wav ? Mix_LoadWAV_RW(SDL_RWFromConstMem(wav->data(), static_cast<int>(wav->size())), 1) : nullptr) {
        if (chunk) Mix_VolumeChunk(chunk, MIX_MAX_VOLUME / headroom);
    }
    ~Data() {
        if (chunk) Mix_FreeChunk(chunk);
    }
    Mix_Chunk* const chunk;
};

// Preloaded sounds by file name. load() takes a sound out and leaves null, so that it isn't preloaded again.
struct AudioClip::Shelf {
    using Reader = std::function<std::optional<std::string>()>;
    std::mutex mutex;
    std::map<std::string, std::unique_ptr<Data>> read;
    std::vector<std::future<void>> readers;

    static Shelf& inst() {
        static Shelf one;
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
    void put(const std::string& file, const Reader& reader, size_t longest) {
        const std::optional<std::string> wav = has(file) ? std::nullopt : reader();
        if (!wav || wav->size() > longest) return;
        auto data = std::make_unique<Data>(wav);
        const std::lock_guard<std::mutex> lock(mutex);
        read.emplace(file, std::move(data));
    }
    // Reads the files one after another on a new thread, and keeps those of up to `longest` bytes.
    void fill(const std::vector<std::string>& files, size_t longest) {
        std::vector<std::pair<std::string, Reader>> all;
        for (const std::string& file : files)
            if (!has(file)) all.emplace_back(file, Assets::reader(file));
        if (all.empty()) return;
        readers.push_back(std::async(std::launch::async, [this, all, longest] {
            for (const auto& [file, reader] : all) put(file, reader, longest);
        }));
    }
};

static std::string nameOf(const std::string& path) {
    return path.starts_with("Musics/") ? path.substr(7) : path;
}
static std::string fileOf(const std::string& path) {
    return "sounds/" + nameOf(path) + ".wav";
}

AudioClip::AudioClip(std::string name, std::unique_ptr<Data> data) : m_name(std::move(name)), m_data(std::move(data)) {}
AudioClip::~AudioClip() = default;

std::shared_ptr<AudioClip> AudioClip::load(const std::string& path) {
    if (!isOpen()) return nullptr;
    const std::string name = nameOf(path), file = fileOf(path);
    std::unique_ptr<Data> data = Shelf::inst().take(file);
    if (!data) data = std::make_unique<Data>(Assets::read(file));
    if (!data->chunk) {
        Log::warningOnce("there is no sound " + name + (Assets::exists(file) ? ", its file is broken" : ""));
        return nullptr;
    }
    return std::shared_ptr<AudioClip>(new AudioClip(name, std::move(data)));
}

// Whether a WAV file is truncated. SDL_mixer would play the remaining part without an error.
static bool isCut(std::string_view file) {
    if (!file.starts_with("RIFF") || file.size() < 8) return false;
    uint32_t rest = 0;
    for (const size_t i : {7, 6, 5, 4}) rest = rest << 8 | static_cast<uint8_t>(file[i]);
    return rest > file.size() - 8;
}

std::shared_ptr<AudioClip> AudioClip::decode(const std::string& name, const std::string& file) {
    if (!isOpen() || isCut(file)) return nullptr;
    auto data = std::make_unique<Data>(file);
    return data->chunk ? std::shared_ptr<AudioClip>(new AudioClip(name, std::move(data))) : nullptr;
}

void AudioClip::prepare(const std::string& path) {
    if (isOpen()) Shelf::inst().fill({fileOf(path)}, std::string::npos);
}

void AudioClip::prepareShort() {
    constexpr size_t longest = 1 << 20;
    if (!isOpen()) return;
    std::vector<std::string> files = Assets::list("sounds", "*.wav");
    for (std::string& file : files) file = "sounds/" + file;
    Shelf::inst().fill(files, longest);
}

bool AudioClip::isPreparing() {
    std::vector<std::future<void>>& readers = Shelf::inst().readers;
    std::erase_if(readers,
                  [](const auto& one) { return one.wait_for(std::chrono::seconds(0)) != std::future_status::timeout; });
    return !readers.empty();
}

double AudioClip::length() const {
    return static_cast<double>(m_data->chunk->alen) / (rate * channels * SDL_AUDIO_BITSIZE(MIX_DEFAULT_FORMAT) / 8);
}

AudioSource::~AudioSource() {
    stop();
}

bool AudioSource::hasVoice() const {
    return m_voice >= 0 && owners[static_cast<size_t>(m_voice)] == this;
}

void AudioSource::play() {
    if (!clip || !enabled() || !node()->activeInScene()) return;
    if (m_paused && hasVoice()) {
        Mix_Resume(m_voice);
        m_paused = false;
        m_endsAt += Clock::sinceStart();
        return;
    }
    stop();
    m_playing = true;
    m_endless = loop;
    m_endsAt = Clock::sinceStart() + clip->length();
    log().push_back(clip->name());
    const int times = loop ? -1 : 0;
    m_voice = Mix_PlayChannel(-1, clip->m_data->chunk, times);
    if (m_voice < 0) {
        addVoices();  // all voices are busy
        m_voice = Mix_PlayChannel(-1, clip->m_data->chunk, times);
    }
    if (m_voice < 0) return;
    owners[static_cast<size_t>(m_voice)] = this;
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
        owners[static_cast<size_t>(m_voice)] = nullptr;
        Mix_HaltChannel(m_voice);
    }
    m_voice = -1;
    m_playing = m_paused = false;
}

bool AudioSource::isPlaying() const {
    return m_playing && !m_paused && (m_endless || Clock::sinceStart() < m_endsAt);
}

void AudioSource::setVolume(float volume) {
    m_volume = std::clamp(volume, 0.f, 1.f);
    if (hasVoice()) Mix_Volume(m_voice, static_cast<int>(m_volume * MIX_MAX_VOLUME));
}

void AudioSource::onDisable() {
    stop();
}

const std::vector<std::string>& AudioLog::played() {
    return log();
}
void AudioLog::clear() {
    log().clear();
}

}  // namespace engine
