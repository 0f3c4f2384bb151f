/*
 * Builds the guild page from GuildProxy's data and turns taps into requests or other windows.
 * OnShown() asks for the guild and its events and draws what is already there; RefreshUI() and a
 * new event list draw again. For the wall, ShowWall() picks a chat or event row for each entry and
 * EventTypeUI() fills it, treating ids above m_lastSeen as new, so m_lastSeen moves on only after
 * the rows are drawn. A chat message waits in m_said from the time its request is queued until the
 * reply or the event list shows that it arrived.
 */
#include "client/guild/guild_hall_view.h"

#include <algorithm>
#include <map>

#include "client/account/account_prox.h"
#include "client/config/text_id.h"
#include "client/core/date_time.h"
#include "client/core/helper.h"
#include "client/guide/guide_sys.h"
#include "client/guild/guild_gold_view.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_review_view.h"
#include "client/guild/guild_sys.h"
#include "client/guild/guild_window_helpers.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"

using Guild::UI_chatitem;
using Guild::UI_eventItem;

REGISTER_WINDOW(GuildHallView, Layer::Page);

static const TextId battleNeedsMembers = 60026;

void GuildHallView::OnInit() {
    isBase = true;
    Guild::UI_Guild_HallUI& view = *mContentPane();
    view.onSwipe.set({this, &GuildHallView::OnSwipeGesture});
    view.m_info_btn->onClick.set([] {
        const GuildData& guild = GuildProxy::inst().mData;
        // std::stoi throws on an empty string, so a tap does nothing until there is a guild id.
        if (!guild.guildId.empty()) GuildSys::inst().ShowGuildInfoViewByGuildId(std::stoi(guild.guildId), false);
    });
    view.m_reviewBtn->onClick.set([] {
        GuildProxy::inst().ApplyListRqst();
        uiWindowManager::inst().ShowWindow<GuildReviewView>();
    });
    view.m_donatBtn->onClick.set([] { GuildProxy::inst().DonateListRqst(); });
    view.m_guildShopBtn->onClick.set([] { GuildSys::inst().ShowGuildShopView(E_GuildShopType::Mystery); });
    view.m_guildGoldBtn->onClick.set([] { uiWindowManager::inst().ShowWindow<GuildGoldView>(); });
    view.m_guildBattleBtn->onClick.set({this, &GuildHallView::OpenTeamBattle});
    view.m_fushiBtn->onClick.set([] { BattleMainSys::inst().ShowRuneBoxView(); });
    view.m_chat_input->onFocusLost.set({this, &GuildHallView::SendChat});
    view.m_chatBtn->onClick.set({this, &GuildHallView::SendChat});
}

void GuildHallView::AddListeners() {
    m_listening.to(this, &GuildHallView::EventListDataRspd);
    m_listening.to(this, &GuildHallView::ChatDataRspd);
}

void GuildHallView::OnShown() {
    GuildProxy::inst().GetGuildRqst();
    GuildProxy::inst().EventListRqst();
    SetInfo();
    mContentPane()->m_born->play();
}

void GuildHallView::RefreshUI() {
    PATCHABLE(GuildHallView::RefreshUI);
    SetInfo();
}

void GuildHallView::SetInfo() {
    PATCHABLE(GuildHallView::SetInfo);
    Guild::UI_Guild_HallUI& view = *mContentPane();
    const GuildProxy& model = GuildProxy::inst();
    int cups = 0;
    for (const GuildMember& member : model.mData.memberList) cups += member.cup;
    view.m_guild_name->setText(model.mData.guildName);
    view.m_jb_num->setText(Helper::GetMoneyStr(cups));
    GuildWindowHelpers::ShowBadge(view.m_guild_badgeicon, model.mData.guildBadge);
    view.m_hasCardCon.show(!model.DonateList.donateList.empty());
    view.m_hasPrizesCon.show(model.m_guildTeamBattleOpening > 0 && model.HasTeamPrizes());
    view.m_isMineFullCon.show(model.IsMineFull());
    view.m_reviewBtn->setVisible(model.OwnJob() > EGuildJob::Common);
    view.m_guildBattleBtn->setVisible(model.m_guildTeamBattleOpening > 0);
    // m_guildTeamBattleOpening hides the button, while m_guildTeamBattleUnlock merely greys it:
    // with 1 and 0 it is visible and grey, and OpenTeamBattle() answers a tap with a tip.
    view.m_guildBattleBtn->setGreyed(model.m_guildTeamBattleUnlock < 1);
    ShowWall();
}

void GuildHallView::OpenTeamBattle() {
    PATCHABLE(GuildHallView::OpenTeamBattle);
    if (GuildProxy::inst().m_guildTeamBattleUnlock > 0) return GuildProxy::inst().GetGuild_TeamBattleDataRqst();
    FloatTipsController::inst().ShowTips(battleNeedsMembers);
}

