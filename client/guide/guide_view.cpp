/*
 * Draws a tutorial step as four dark areas around a hole, and turns taps into progress in
 * GuideSys. ShowOneGroupGuide() and ShowGuide() both fill the window through Display(), which sets
 * m_step and m_target for the other methods. After that, Follow() keeps the hole on the target and
 * counts how long the target has been out of reach. A tap in the hole lands on this window's own
 * widget, so HoleClicked() has to pass it on to the target. OnHide() clears the shared state.
 */
#include "client/guide/guide_view.h"

#include <cmath>
#include <cstdio>

#include "client/config/guide_config.h"
#include "client/guide/guide_step.h"
#include "client/guide/guide_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/device/device.h"
#include "engine/scene/tween.h"
#include "engine/toolkit/root.h"

REGISTER_WINDOW(GuideView, Layer::Top);

using GuideContent = Guide::UI_GuideView;
using engine::Rect;
using engine::Vec2;

// Parses a text such as "120_80".
static Vec2 parsePair(const std::string& text, Vec2 fallback) {
    // "120_80" gives {120, 80}. An empty text or a single number gives the fallback, as does a
    // pair equal to the default Vec2.
    Vec2 value;
    const bool read = std::sscanf(text.c_str(), "%f_%f", &value.x, &value.y) == 2;
    return read && !(value == Vec2{}) ? value : fallback;
}

void GuideView::OnInit() {
    Guide::UI_GuideView& view = *mContentPane();
    for (ui::Graph* dark : {view.m_n0, view.m_n2, view.m_n3, view.m_n4})
        dark->onClick.set({this, &GuideView::SkipGuideView});
    view.m_window->onClick.set({this, &GuideView::HoleClicked});
    view.m_n12->onClick.set({this, &GuideView::TipClicked});
}

void GuideView::AddListeners() {
    m_listening.to(engine::Device::pointerEvents(), this, &GuideView::Touched);
}

// In steps without a target, touches outside the tutorial's text reach the windows below. The text closes when the
// finger is lifted.
void GuideView::Touched(const engine::PointerEvent& touch) {
    PATCHABLE(GuideView::Touched, touch);
    // Only the start of a touch decides. Follow() acts on the result once the finger is up.
    if (touch.type != engine::PointerEvent::Down || !letsTouchesThrough()) return;
    m_isDisregarded = !isAncestorOf(ui::Root::inst().touchTarget(touch.position));
}

void GuideView::OnHide() {
    // Hiding can interrupt the hand's movement. If the flag stayed set, Follow() would no longer
    // place the hand.
    GuideSys::inst().m_IsMouseMove = false;
    // GuideSys::CheckGuide() offers no explanation while this is set.
    GuideSys::inst().currGuideCfg = nullptr;
    m_step = nullptr;
}

void GuideView::PlaceHole(Rect hole) {
    PATCHABLE(GuideView::PlaceHole, hole);
    constexpr float margin = 20;
    Guide::UI_GuideView& view = *mContentPane();
    const float width = ui::Root::inst().width(), height = ui::Root::inst().height();
    const auto place = [](ui::Widget* part, float x, float y, float w, float h) {
        part->setPosition(x, y);
        // Near the screen's edge a size can be negative: a hole at x = 5 puts the frame's left
        // edge at -15, so the left dark area gets width 0.
        part->setSize(std::max(w, 0.f), std::max(h, 0.f));
    };
    place(view.m_window, hole.x, hole.y, hole.width, hole.height);
    const float left = hole.x - margin, right = hole.x + hole.width + margin;
    // Round to whole pixels, or a gap would show between two dark areas.
    const auto onPixel = [scale = ui::Root::inst().scale()](float y) { return std::round(y * scale) / scale; };
    // At scale 1.5, an edge at 33 is 49.5 pixels, which rounds to 50 and gives 33.33. The areas
    // that meet at an edge use the same rounded value.
    const float top = onPixel(hole.y - margin), bottom = onPixel(hole.y + hole.height + margin);
    place(view.m_frame, left, top, right - left, bottom - top);
    place(view.m_n0, 0, 0, width, top);
    place(view.m_n2, 0, top, left, bottom - top);
    place(view.m_n3, right, top, width - right, bottom - top);
    place(view.m_n4, 0, bottom, width, height - bottom);
}

