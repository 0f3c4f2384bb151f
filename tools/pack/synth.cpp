/*
 * Renders a text recipe of notes into a mono WAV file with 16 bits per sample. The constructor
 * mixes each note into one shared buffer as soon as its line is read, and finish() then adds
 * reverb, closes the loop and sets the loudness. Because notes are placed at once, a `tempo` line
 * affects only the notes after it, whereas `loop`, `room`, `kind` and `volume` take effect at the
 * end and can stand anywhere. Errors in a recipe are exceptions; only a failure to write is a
 * return value.
 */
#include "tools/pack/synth.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <fstream>
#include <map>
#include <numbers>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

constexpr int sampleRate = 32000;
constexpr double fullCircle = 2 * std::numbers::pi;

struct Partial {
    double ratio, level, decay;  // ratio: to the note's frequency; decay: how many times faster it fades than the note
};

struct Instrument {
    std::vector<Partial> partials;
    // After fade / decay seconds, a partial has fallen to about 37%: with a fade of 0.45, a decay
    // of 5 takes 0.09 s.
    double attack, fade;  // seconds; fade 0: constant until the note ends
    // Release is in seconds. Vibrato and detune are shares of the frequency: 0.004 is 0.4% up and
    // down.
    double release, vibrato, detune;
};

const std::map<std::string, Instrument>& instruments() {
    static const std::map<std::string, Instrument> all = {
        {"sine", {{{1, 1, 1}}, 0.004, 0.25, 0.04, 0, 0}},
        {"bell", {{{1, 1, 1}, {2.76, 0.45, 1.8}, {5.4, 0.22, 3.2}, {8.9, 0.1, 5}}, 0.002, 0.45, 0.35, 0, 0}},
        {"glass", {{{1, 1, 1}, {2, 0.3, 1.5}, {4.2, 0.25, 2.5}}, 0.002, 0.7, 0.5, 0, 0.002}},
        {"marimba", {{{1, 1, 1}, {3.9, 0.3, 4}, {9.2, 0.12, 9}}, 0.002, 0.22, 0.12, 0, 0}},
        {"pluck",
         {{{1, 1, 1}, {2, 0.55, 1.4}, {3, 0.35, 1.9}, {4, 0.2, 2.5}, {5, 0.12, 3.2}, {6, 0.07, 4}},
          0.003,
          0.4,
          0.15,
          0,
          0}},
        {"bass", {{{1, 1, 1}, {2, 0.4, 1.6}, {3, 0.15, 2.5}}, 0.006, 0.55, 0.08, 0, 0}},
        {"flute", {{{1, 1, 1}, {2, 0.18, 1}, {3, 0.06, 1}}, 0.05, 0, 0.12, 0.004, 0}},
        {"pad", {{{1, 1, 1}, {2, 0.4, 1}, {3, 0.2, 1}, {4, 0.1, 1}}, 0.35, 0, 0.6, 0.002, 0.004}},
        {"horn",
         {{{1, 1, 1}, {2, 0.7, 1.1}, {3, 0.5, 1.2}, {4, 0.3, 1.4}, {5, 0.18, 1.6}}, 0.03, 0, 0.1, 0.003, 0.002}},
        {"square", {{{1, 1, 1}, {3, 0.33, 1}, {5, 0.2, 1}, {7, 0.12, 1}}, 0.003, 0.2, 0.04, 0, 0}},
        {"drum", {{{1, 1, 1}, {1.6, 0.4, 2}}, 0.001, 0.12, 0.05, 0, 0}},
    };
    return all;
}

// Times are seconds here, already converted from beats. If `from` and `to` differ, the pitch
// slides.
struct Note {
    double from = 0, to = 0;  // Hz
    double at = 0, length = 0, gain = 0;
};

double parseFrequency(const std::string& text) {
    // The position of a letter is its number of semitones above C: D is 2, F is 5, A is 9. The
    // spaces stand for the black keys.
    static const std::string names = "C D EF G A B";
    if (text.empty()) throw std::runtime_error("a note is missing");
    // A word that starts with a digit is a frequency in Hz, not a note.
    if (std::isdigit(static_cast<unsigned char>(text[0]))) return std::stod(text);
    const size_t step = names.find(text[0]);
    if (step == std::string::npos || text[0] == ' ') throw std::runtime_error("unknown note " + text);
    size_t at = 1;
    int key = static_cast<int>(step);
    if (at < text.size() && (text[at] == '#' || text[at] == 'b')) key += text[at++] == '#' ? 1 : -1;
    const int octave = at < text.size() ? std::stoi(text.substr(at)) : 4;
    // A4 is 440 Hz, and each octave doubles it. C5 is 0 - 9 + 12 = 3 semitones higher, about 523
    // Hz; Bb3 is 10 - 9 - 12 = -11, about 233 Hz.
    return 440 * std::pow(2, (key - 9 + (octave - 4) * 12) / 12.0);
}

