// The number of a hero's hit points: how it counts up for a new hero, and how it changes by attacks and healing.
#include <algorithm>
#include <charconv>
#include <cstdlib>

#include "client/battle/board/hero_base.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/playback/skill_base.h"
#include "client/core/helper.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/guide/guide_sys.h"
#include "client/heroes/talent_sprite_info.h"
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"
#include "engine/scene/tween.h"
#include "engine/scene/world_text.h"

using engine::Color;
using engine::Ease;
using engine::NextFrame;
using engine::Seconds;
using engine::Tween;
using engine::Vec3;
using engine::WorldText;

static constexpr float outline = 0.24f;
// Name of the routine that counts a cell's number. A new routine of this name replaces the old one, which would
// otherwise set an outdated number at its end.
static constexpr const char* countingRoutine = "counting";
// Positions relative to the plate with the number. They are in front of the effects of hits, but still close to the
// board: further away, perspective would shift them in the outer rows.
static constexpr Vec3 overHead{-0.5f, 1.3f, -0.5f}, besidePlate{-0.5f, 0, -0.5f};
static constexpr Color red = {0.95f, 0.3f, 0.22f, 1}, green = {0.15f, 0.58f, 0.2f, 1};

// Accepts only text that is a number from its first character to its last. Empty text, "12a" and a
// number too large for int all give 0, so a malformed hit point text shows as 0 and doesn't throw.
static int parseNumber(std::string_view text) {
    int value = 0;
    const char* end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data(), end, value);
    return error == std::errc() && rest == end ? value : 0;
}

// One change of the hit points: "2_150" is source and value, and "5_7_61012" has a talent's id, too.
struct HpStep {
    EHpSource source;
    int value, talent;
};
// Splits at commas, then at underscores: "1_4,2_3" becomes {1, 4} and {2, 3}. A missing source or
// value counts as 0, and ShowHpStep does nothing for source 0.
static std::vector<HpStep> parseHpSteps(const std::string& text) {
    std::vector<HpStep> steps;
    // Declared outside the loop, so an item without an id inherits the last one: in
    // "5_7_61012,5_3" both steps get talent 61012.
    int talent = 0;
    for (const std::string& item : Helper::StrToStrArray(text, ',')) {
        const std::vector<std::string> parts = Helper::StrToStrArray(item, '_');
        if (parts.size() > 2) talent = parseNumber(parts[2]);
        steps.push_back({static_cast<EHpSource>(parts.empty() ? 0 : parseNumber(parts[0])),
                         parts.size() > 1 ? parseNumber(parts[1]) : 0, talent});
    }
    return steps;
}

// Reads the number back from the label. During a count it differs from m_heroHP, which already
// holds the final total.
int piecesprite::shownHp() const {
    PATCHABLE(piecesprite::shownHp);
    return parseNumber(hptext->text());
}

// Ends a running count at its final number. The three routines must stop before the text is set,
// because any of them would write its own number over it later.
void piecesprite::SettleHp() {
    PATCHABLE(piecesprite::SettleHp);
    m_CreateHeroHP.stop();
    stopRoutine("rising");
    stopRoutine(countingRoutine);
    hptext->setText(std::to_string(std::max(m_heroHP, 0)));
}

// Moves and scales a label, and clears its text at the end.
static void animateLabel(WorldText* label, Vec3 from, Vec3 to, float size, float endSize, double seconds, Ease curve) {
    engine::Node* node = label->node();
    // An older animation of the same label would pull it to another place, and its end would clear
    // the text that was just set.
    Tween::killAll(node);
    node->setActive(true);
    node->setLocalPosition(from);
    node->setLocalScale({size, size, size});
    Tween::moveLocalTo(node, to, seconds)->ease(curve);
    Tween::scaleTo(node, {endSize, endSize, endSize}, seconds)->ease(curve)->onComplete({label, [label] {
                                                                                             label->setText("");
                                                                                         }});
}

