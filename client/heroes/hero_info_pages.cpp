// The two pages of HeroInfoView: the hero's skill, shown by an animation, and a description.
#include "client/battle/board/battle_assets.h"
#include "client/config/skill_config.h"
#include "client/config/text_id.h"
#include "client/heroes/hero_info_view.h"
#include "client/heroes/hero_proxy.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "engine/scene/templates.h"
#include "engine/scene/tween.h"
#include "engine/toolkit/figure.h"
#include "engine/toolkit/scroll_pane.h"

using HeroUI::UI_infoDescItem;

// Page 0 is the skill and page 1 the description. The swipe and title code below tells just these
// two apart, so a third page needs changes there too.
static constexpr int pages = 2;
static const TextId aboutTitle = 10;

// Looks the skill up anew on each call, so it follows m_CurHero. The result can be null, and each
// caller here checks for that.
const SkillConfig* HeroInfoView::Skill() const {
    PATCHABLE(HeroInfoView::Skill);
    return SkillInfoConfigManager::Instance().GetConfig(m_CurHero->skill);
}

UI_infoDescItem* HeroInfoView::Page(int index) const {
    PATCHABLE(HeroInfoView::Page, index);
    return mContentPane()->m_infoselectList->row<UI_infoDescItem>(index);
}

void HeroInfoView::ShowPages() {
    PATCHABLE(HeroInfoView::ShowPages);
    mContentPane()->m_infoselectList->show(pages, this, &HeroInfoView::infoRener);
    // Back to the first page before SetInfoTypeChange() reads the position; otherwise the title
    // and slider would keep the page at which the previous hero was left. ShowFigure() needs the
    // page that show() has set up, so it runs last.
    mContentPane()->m_infoselectList->scrollPane()->setFractionX(0);
    SetInfoTypeChange();
    ShowFigure();
}

void HeroInfoView::infoRener(int index, UI_infoDescItem& page) {
    PATCHABLE(HeroInfoView::infoRener, index, page);
    // Both pages get the texts of the skill and of the description; the controller, set to 1 or 2,
    // tells them apart.
    page.m_typeCon->setSelectedIndex(index + 1);
    page.onTouchBegin.set({this, &HeroInfoView::SetInfoTypeChangeBegin});
    page.m_tip_greytxt->setText(m_CurHero->describe);
    const SkillConfig* skill = Skill();
    page.m_tip_qiziicon->setUrl(skill ? "SkillPieces/" + skill->icon : "");
    page.m_tip_baitxt->setText(skill ? UIHepler::GetString(skill->describle) : "");
    page.m_skill_ts->setText(skill ? UIHepler::GetString(skill->features) : "");
}

// Makes a new figure from the template named after the ID, such as "heroes/12" for hero 12, and
// puts it in the given place.
static void placeFigure(ui::Graph* place, int heroId, float size) {
    engine::Node* figure = engine::Templates::make("heroes/" + std::to_string(heroId));
    figure->setLocalScale({-size, size, size});  // seen from the front
    place->setSceneObject(figure);
}

// Shows the hero, and beside them a target for the skill: a hero of the player's team, or a dummy as the rival. Skills
// for the hero alone need no target.
void HeroInfoView::ShowFigure() {
    PATCHABLE(HeroInfoView::ShowFigure);
    using Whom = UI_infoDescItem::Whom;
    constexpr int ownHeroes = 1, rivals = 2, theirBase = 4;
    if (!Page(0)) return;
    UI_infoDescItem& page = *Page(0);
    const SkillConfig* skill = Skill();
    const int target = skill ? skill->target : 0;
    HeroRef other;
    // The last match in the map's colour order wins. `other` stays null if the team has nobody of
    // another colour.
    for (const auto& [colour, hero] : heroProxy::inst().HeroData.battleTeam.heroes)
        if (hero && hero->ID != m_CurHero->ID && colour != m_CurHero->colour) other = hero;
    // Target 1 shows a teammate, but falls back to the hero alone if `other` is null. Targets 2
    // and 4 show the rival. A missing skill counts as target 0, which also leaves the hero alone.
    const Whom whom = target == ownHeroes && other              ? Whom::friendly
                      : target == rivals || target == theirBase ? Whom::rival
                                                                : Whom::himself;
    page.m_whom.show(whom);
    const float size = whom == Whom::himself ? 82 : 62;
    placeFigure(page.m_hero, m_CurHero->ID, size);
    // Removes the teammate that an earlier call may have placed, as the next line adds one in just
    // one of the three cases.
    page.m_friend->setSceneObject(nullptr);
    if (whom == Whom::friendly) placeFigure(page.m_friend, other->ID, size);
    // PlaySkill() repeats without end, so the old routine has to stop first, or two of them would
    // clear and fill the same effect places.
    m_skill.stop();
    m_skill = engine::startRoutine(this, PlaySkill());
}

// Returns the effect to show on the target: that of the lasting buff, or that of a hit.
static std::string targetEffect(const SkillConfig& skill, int heroId) {
    // The buff's own effect has priority. With no such buff, the hero's hit effect is used, and a
    // hero missing from that table gives an empty name.
    if (const Buff* buff = BuffsInfo::inst().getSkillInfoByID(skill.buffid)) return buff->buffPrefab;
    const Hero* hero = HerosInfo::inst().getHeroInfoByID(heroId);
    return hero ? hero->AtkhitPrefab : "";
}

