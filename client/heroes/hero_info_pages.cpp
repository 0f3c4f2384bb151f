// What a hero can do, shown by himself, and who he is: two pages side by side that a finger moves.
#include "client/config/skill_config.h"
#include "client/config/text_id.h"
#include "client/heroes/hero_info_view.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "engine/scene/templates.h"
#include "engine/toolkit/figure.h"

using HeroUI::UI_infoDescItem;

static constexpr int pages = 2;
static const TextId about = 10;

const SkillConfig* HeroInfoView::Skill() const {
    PATCHABLE(HeroInfoView::Skill);
    return SkillInfoConfigManager::Instance().GetConfig(m_CurHero->skill);
}

UI_infoDescItem* HeroInfoView::Page(int index) const {
    PATCHABLE(HeroInfoView::Page, index);
    return static_cast<UI_infoDescItem*>(mContentPane()->m_infoselectList->childAt(index));
}

void HeroInfoView::ShowPages() {
    PATCHABLE(HeroInfoView::ShowPages);
    mContentPane()->m_infoselectList->setNumItems(pages);
    mContentPane()->m_infoselectList->scrollPane()->setPercX(0);
    SetInfoTypeChange();
    ShowFigure();
}

void HeroInfoView::infoRener(int index, ui::Widget* row) {
    PATCHABLE(HeroInfoView::infoRener, index, row);
    auto& page = *static_cast<UI_infoDescItem*>(row);
    page.m_typeCon->setSelectedIndex(index + 1);
    page.onTouchBegin.set({this, &HeroInfoView::SetInfoTypeChangeBegin});
    page.m_tip_greytxt->setText(m_CurHero->describe);
    const SkillConfig* skill = Skill();
    page.m_tip_qiziicon->setUrl(skill ? "SkillPieces/" + skill->icon : "");
    page.m_tip_baitxt->setText(skill ? UIHepler::GetString(skill->describle) : "");
    page.m_skill_ts->setText(skill ? UIHepler::GetString(skill->features) : "");
}

// On his own two feet, instead of a picture of him.
void HeroInfoView::ShowFigure() {
    PATCHABLE(HeroInfoView::ShowFigure);
    UI_infoDescItem& page = *Page(0);
    page.m_skillVfx->setHeld(nullptr);
    if (m_shownFigure != m_CurHero->ID || !page.m_hero->holds()) {
        constexpr float size = 82;
        engine::Node* figure = engine::Templates::make("heroes/" + std::to_string(m_CurHero->ID));
        figure->setLocalScale({-size, size, size});  // seen from the front
        page.m_hero->setHeld(figure);
        m_shownFigure = m_CurHero->ID;
    }
    m_skill.stop();
    m_skill = engine::startRoutine(this, PlaySkill());
}

engine::Routine HeroInfoView::PlaySkill() {
    for (;;) {
        co_await engine::Seconds(1);
        UI_infoDescItem* page = Page(0);
        const SkillConfig* skill = Skill();
        if (!page || !skill) co_return;
        page->m_cast->play();
        co_await engine::Seconds(0.3);
        if (engine::Node* figure = page->m_hero->held())
            if (auto* animator = figure->getInChildren<engine::Animator>(true)) animator->setTrigger("IsAtk");
        co_await engine::Seconds(0.25);
        UIVfxDatas::Place(page->m_skillVfx, skill->resource, {}, 65);
        co_await engine::Seconds(2);
    }
}

void HeroInfoView::SetInfoTypeChange() {
    PATCHABLE(HeroInfoView::SetInfoTypeChange);
    const float way = mContentPane()->m_infoselectList->scrollPane()->percX();
    mContentPane()->m_infoslider->setValue(100 * way);
    TypeInfoChanged(way > 0.5f);
}

void HeroInfoView::SetInfoTypeChangeBegin() {
    PATCHABLE(HeroInfoView::SetInfoTypeChangeBegin);
    m_BeginTouch = 100 * mContentPane()->m_infoselectList->scrollPane()->percX();
}

// A short way is enough to turn the page.
void HeroInfoView::SetInfoTypeChangeEnd() {
    PATCHABLE(HeroInfoView::SetInfoTypeChangeEnd);
    constexpr float enough = 15;
    ui::ScrollPane* pane = mContentPane()->m_infoselectList->scrollPane();
    const float now = 100 * pane->percX();
    const bool second = m_BeginTouch < 50 ? now > enough : now >= 100 - enough;
    pane->setPercX(second, true);
}

void HeroInfoView::TypeInfoChanged(int index) {
    PATCHABLE(HeroInfoView::TypeInfoChanged, index);
    const SkillConfig* skill = Skill();
    mContentPane()->m_skilltitle->setText(index == 1 ? std::string(about)
                                          : skill    ? UIHepler::GetString(skill->name)
                                                     : "");
}