// Returns how loud this kind of sound is, so that important sounds stand out. A recipe without a kind is
// `defaultLoudness`.
constexpr double defaultLoudness = 0.7;
double loudness(const std::string& kind) {
    static const std::map<std::string, double> kinds = {
        {"triumph", 1}, {"event", 0.85}, {"small", 0.5}, {"click", 0.35}, {"music", 1}};
    const auto found = kinds.find(kind);
    // A misspelled kind stops the recipe instead of falling back to the default loudness.
    if (found == kinds.end()) throw std::runtime_error("unknown kind " + kind);
    return found->second;
}

std::vector<std::string> split(const std::string& text, char separator) {
    std::vector<std::string> parts;
    std::istringstream in(text);
    for (std::string part; std::getline(in, part, separator);) parts.push_back(part);
    return parts;
}

class Sound {
  public:
    explicit Sound(const std::filesystem::path& recipe) {
        // A recipe that can't be opened gives no lines, so finish() reports that there are no
        // notes.
        std::ifstream in(recipe);
        int number = 0;
        for (std::string line; std::getline(in, line);) {
            ++number;
            try {
                parseLine(line);
            } catch (const std::exception& fault) {
                throw std::runtime_error("line " + std::to_string(number) + ": " + fault.what());
            }
        }
        finish();
    }

    bool save(const std::filesystem::path& wav) const {
        std::ofstream out(wav, std::ios::binary);
        // Writes the lowest byte first, as WAV requires, whatever the byte order of this computer
        // is.
        const auto number = [&](uint32_t value, int bytes) {
            for (int i = 0; i < bytes; ++i) out.put(static_cast<char>(value >> (8 * i)));
        };
        const uint32_t size = static_cast<uint32_t>(m_samples.size() * 2);
        out << "RIFF";
        // The 36 bytes are the rest of the header after this field; the samples follow.
        number(36 + size, 4);
        out << "WAVEfmt ";
        // The format block has 16 bytes: PCM, one channel, samples per second, bytes per second,
        // bytes per sample and bits per sample.
        number(16, 4);
        number(1, 2);
        number(1, 2);
        number(sampleRate, 4);
        number(sampleRate * 2, 4);
        number(2, 2);
        number(16, 2);
        out << "data";
        number(size, 4);
        for (const float one : m_samples)
            number(static_cast<uint16_t>(static_cast<int16_t>(std::lround(std::clamp(one, -1.f, 1.f) * 32767))), 2);
        // Flushing first brings out write errors that would otherwise appear only when the file is
        // closed. A file that couldn't be opened also gives false here.
        return out.flush().good();
    }

  private:
    void parseLine(const std::string& line) {
        std::istringstream in(line);
        std::string first;
        if (!(in >> first) || first[0] == '#') return;
        if (first == "tempo") {
            double tempo = 0;
            in >> tempo;
            // Seconds per beat: a tempo of 120 gives 0.5. Without a tempo, a beat is one second.
            m_beat = 60 / tempo;
        } else if (first == "loop") {
            in >> m_loop;
        } else if (first == "room") {
            in >> m_reverb;
        } else if (first == "kind") {
            std::string kind;
            in >> kind;
            m_kindLoudness = loudness(kind);
        } else if (first == "volume") {
            in >> m_volume;
        } else {
            parseNotes(first, in);
        }
    }

    void parseNotes(const std::string& instrument, std::istringstream& in) {
        // `at` and `step` are beats. At tempo 120, "bell at 2 step 0.5 : C4 E4/2" plays C4 at 1 s
        // for 0.25 s and E4 at 1.25 s for 0.5 s. `hold` changes how long notes sound but not when
        // the next one starts.
        double at = 0, step = 0.1, gain = 0.5, hold = 1;
        int times = 1;
        std::string word;
        while (in >> word && word != ":") {
            double value = 0;
            if (!(in >> value)) throw std::runtime_error("a number must follow " + word);
            if (word == "at")
                at = value;
            else if (word == "step")
                step = value;
            else if (word == "gain")
                gain = value;
            else if (word == "hold")
                hold = value;
            else if (word == "times")
                times = static_cast<int>(value);
            else
                throw std::runtime_error("unknown word " + word);
        }
        std::vector<std::string> notes;
        while (in >> word) notes.push_back(word);
        for (int round = 0; round < times; ++round) {
            for (const std::string& one : notes) {
                const std::vector<std::string> parts = split(one, '/');
                const double steps = parts.size() > 1 ? std::stod(parts[1]) : 1;
                if (parts[0] != ".") {
                    for (const std::string& voice : split(parts[0], '+')) {
                        // Voices joined by "+" start together. "C4>G4" slides from one note to the
                        // other; a voice without ">" has the same start and end.
                        const std::vector<std::string> ends = split(voice, '>');
                        addNote(instrument, {parseFrequency(ends[0]), parseFrequency(ends.back()), at * m_beat,
                                             steps * step * hold * m_beat, gain});
                    }
                }
                // Rests move on too. The position isn't reset between rounds, so repetitions
                // follow each other.
                at += steps * step;
            }
        }
    }