void HeroInfoView::CastSkill(UI_infoDescItem& page, const SkillConfig& skill) {
    PATCHABLE(HeroInfoView::CastSkill, page, skill);
    const bool alone = page.m_whom.shows(UI_infoDescItem::Whom::himself);
    engine::Node* effect = UIVfxDatas::Place(page.m_skillVfx, skill.resource, {}, alone ? 65 : 50);
    const auto* look = SkillsInfo::inst().getSkillInfoByID(skill.ID);
    // Just effects of the flying kind travel. The move is relative to the place where the effect
    // starts: with m_skillVfx at x 120 and m_resultVfx at 320, it goes 200 to the side. It takes
    // 0.5 seconds, so it arrives before PlaySkill() calls LandSkill() 0.6 seconds after the cast.
    if (effect && !alone && look && look->playtype == SkillPlayType::playFly)
        engine::Tween::moveLocalTo(effect, {page.m_resultVfx->x() - page.m_skillVfx->x(), 0, 0}, 0.5);
}

void HeroInfoView::LandSkill(UI_infoDescItem& page, const SkillConfig& skill) {
    PATCHABLE(HeroInfoView::LandSkill, page, skill);
    constexpr float chestHeight = 60;
    // A rival always plays the hit. A lasting buff sits at height 0, a plain hit at chest height.
    // A teammate without a buff gets the skill's own effect again, and a hero alone without a buff
    // gets nothing here.
    const bool isHit = page.m_whom.shows(UI_infoDescItem::Whom::rival), stays = skill.buffid != 0;
    if (isHit) page.m_hit->play();
    if (isHit || stays)
        UIVfxDatas::Place(page.m_resultVfx, targetEffect(skill, m_CurHero->ID), {0, stays ? 0 : chestHeight, 0}, 62);
    else if (page.m_whom.shows(UI_infoDescItem::Whom::friendly))
        UIVfxDatas::Place(page.m_resultVfx, skill.resource, {0, chestHeight, 0}, 50);
}

// One round lasts 1 + 0.3 + 0.25 + 0.6 + 1.8 = 3.95 seconds. Page and skill are looked up at the
// start of each round, and the routine ends if either is missing.
engine::Routine HeroInfoView::PlaySkill() {
    PATCHABLE_ROUTINE(HeroInfoView::PlaySkill);
    for (;;) {
        UI_infoDescItem* page = Page(0);
        const SkillConfig* skill = Skill();
        if (!page || !skill) co_return;
        // Clears what the last round left, so that the pause before the next cast shows the
        // figures without effects.
        page->m_skillVfx->setSceneObject(nullptr);
        page->m_resultVfx->setSceneObject(nullptr);
        co_await engine::Seconds(1);
        page->m_cast->play();
        co_await engine::Seconds(0.3);
        // The attack pose is optional: without a figure or an animator, the effects still play.
        if (engine::Node* figure = page->m_hero->sceneObject())
            if (auto* animator = figure->findInTree<engine::Animator>(true)) animator->setTrigger("IsAtk");
        co_await engine::Seconds(0.25);
        CastSkill(*page, *skill);
        co_await engine::Seconds(0.6);
        LandSkill(*page, *skill);
        co_await engine::Seconds(1.8);
    }
}

void HeroInfoView::SetInfoTypeChange() {
    PATCHABLE(HeroInfoView::SetInfoTypeChange);
    // The position runs from 0 on the first page to 1 on the second. At 0.3 the slider stands at
    // 30 and the title is still the skill's; at 0.6 it stands at 60 and the title changes, as
    // `true` becomes index 1.
    const float position = mContentPane()->m_infoselectList->scrollPane()->fractionX();
    mContentPane()->m_infoslider->setValue(100 * position);
    TypeInfoChanged(position > 0.5f);
}

void HeroInfoView::SetInfoTypeChangeBegin() {
    PATCHABLE(HeroInfoView::SetInfoTypeChangeBegin);
    m_BeginTouch = 100 * mContentPane()->m_infoselectList->scrollPane()->fractionX();
}

// A short swipe is enough to turn the page.
void HeroInfoView::SetInfoTypeChangeEnd() {
    PATCHABLE(HeroInfoView::SetInfoTypeChangeEnd);
    constexpr float enough = 15;
    ui::ScrollPane* pane = mContentPane()->m_infoselectList->scrollPane();
    const float now = 100 * pane->fractionX();
    // Starting from the first page, 16 percent turns to the second and 15 does not. Starting from
    // the second, 84 goes back and 85 stays. At rest, 0 and 100 give the same page by either rule,
    // so a touch that ends elsewhere in the window turns nothing.
    const bool second = m_BeginTouch < 50 ? now > enough : now >= 100 - enough;
    pane->setFractionX(second, true);
}

void HeroInfoView::TypeInfoChanged(int index) {
    PATCHABLE(HeroInfoView::TypeInfoChanged, index);
    const SkillConfig* skill = Skill();
    mContentPane()->m_skilltitle->setText(index == 1 ? std::string(aboutTitle)
                                          : skill    ? UIHepler::GetString(skill->name)
                                                     : "");
}