// Plays the steps of m_hpStr one after the other. For "1_4,3_2,2_3" the plate shows 4, then "+2"
// falls and it counts to 6, then "X3" falls and it counts to 18.
engine::Routine piecesprite::SetCreateHeroHp() {
    PATCHABLE_ROUTINE(piecesprite::SetCreateHeroHp);
    int sum = 0;
    for (const HpStep& step : parseHpSteps(m_hpStr)) {
        const bool isFactor = step.source == EHpSource::HeroPower;
        // The factor's step is left out entirely here. The plate is still right at the end,
        // because the last line writes m_heroHP whatever the steps gave.
        if (isFactor && !GuideSys::inst().showsPower()) continue;
        if (isFactor && step.value != 1) MusicManager::inst().PlaySound("hero_hp_grow");
        if (isFactor || step.source == EHpSource::MoveHero) {
            // The sum is the target of this step alone. ShowHpStep would count to m_heroHP
            // instead, and so give away the final number before the later steps were shown.
            sum = isFactor ? sum * step.value : sum + step.value;
            CreateHeroHpAni(step.value, isFactor ? "X" : "+", sum);
            co_await m_rising;
        } else {
            ShowHpStep(step.source, step.value, step.talent);
            co_await Seconds(0.4);
            // InitHp and talent steps write their result to the label directly, so the sum
            // continues from there.
            sum = shownHp();
        }
    }
    // A ReviveAddHp step falls for 0.5 seconds and counts for 0.25, which is longer than the pause
    // of 0.4 seconds above. Without this wait its count would overwrite the final number.
    co_await m_rising;
    co_await NextFrame();
    hptext->setText(std::to_string(m_heroHP));
}

// Shows a single step. Those that fall onto the plate count to m_heroHP, so that must hold the new
// total before the call. NormalDamage does nothing here, because ShowTalentAni handles it with its
// own count.
void piecesprite::ShowHpStep(EHpSource source, int value, int talent) {
    PATCHABLE(piecesprite::ShowHpStep, source, value, talent);
    switch (source) {
        case EHpSource::InitHp:
            return hptext->setText(std::to_string(value));
        case EHpSource::HeroPower:
            return CreateHeroHpAni(value, "X", m_heroHP);
        case EHpSource::MoveHero:
        case EHpSource::ReviveAddHp:
            return CreateHeroHpAni(value, "+", m_heroHP);
        case EHpSource::TalentAddHp:
            return ShowTalent(talent, true, value);
        case EHpSource::TalentDamage:
            return ShowTalent(talent, false, value);
        case EHpSource::NormalDamage:
            break;
    }
}

// Drops a label such as "+2" or "X3" onto the plate and starts the count for the moment when it
// lands. Without the label nothing starts, and the plate keeps its number until the caller writes
// the final one.
void piecesprite::CreateHeroHpAni(int number, const std::string& symbol, int lasthp) {
    PATCHABLE(piecesprite::CreateHeroHpAni, number, symbol, lasthp);
    if (!AddHpAni) return;
    AddHpAni->setColor({});
    AddHpAni->setText(symbol + std::to_string(number));
    // Starts slowly, so that the number can be read, and ends quickly on the plate.
    constexpr double fallSeconds = 0.5;
    AddHpAni->setOutline(outline);
    animateLabel(AddHpAni, overHead, {-0.1f, 0, 0}, 2.8f, 0.6f, fallSeconds, Ease::QuadIn);
    // The handle lets SetCreateHeroHp wait for the end of the count, and the name lets SettleHp
    // stop it.
    m_rising = startRoutine(CountAfter(fallSeconds, lasthp), "rising");
}

engine::Routine piecesprite::CountAfter(double seconds, int lasthp) {
    PATCHABLE_ROUTINE(piecesprite::CountAfter, seconds, lasthp);
    co_await Seconds(seconds);
    // The start of the count is read after the wait, so it includes whatever changed the plate
    // while the label was falling.
    co_await HPAnis(shownHp(), lasthp);
}