// ---- Chat and events

// Scrolls to the end only if there is a new entry. Otherwise players can go on reading older ones.
void GuildHallView::ShowWall() {
    PATCHABLE(GuildHallView::ShowWall);
    const std::vector<GuildEvent>& events = GuildProxy::inst().GuildEvents;
    ui::List& wall = *mContentPane()->m_chatlist;
    // Set before show(), which needs it to create the rows. It must pair with the casts in
    // EventTypeUI(), which fill a row by the layout chosen here.
    wall.itemProvider = [](int index) -> std::string {
        const GuildEvent& event = GuildProxy::inst().GuildEvents.at(static_cast<size_t>(index));
        return event.eventType == EGuildEventType::Chat ? UI_chatitem::URL : UI_eventItem::URL;
    };
    wall.show(events.size(), this, &GuildHallView::EventTypeUI);
    if (events.empty() || events.back().eventId == m_lastSeen) return;
    // EventTypeUI() compares with the old id while show() fills the rows. If this were set any
    // earlier, no row would count as new.
    m_lastSeen = events.back().eventId;
    // Chat rows change their height while they are filled, so the layout must be settled before
    // the scroll position is worked out.
    wall.ensureBounds();
    wall.scrollToView(static_cast<int>(events.size()) - 1);
}

// Shows a row of the chat. New rows appear one after another, by their `order` from 0. All others have a negative
// `order` and appear immediately.
static void showChatRow(ui::Transition& hide, ui::Transition& born, int order) {
    constexpr double between = 0.1;
    // Once ShowWall() has moved m_lastSeen on, a redraw gives the same row a negative order.
    // Leaving here keeps that redraw from cutting the animation short.
    if (order < 0 && born.playing()) return;  // the row is still appearing
    hide.stop();
    if (order < 0) return born.play({}, 1, 0, born.duration());
    hide.play();
    // The hide transition keeps the row out of sight until its turn. If it lasts 0.2, the row with
    // order 2 starts to appear after 2 * 0.1 + 0.2 = 0.4.
    born.play({}, 1, order * between + hide.duration());
}

void GuildHallView::EventTypeUI(int index, ui::Component& row) {
    PATCHABLE(GuildHallView::EventTypeUI, index, row);
    constexpr int visibleRows = 6;
    const std::vector<GuildEvent>& events = GuildProxy::inst().GuildEvents;
    const GuildEvent& event = events.at(static_cast<size_t>(index));
    // With ids in rising order, the number of seen events is the index of the first new one: ids
    // 5, 6, 7, 8 and an m_lastSeen of 6 give 2.
    const int firstNew = static_cast<int>(
        std::ranges::count_if(events, [&](const GuildEvent& one) { return one.eventId <= m_lastSeen; }));
    // At most the last six rows take turns. With 20 events, all new, index 14 gets 0 and index 19
    // gets 5, while index 13 gets -1 and appears at once. With 4 events the second value is -2, so
    // firstNew decides.
    const int order = index - std::max(firstNew, static_cast<int>(events.size()) - visibleRows);
    if (auto* chat = dynamic_cast<UI_chatitem*>(&row)) {
        showChatRow(*chat->m_hideAlpha, *chat->m_born, order);
        chatRender(event, *chat);
    } else if (auto* news = dynamic_cast<UI_eventItem*>(&row)) {
        showChatRow(*news->m_hideplpha, *news->m_born, order);
        EventRender(event, *news);
    }
}

// Returns the page of the row's layout that has the text for this event.
static int eventTextPage(EGuildEventType type) {
    using enum EGuildEventType;
    constexpr int empty = 4;
    static const std::map<EGuildEventType, int> pages = {{Enter, 0},
                                                         {Leave, 1},
                                                         {JobUp, 2},
                                                         {JobDown, 3},
                                                         {BeKick, 5},
                                                         {Create, 6},
                                                         {Transfer, 7},
                                                         {BeImpeach, 8},
                                                         {BePresident, 9},
                                                         {Expedition, 10},
                                                         {GuildTeamBattleLevelPass, 11},
                                                         {GuildTeamBattleFinalOpen, 12}};
    const auto page = pages.find(type);
    return page == pages.end() ? empty : page->second;
}

void GuildHallView::EventRender(const GuildEvent& event, UI_eventItem& row) {
    PATCHABLE(GuildHallView::EventRender, event, row);
    row.m_typeCon->setSelectedIndex(eventTextPage(event.eventType));
    row.m_allowTxt->setText(event.nickName);
    row.m_expeditionText->setVar("name1", event.nickName)
        ->setVar("name2", event.eventCont)
        ->setVar("star", std::to_string(event.eventParam))
        ->applyVars();
    row.m_guildteamText->setVar("name2", GetColorString(event.eventParam))->applyVars();
    row.ensureBounds();
    row.m_line->setX((row.width() - row.m_line->width()) / 2);
}