// Lets the player tap anywhere to continue. In steps that let touches through to the windows below, they must tap the
// text instead.
void GuideView::PlaceWithoutTarget() {
    PATCHABLE(GuideView::PlaceWithoutTarget);
    // With the hole as large as the screen, all four dark areas shrink to nothing, and m_window
    // takes the taps.
    PlaceHole({0, 0, ui::Root::inst().width(), ui::Root::inst().height()});
    if (!letsTouchesThrough()) return;
    const Guide::UI_GuideView& view = *mContentPane();
    const Rect words = view.m_n8->localToRoot(Rect{0, 0, view.m_n8->width(), view.m_n8->height()});
    view.m_window->setPosition(words.x, words.y);
    view.m_window->setSize(words.width, words.height);
}

void GuideView::Display(const GuideConfig& step) {
    PATCHABLE(GuideView::Display, step);
    Guide::UI_GuideView& view = *mContentPane();
    view.m_maskCon.show(step.mask);
    view.m_showtip.show(step.tips);
    view.m_tipPosCon.show(static_cast<GuideContent::TipPosCon>(step.tipPos));
    view.m_desc->setText(UIHepler::GetString(step.desc));
    view.m_desc->typeOut(0.02);
    // Must be set before the calls below, because letsTouchesThrough(), Follow() and PointAt()
    // read it.
    m_step = &step;
    m_lost = 0;
    m_target = GuideSys::inst().NameGetObj(step);
    view.m_Showmouse.show(m_target && step.arrow);
    m_isDisregarded = false;
    if (!m_target) return PlaceWithoutTarget();
    // Runs before PointAt(), because it computes m_handTo, where the hand's movement ends.
    Follow();
    if (step.arrow) PointAt(*m_target);
}

void GuideView::PointAt(const ui::Widget& target) {
    PATCHABLE(GuideView::PointAt, target);
    // Follow() may have just let the step go, and OnHide() clears m_step.
    if (!m_step) return;
    ui::Widget* hand = mContentPane()->m_n9;
    const Vec2 scale = parsePair(m_step->scaleDirection, {1, 1});
    hand->setScale(scale.x, scale.y);
    const Vec2 from{ui::Root::inst().width() / 2, ui::Root::inst().height() / 2};
    GuideSys::inst().m_IsMouseMove = true;
    engine::Tween::run(hand, 0.2, [this, hand, from](float progress) {
        // Reads m_handTo anew in each frame, so the hand still arrives if the target moves
        // meanwhile.
        const Vec2 at = from + (m_handTo - from) * progress;
        hand->setPosition(at.x, at.y);
    })->onComplete([] { GuideSys::inst().m_IsMouseMove = false; });
}

void GuideView::Follow() {
    PATCHABLE(GuideView::Follow);
    if (!m_step || m_step->mask == 0) return;
    constexpr double patience = 0.5;
    setTouchable(false);  // look for the target below this window
    // A step that names a target but found none counts as lost. A step that names none only needs
    // its window to be open.
    const bool canTapTarget = m_target ? ui::Root::inst().canTap(m_target)
                                       : m_step->targetName.empty() && GuideSys::isWindowOpen(m_step->uiName);
    setTouchable(true);
    // Only an unbroken loss counts: 0.3 seconds, one good frame and another 0.3 seconds don't
    // close the step.
    m_lost = canTapTarget ? 0 : m_lost + engine::Clock::deltaTime();
    if (m_lost > patience) return LetGo();
    if (m_isDisregarded && !engine::Device::isPointerDown()) return GuideSys::inst().GuideComplete();
    if (letsTouchesThrough()) return PlaceWithoutTarget();  // the window's size may have changed
    if (!m_target) return;

    const Rect target = m_target->localToRoot({0, 0, m_target->width(), m_target->height()});
    const Vec2 shift = parsePair(m_step->posOffset, {10, 10});
    // By default the hole is 10 units inside the target on each side. A target of 200 x 100 at
    // (50, 60) gets a hole of 180 x 80 at (60, 70).
    const Vec2 size = parsePair(m_step->rectArea, {target.width - 20, target.height - 20});
    PlaceHole({target.x + shift.x, target.y + shift.y, size.x, size.y});
    const bool above = m_step->arrowDirection < 1;
    m_handTo = above ? Vec2{target.x + target.width / 2, target.y - 200} : Vec2{target.x, target.y};
    if (!GuideSys::inst().m_IsMouseMove) mContentPane()->m_n9->setPosition(m_handTo.x, m_handTo.y);
}