// Plays the parts of one change in order. With 20 on the plate, "11_3_61012,10_5" and lastHp 12,
// the talent sets 17 immediately, then "-5" rises and the plate counts from 17 to 12.
engine::Routine piecesprite::ShowTalentAni(int lastHp) {
    PATCHABLE_ROUTINE(piecesprite::ShowTalentAni, lastHp);
    for (const HpStep& step : parseHpSteps(m_DamageHPSource)) {
        if (step.source == EHpSource::TalentAddHp) Logger::LogFormat("天赋加血：{0}", step.talent);
        if (step.source == EHpSource::TalentDamage) Logger::LogFormat("天赋伤害：{0}", step.talent);
        if (step.source == EHpSource::NormalDamage) {
            Logger::LogFormat("普通伤害：{0}", step.value);
            const int before = shownHp();
            FlyHp(before, before - step.value);
            // The flying number shows this step's damage, but the count goes to lastHp, the total
            // that the rules decided.
            co_await HPAnis(before, lastHp);
        } else {
            ShowHpStep(step.source, step.value, step.talent);
        }
        co_await Seconds(0.25);
    }
    co_await NextFrame();
    // Corrects the plate if the parts don't add up to lastHp, for example because the text was
    // malformed. A total below 0 is shown as 0.
    hptext->setText(std::to_string(std::max(lastHp, 0)));
    m_DamageHPSource.clear();
}

// Unlike damage, a talent's amount goes onto the plate in one jump, while the coloured label rises
// above it. The amount is passed without a sign; isAdd decides both sign and colour.
void piecesprite::ShowTalent(int talentId, bool isAdd, int number) {
    PATCHABLE(piecesprite::ShowTalent, talentId, isAdd, number);
    if (!talentMeshPro) return;
    if (auto* icon = talentIcon ? talentIcon->getBehaviour<engine::Sprite>() : nullptr)
        icon->picture = TalentSpriteInfo::getSpriteById(talentId);
    talentMeshPro->setOutline(outline);
    talentMeshPro->setColor(isAdd ? green : red);
    talentMeshPro->setText((isAdd ? "+" : "-") + std::to_string(number));
    animateLabel(talentMeshPro, besidePlate, overHead, 1.4f, 2.2f, 0.3, Ease::QuadOut);
    engine::runAfter(0.3, [mark = talentMeshPro] {
        // The label can be destroyed during the 0.3 seconds, hence the check.
        if (mark) mark->node()->setActive(false);
    });
    hptext->setText(std::to_string(shownHp() + (isAdd ? number : -number)));
}

// Shows the difference, not the total: 20 to 15 gives a red "-5", and 15 to 18 a green "+3". It
// uses the same label as CreateHeroHpAni, so the later of the two animations replaces the earlier.
void piecesprite::FlyHp(int cur, int last) {
    PATCHABLE(piecesprite::FlyHp, cur, last);
    if (!AddHpAni) return;
    const int change = last - cur;
    AddHpAni->setOutline(outline);
    AddHpAni->setColor(change < 0 ? red : green);
    // Only the plus has to be added, because to_string writes the minus itself. A change of 0
    // stays without a sign.
    AddHpAni->setText((change > 0 ? "+" : "") + std::to_string(change));
    animateLabel(AddHpAni, besidePlate, overHead, 1.4f, 2.2f, 0.6, Ease::OutBack);
}

// Counts in five equal steps within 0.25 seconds. From 20 to 7 the step is 13 / 5 = 2, so the
// plate shows 18, 16, 14, 12, 10 and finally 7.
engine::Routine piecesprite::HPAnis(int cur, int last) {
    PATCHABLE_ROUTINE(piecesprite::HPAnis, cur, last);
    last = std::max(last, 0);
    // Integer division: for a difference below 5 the step is 0, and the number stays until the
    // last line sets it.
    const int step = std::abs(cur - last) / 5;
    Pulse();
    for (int i = 0; i < 5; ++i) {
        cur = cur < last ? std::min(cur + step, last) : std::max(cur - step, last);
        hptext->setText(std::to_string(cur));
        co_await Seconds(0.05);
    }
    hptext->setText(std::to_string(last));
}