std::string GuildHallView::GetColorString(int index) {
    PATCHABLE(GuildHallView::GetColorString, index);
    static const TextId colours[] = {60027, 60028, 60029, 60030};  // green, red, blue, yellow
    // Colours count from 1: 1 gives the first text, 4 the last, and 0 or 5 an empty string.
    return index >= 1 && index <= std::ssize(colours) ? std::string(colours[index - 1]) : "";
}

void GuildHallView::chatRender(const GuildEvent& event, UI_chatitem& row) {
    PATCHABLE(GuildHallView::chatRender, event, row);
    row.m_name->setText(event.nickName);
    row.m_level->setText(GuildSys::inst().GetMemberJob(event.memberJob));
    row.m_title->setText(event.eventCont);
    constexpr float twoLines = 160, oneLine = 122;
    row.setHeight(twoLines);
    // More than one and a half font sizes means a second line: at size 20 the limit is 30, so a
    // text height of 26 gives 122 and one of 52 gives 160.
    row.setHeight(row.m_title->textHeight() > 1.5f * row.m_title->fontSize() ? twoLines : oneLine);
    row.m_item_time->setText(DateTime::FromUnix(event.eventTime).ToString("yyyy/MM/dd HH:mm:ss"));
    row.m_selfCon.show(event.userId == AccountProx::inst().getUId());
    UIHepler::SetAvatarAndFrame(row.m_headicon, event.head, event.headFrame);
    // The id is copied because the event list can be replaced before the tap. The row's position
    // is read at the tap, since the wall may have scrolled by then.
    row.m_headicon->onClick.set([id = event.userId, &row] {
        GuildSys::inst().SetShowSample(row.localToRoot(engine::Vec2{}).y, true);
        GuildProxy::inst().GuildMemberInfo(id);
    });
}

// ---- Sending a message

void GuildHallView::SendChat() {
    PATCHABLE(GuildHallView::SendChat);
    ui::InputField* field = mContentPane()->m_chat_input;
    // Comes before the text is read, so the comparison, the request and m_said all use the masked
    // words.
    GuildWindowHelpers::MaskWords(field);
    NetManager& net = NetManager::inst();
    // The field can also lose its focus as the page closes, and isShowing() keeps that from
    // sending a half-written message.
    if (field->text().empty() || !isShowing()) return;
    // A tap on the button first takes the focus from the field, so the same text comes twice. ChatRqst() ignores that.
    if (field->text() != m_said && net.MustWaitFor(CG_Guild_Chat_Rqst::wCmd)) return;
    GuildProxy::inst().ChatRqst(field->text());
    // Remembered only if the request is really queued. Otherwise a text that was not sent would be
    // taken for one on its way.
    if (net.isQueued(CG_Guild_Chat_Rqst::wCmd)) m_said = field->text();
}

void GuildHallView::ChatDataRspd(const GC_Guild_Chat_Rspd& reply) {
    PATCHABLE(GuildHallView::ChatDataRspd, reply);
    if (reply.errorCode == 0) ClearChat();
}

// Empties the input field, unless the player has changed the text since sending it.
void GuildHallView::ClearChat() {
    PATCHABLE(GuildHallView::ClearChat);
    ui::InputField* field = mContentPane()->m_chat_input;
    // m_said is emptied in either case. If "hi" was sent and the field now has "hi all", the field
    // stays as it is and nothing counts as being sent any more.
    if (field->text() == std::exchange(m_said, "")) field->setText("");
}

// The list may bring the player's own message although the reply to it was lost. It was sent, so empty the field.
void GuildHallView::EventListDataRspd(const GC_Guild_EventList_Rspd& reply) {
    PATCHABLE(GuildHallView::EventListDataRspd, reply);
    if (reply.errorCode != 0) return;
    const auto isSentMessage = [&](const GuildEvent& event) {
        return event.userId == AccountProx::inst().getUId() && event.eventCont == m_said;
    };
    // Without the empty test, an event of the player's that has no text would match an empty
    // m_said.
    if (!m_said.empty() && std::ranges::any_of(reply.eventList, isSentMessage)) ClearChat();
    // Draws GuildProxy's GuildEvents, not the reply, so the proxy must have stored the list before
    // this handler runs.
    ShowWall();
}

// ---- Changing the tab

void GuildHallView::CrossMovie(MovieType type) {
    PATCHABLE(GuildHallView::CrossMovie, type);
    Slide(*this, type, [] { GuideSys::inst().OfferStep(); });
}

void GuildHallView::OnSwipeGesture(engine::Vec2 way) {
    PATCHABLE(GuildHallView::OnSwipeGesture, way);
    // The swipe is left to MainView, and is dropped if that window isn't showing.
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->SwipeView(way);
}