// Closes the window and goes back a step. GuideSys shows the step again later.
void GuideView::LetGo() {
    PATCHABLE(GuideView::LetGo);
    // Must come before Hide(), because OnHide() clears m_step. TakeBack() ignores explanations, so
    // those just close.
    if (m_step) GuideSys::inst().TakeBack(*m_step);
    Hide();
}

void GuideView::ShowOneGroupGuide(int indexID, const engine::Action<>& callback) {
    PATCHABLE(GuideView::ShowOneGroupGuide, indexID, callback);
    const GuideConfig* step = GuideconfigManager::Instance().GetOneGroupConfig(indexID);
    if (!step) return Hide();
    Display(*step);
    GuideSys& guide = GuideSys::inst();
    // From here on, m_CurGuideIndex is one step ahead of the step on the screen. TakeBack() relies
    // on this to recognise a step that it may undo.
    guide.m_CurGuideIndex = step->nextID;
    guide.SetNetGuideIndex(step->nextID, 1);
    const GuideConfig* next = GuideconfigManager::Instance().GetOneGroupConfig(step->nextID);
    const bool goesOn = next && next->uiName == step->uiName;
    // Forgets the previous tap, so that RepeatLast() can tell whether this step's target was
    // tapped.
    guide.NoteTap(0);
    // Reads m_CurGuideIndex only at the tap, after the callback, which may have changed it. If the
    // next step belongs to another window, this one hides.
    m_onHole = [this, callback, goesOn, indexID] {
        GuideSys::inst().NoteTap(indexID);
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
    // Saved as soon as it is shown, so the explanation doesn't return after a new login even if
    // the player never closes it.
    GuideSys::inst().SetNetGuideIndex(step->step + 1, step->group);
}

void GuideView::HoleClicked() {
    PATCHABLE(GuideView::HoleClicked);
    // Keeps the tapped target, because the calls below may display another step and replace
    // m_target.
    const engine::Ref<ui::Widget> target = m_target;
    if (GuideSys::inst().currGuideCfg) {
        // Click first, because the next explanation may be about the window that opens.
        if (target) target->click();
        return GuideSys::inst().GuideComplete();
    }
    // A copy, because showing another step during the call would replace m_onHole while it runs.
    const engine::Action<> done = m_onHole;
    done();
    // Comes last, so that the tap is noted and the callback has run before the target reacts.
    if (target) target->click();
}

void GuideView::TipClicked() {
    PATCHABLE(GuideView::TipClicked);
    if (m_step && m_step->special == 1) HoleClicked();
}

// Hides the tutorial if the player keeps tapping outside the area that it leaves open.
void GuideView::SkipGuideView() {
    PATCHABLE(GuideView::SkipGuideView);
    constexpr int patience = 5;
    GuideSys& guide = GuideSys::inst();
    if (guide.currGuideCfg) return guide.GuideComplete();  // a tap elsewhere closes an explanation
    // The index is already that of the next step, so taps count from the moment when the second
    // fight's step is next.
    if (guide.m_CurGuideIndex < GuideStep::secondFight) return;
    if (uiWindowManager::inst().IsAlreadyShowed("GuildView")) HoleClicked();
    // Taps one to five return here; the sixth hides the tutorial. Rest() then keeps OnUpdate()
    // from showing it again until a step is offered.
    if (++guide.m_PressIndex <= patience) return;
    guide.m_PressIndex = 0;
    guide.SetNetGuideIndex(guide.m_CurGuideIndex, 1);
    guide.Rest();
    Hide();
}
