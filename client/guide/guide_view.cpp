#include "client/guide/guide_view.h"

#include <cstdio>

#include "client/config/guide_config.h"
#include "client/guide/guide_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/scene/tween.h"
#include "engine/toolkit/root.h"

REGISTER_WINDOW(GuideView, Layer::Top);

using engine::Rect;
using engine::Vec2;

// "120_80"
static Vec2 pair(const std::string& text, Vec2 otherwise) {
    Vec2 value;
    const bool read = std::sscanf(text.c_str(), "%f_%f", &value.x, &value.y) == 2;
    return read && !(value == Vec2{}) ? value : otherwise;
}

void GuideView::OnInit() {
    PATCHABLE(GuideView::OnInit);
    Guide::UI_GuideView& view = *mContentPane();
    for (ui::Graph* dark : {view.m_n0, view.m_n2, view.m_n3, view.m_n4})
        dark->onClick.set({this, &GuideView::SkipGuideView});
    view.m_window->onClick.set({this, &GuideView::HoleClicked});
}

void GuideView::OnHide() {
    PATCHABLE(GuideView::OnHide);
    GuideSys::inst().m_IsMouseMove = false;
    GuideSys::inst().currGuideCfg = nullptr;
    m_onHole = {};
}

// The mask lies around the hole on all sides.
void GuideView::PlaceHole(Rect hole) {
    PATCHABLE(GuideView::PlaceHole, hole);
    Guide::UI_GuideView& view = *mContentPane();
    const float width = ui::Root::inst().width(), height = ui::Root::inst().height();
    const auto lay = [](ui::Widget* part, float x, float y, float w, float h) {
        part->setPosition(x, y);
        part->setSize(std::max(w, 0.f), std::max(h, 0.f));
    };
    lay(view.m_window, hole.x, hole.y, hole.width, hole.height);
    lay(view.m_n0, 0, 0, width, hole.y);
    lay(view.m_n2, 0, hole.y, hole.x, hole.height);
    lay(view.m_n3, hole.x + hole.width, hole.y, width - hole.x - hole.width, hole.height);
    lay(view.m_n4, 0, hole.y + hole.height, width, height - hole.y - hole.height);
}

ui::Widget* GuideView::Display(const GuideConfig& step) {
    PATCHABLE(GuideView::Display, step);
    Guide::UI_GuideView& view = *mContentPane();
    view.m_maskCon->setSelectedIndex(step.mask);
    view.m_showtip->setSelectedIndex(step.tips);
    view.m_tipPosCon->setSelectedIndex(step.tipPos);
    view.m_desc->setText(UIHepler::GetString(step.desc));
    ui::Widget* target = GuideSys::inst().NameGetObj(step);
    m_target = target;
    m_hasTarget = target;
    view.m_Showmouse->setSelectedIndex(target ? step.arrow : 0);
    if (!target) {
        // Any tap goes on.
        PlaceHole({0, 0, ui::Root::inst().width(), ui::Root::inst().height()});
        return nullptr;
    }
    const Vec2 at = target->localTo(&view, {});
    const Vec2 shift = pair(step.posOffset, {-10, -10});
    const Vec2 size = pair(step.rectArea, {target->width() + 20, target->height() + 20});
    PlaceHole({at.x + shift.x, at.y + shift.y, size.x, size.y});
    if (step.arrow == 1) PointAt(step, *target);
    return target;
}

void GuideView::PointAt(const GuideConfig& step, const ui::Widget& target) {
    PATCHABLE(GuideView::PointAt, step, target);
    ui::Widget* hand = mContentPane()->m_n9;
    const Vec2 corner = target.localTo(mContentPane(), {});
    const Vec2 scale = pair(step.scaleDirection, {1, 1});
    hand->setScale(scale.x, scale.y);
    const bool above = step.arrowDirection < 1;
    const Vec2 to = above ? Vec2{corner.x + target.width() / 2 - hand->width() / 2, corner.y - hand->height()} : corner;
    const Vec2 from{ui::Root::inst().width() / 2, ui::Root::inst().height() / 2};
    GuideSys::inst().m_IsMouseMove = true;
    engine::Tween::run(hand, 0.2, [hand, from, to](float way) {
        const Vec2 at = from + (to - from) * way;
        hand->setPosition(at.x, at.y);
    })->onComplete([] { GuideSys::inst().m_IsMouseMove = false; });
}

void GuideView::ShowOneGroupGuide(int indexID, const engine::Action<>& callback) {
    PATCHABLE(GuideView::ShowOneGroupGuide, indexID, callback);
    const GuideConfig* step = GuideconfigManager::Instance().GetOneGroupConfig(indexID);
    if (!step) return Hide();
    Display(*step);
    GuideSys& guide = GuideSys::inst();
    guide.m_CurGuideIndex = step->nextID;
    guide.SetNetGuideIndex(step->nextID, 1);
    const GuideConfig* next = GuideconfigManager::Instance().GetOneGroupConfig(step->nextID);
    const bool goesOn = next && next->uiName == step->uiName;
    m_onHole = [this, callback, goesOn] {
        callback();
        if (goesOn)
            GuideSys::inst().ShowGuideView(GuideSys::inst().m_CurGuideIndex);
        else
            Hide();
    };
}

void GuideView::ShowGuide() {
    PATCHABLE(GuideView::ShowGuide);
    const GuideConfig* step = GuideSys::inst().currGuideCfg;
    if (!step) return Hide();
    Display(*step);
    GuideSys::inst().SetNetGuideIndex(step->step + 1, step->group);
    m_onHole = [] { GuideSys::inst().GuideComplete(); };
}

void GuideView::HoleClicked() {
    PATCHABLE(GuideView::HoleClicked);
    const engine::Ref<ui::Widget> target = m_target;
    const engine::Action<> done = m_onHole;
    done();
    if (target) target->click();
}

// Whoever taps elsewhere again and again doesn't want to be led; whose target is gone needn't be.
void GuideView::SkipGuideView() {
    PATCHABLE(GuideView::SkipGuideView);
    constexpr int patience = 5, firstBehindTheOpening = 10;
    if (m_hasTarget && m_target && m_target->visible()) {
        if (GuideSys::inst().m_CurGuideIndex < firstBehindTheOpening || ++m_PressIndex <= patience) return;
    }
    m_PressIndex = 0;
    Hide();
}