    void addNote(const std::string& name, const Note& note) {
        if (name == "noise") return addNoise(note);
        const auto found = instruments().find(name);
        if (found == instruments().end()) throw std::runtime_error("unknown instrument " + name);
        const Instrument& instrument = found->second;
        const size_t start = static_cast<size_t>(note.at * sampleRate);
        // Instruments that fade get three times their release to ring on after the note; a bell
        // gets 1.05 s.
        const double duration = note.length + instrument.release * (instrument.fade > 0 ? 3 : 1);
        const size_t count = static_cast<size_t>(duration * sampleRate);
        reserveSamples(start + count);
        // The factor for one sample, so that the pitch moves evenly to the ear and arrives at the
        // end of the note: an octave in 1 s is 2^(1/32000). Exactly 1 means no slide.
        const double slide = note.from == note.to ? 1 : std::pow(note.to / note.from, 1 / (note.length * sampleRate));
        for (const Partial& partial : instrument.partials) {
            // A detuned instrument plays two voices at half level, slightly below and above the
            // pitch, which makes them shimmer. Others leave the loop after one voice.
            for (const double detune : {1 - instrument.detune, 1 + instrument.detune}) {
                if (instrument.detune == 0 && detune != 1) continue;
                double frequency = note.from * partial.ratio * detune;
                // Leaves out partials that start above 14400 Hz. Beyond half the sample rate,
                // 16000 Hz, they would come out as false lower tones.
                if (frequency > sampleRate * 0.45) continue;
                const double level = note.gain * partial.level * (instrument.detune > 0 ? 0.5 : 1);
                // A factor for each sample is cheaper than std::exp() each time.
                const double fade = instrument.fade > 0 ? std::exp(-partial.decay / (instrument.fade * sampleRate)) : 1;
                double phase = 0, envelope = level;
                for (size_t i = 0; i < count; ++i) {
                    const double time = static_cast<double>(i) / sampleRate;
                    double now = envelope;
                    if (time < instrument.attack) now *= time / instrument.attack;
                    if (time > note.length) {
                        // Falls to 0 along a square: halfway through the release, a quarter is
                        // left. The sound ends without a click.
                        const double left = 1 - (time - note.length) / (duration - note.length);
                        now *= left * left;
                    }
                    m_samples[start + i] += static_cast<float>(now * std::sin(phase));
                    const double wave = instrument.vibrato > 0 ? 1 + instrument.vibrato * std::sin(time * 33) : 1;
                    // The phase is summed up instead of computed from the time, so that slides and
                    // vibrato change the pitch without a jump in the wave.
                    phase += fullCircle * frequency * wave / sampleRate;
                    if (phase > fullCircle) phase -= fullCircle;
                    envelope *= fade;
                    // Stops at the end of the note, so the release stays at the final pitch.
                    if (slide != 1 && time < note.length) frequency *= slide;
                }
                if (instrument.detune == 0) break;
            }
        }
    }

    // Adds noise that is filtered around a frequency, which may slide.
    void addNoise(const Note& note) {
        const size_t start = static_cast<size_t>(note.at * sampleRate),
                     count = static_cast<size_t>(note.length * sampleRate);
        reserveSamples(start + count);
        const double slide = note.from == note.to ? 1 : std::pow(note.to / note.from, 1.0 / static_cast<double>(count));
        double frequency = note.from, low = 0, band = 0;
        for (size_t i = 0; i < count; ++i) {
            // The unsigned number wraps around on overflow by design. It runs on from note to
            // note, so two noises differ, but a recipe sounds the same each time it is rendered.
            m_seed = m_seed * 1664525 + 1013904223;
            const double white = static_cast<double>(m_seed) / 2147483648.0 - 1;
            // A state variable filter, which becomes unstable when `f` gets too large; the limit
            // stops it at 7680 Hz. `low` and `band` carry its state from sample to sample, and 0.7
            // damps the resonance.
            const double f = 2 * std::sin(std::min(0.24, frequency / sampleRate) * std::numbers::pi);
            low += f * band;
            band += f * (white - low - 0.7 * band);
            const double part = static_cast<double>(i) / static_cast<double>(count);
            // Rises within 2 ms, which is 64 samples, and then falls to 0 along a square.
            const double envelope =
                std::min(1.0, static_cast<double>(i) / (0.002 * sampleRate)) * (1 - part) * (1 - part);
            m_samples[start + i] += static_cast<float>(note.gain * band * envelope * 1.4);
            frequency *= slide;
        }
    }