void piecesprite::Pulse() {
    PATCHABLE(piecesprite::Pulse);
    if (!hpPanel) return;
    // The plate always returns to this fixed scale, not to the one it had before, so pulses in
    // quick succession don't make it grow.
    constexpr float rest = 1.3f;
    Tween::scaleTo(hpPanel, {2, 2, 2}, 0.2)
        ->ease(Ease::OutBack)
        ->onComplete({hpPanel, [plate = hpPanel] {
                          if (plate) plate->setLocalScale({rest, rest, rest});
                      }});
}

// Takes the new total, not the amount added. Without a hero model it returns before m_heroHP is
// changed.
void piecesprite::AddHp(int lasthp, const std::string& hpsource) {
    PATCHABLE(piecesprite::AddHp, lasthp, hpsource);
    if (!HeroObj) return;
    Logger::LogFormat("英雄_血量{0}", lasthp);
    if (lasthp > 0) HeroObj->onAddHp();
    hpPanel->setActive(true);
    ShowChange(lasthp, hpsource);
}

void piecesprite::ShowChange(int lasthp, const std::string& hpsource) {
    PATCHABLE(piecesprite::ShowChange, lasthp, hpsource);
    // Has to come before m_heroHP changes, because it writes the old total to the plate. If a
    // count to 10 has reached 6 when a hit leaves 4, the plate jumps to 10 and "-6" flies up, not
    // "-2".
    SettleHp();
    m_DamageHPSource = hpsource;
    m_heroHP = lasthp;
    if (!hpsource.empty()) {
        // ShowTalentAni reads m_DamageHPSource itself, so that is set above. Both ways of counting
        // share one routine name, so they can't run side by side.
        startRoutine(ShowTalentAni(lasthp), countingRoutine);
        return;
    }
    const int before = shownHp();
    FlyHp(before, std::max(lasthp, 0));
    startRoutine(HPAnis(before, lasthp), countingRoutine);
}

// Here too lasthp is the total after the attack. A value below 1 plays the death instead of the
// hit, and an atkHero below 1 changes the number without a hit animation. The plate still counts
// down to 0 while the hero dies.
void piecesprite::onDamage(int lasthp, int atkHero, const std::string& hpsource, int skillId) {
    PATCHABLE(piecesprite::onDamage, lasthp, atkHero, hpsource, skillId);
    if (!HeroObj) return;
    Logger::LogFormat("{0},{1}受到攻击,剩余血量{2}", point_x, point_y, lasthp);
    if (lasthp < 1) {
        Logger::LogFormat("{0},{1}死亡", point_x, point_y);
        HeroObj->onDie(atkHero, hitFxPos);
    } else if (atkHero >= 1) {
        startRoutine(HeroObj->onHit(atkHero, hitFxPos, skillId));
    }
    hpPanel->setActive(true);
    // If the total is unchanged, a count that is already on its way to it continues undisturbed.
    if (m_heroHP != lasthp) ShowChange(lasthp, hpsource);
}

void piecesprite::StartDeiToHide() {
    PATCHABLE(piecesprite::StartDeiToHide);
    startRoutine(DieToHide(), "DieToHide");
}

// Leaves the death animation 0.8 seconds, then hides the piece within 0.2. The entry in
// m_PiecesHides goes when both are over, a second after the start.
engine::Routine piecesprite::DieToHide() {
    PATCHABLE_ROUTINE(piecesprite::DieToHide);
    co_await Seconds(0.8);
    // Don't run this as a routine of the view, because pieceHide() stops all of the view's routines.
    engine::runAfter(0.2, [self = engine::Ref<piecesprite>(this)] {
        // Also drops entries whose view has been destroyed in the meantime, since these would
        // never match.
        std::erase_if(SkillBase::inst().m_PiecesHides,
                      [&](const auto& one) { return !one || one.get() == self.get(); });
    });
    pieceHide(0.2f, true);
}