    // Only ever grows, and new samples are silent, so notes can be added in any order and overlap.
    void reserveSamples(size_t samples) {
        if (m_samples.size() < samples) m_samples.resize(samples);
    }

    void finish() {
        if (m_samples.empty()) throw std::runtime_error("there are no notes");
        // Comes before the loop, so that the reverb's tail is also mixed into the beginning. The
        // loudness comes last, because both steps change it.
        if (m_reverb > 0) addReverb();
        if (m_loop > 0) {
            // Mix the sound that rings on after the end into the beginning, so that the loop has no gap.
            const size_t length = static_cast<size_t>(m_loop * m_beat * sampleRate);
            reserveSamples(length);
            // With a loop of 8 beats at tempo 120, the length is 128000 samples, and sample 128100
            // is added to sample 100. The remainder also handles tails that are longer than the
            // loop.
            for (size_t i = length; i < m_samples.size(); ++i) m_samples[i % length] += m_samples[i];
            m_samples.resize(length);
        }
        normalize();
    }

    void addReverb() {
        // A third of a second of silence gives the echoes room after the last note.
        m_samples.resize(m_samples.size() + sampleRate / 3);
        for (const double delay : {0.0297, 0.0371, 0.0411, 0.0437}) {
            const size_t back = static_cast<size_t>(delay * sampleRate);
            std::vector<float> comb(m_samples.size());
            // Each echo has 0.72 of the one before. The different delays keep the echoes from
            // falling together, and each pass also repeats the echoes that earlier passes mixed
            // in.
            for (size_t i = back; i < comb.size(); ++i) comb[i] = m_samples[i - back] + comb[i - back] * 0.72f;
            for (size_t i = 0; i < comb.size(); ++i) m_samples[i] += comb[i] * static_cast<float>(m_reverb * 0.25);
        }
    }

    // Scales the sound so that all of its kind are equally loud. The loudest fifth of a second counts, as that is what
    // players perceive.
    void normalize() {
        const size_t window = sampleRate / 5;
        double sum = 0, loudest = 0, low = 0;
        std::vector<double> squares(m_samples.size());
        for (size_t i = 0; i < m_samples.size(); ++i) {
            // A high-pass filter at 740 Hz, because low tones sound softer than they measure.
            low += 0.135 * (m_samples[i] - low);
            const double one = m_samples[i] - low;
            squares[i] = one * one;
            sum += squares[i];
            // Keeps a running sum over the last 6400 samples, so that each window doesn't have to
            // be added up again.
            if (i >= window) sum -= squares[i - window];
            loudest = std::max(loudest, sum / static_cast<double>(window));
        }
        // Brings the loudest window to an effective level of 0.125, before volume and kind: a
        // measured level of 0.25 is halved. The lower limit avoids a division by zero for silence.
        const double factor = 0.125 / std::sqrt(std::max(loudest, 1e-9)) * m_volume * m_kindLoudness;
        // The last 10 ms fade out to prevent a click. A loop doesn't fade, as that would leave a
        // dip at each repetition.
        const size_t end = m_loop > 0 ? 0 : std::min<size_t>(m_samples.size(), sampleRate / 100);
        for (size_t i = 0; i < m_samples.size(); ++i) {
            double one = m_samples[i] * factor;
            if (m_samples.size() - i < end) one *= static_cast<double>(m_samples.size() - i) / static_cast<double>(end);
            // Rounds off peaks instead of cutting them: 0.1 stays almost the same, and nothing
            // exceeds 1 / 1.1, about 0.91.
            m_samples[i] = static_cast<float>(std::tanh(one * 1.1) / 1.1);
        }
    }

    std::vector<float> m_samples;
    double m_beat = 1, m_loop = 0, m_reverb = 0, m_volume = 1, m_kindLoudness = defaultLoudness;
    uint32_t m_seed = 1;
};

}  // namespace

bool renderSound(const std::filesystem::path& recipe, const std::filesystem::path& wav) {
    // The WAV file is opened only after the whole recipe has been rendered, so a faulty recipe
    // leaves an existing file as it is.
    return Sound(recipe).save(wav);
}
