// What the game offers to scripts beside the methods that they can replace.
#include <fstream>

#include "client/config/csv_helper.h"
#include "client/core/file_utils.h"
#include "client/core/game_event_type.h"
#include "client/core/logger.h"
#include "client/resources/orvel_manager.h"
#include "client/resources/qs_lua_behaviour.h"
#include "common/messages/shop.h"
#include "tests/client/client_test.h"

using engine::Files;

namespace {

// Scripts run in one shared manager. Disposing of it in the destructor ends the script state of a
// test before the base fixture is destroyed.
class Offers : public ClientTest {
  protected:
    ~Offers() override { OrvelManager::inst().Dispose(); }
    // Errors and log entries can name the chunk as "test", with lines counted from 1 within the
    // given text.
    static void run(const std::string& text) { OrvelManager::inst().DoString(text, "test"); }
    // Lists with blanks between their items.
    static std::string valueOf(const std::string& expression) {
        // Builds a chunk of three statements, which Lua accepts without separators. {1, 2, 3} ends
        // as "1 2 3", false as "false" and nil as "nil". The result has to be a global for
        // GetGlobal() to find it, and each call overwrites the one before.
        run("local value = " + expression +
            " value = type(value) == 'table' and table.concat(value, ' ') or value result = tostring(value)");
        return OrvelManager::inst().GetGlobal("result").as<std::string>();
    }
};

struct Call {
    const char *expression, *value;
};
// Every row of the table becomes a test with its own fixture object, so it doesn't build on the
// rows before it.
class Calls : public Offers, public testing::WithParamInterface<Call> {};

TEST_P(Calls, GiveWhatTheirNamesSay) {
    EXPECT_EQ(valueOf(GetParam().expression), GetParam().value);
}

// The doubled backslash in the CSV row leaves \n for Lua to turn into a line break; a real one
// would end the quoted Lua string too early. That row has two heading lines, so its data starts in
// the third, and [1] is the entry with id 7. Time zero is compared with the start of 31 December
// 1969, because in zones behind UTC it still falls on that day. XORBytes() with the same key
// undoes itself. In '{1;{2;3};4}' only the outer level is split, so {2;3} stays one item.
INSTANTIATE_TEST_SUITE_P(
    Offers, Calls,
    testing::Values(Call{"Helper.StringParseToIntArray('01:02:3', ':')", "1 2 3"},
                    Call{"Helper.FormatTimeSpanHMS(Helper.ConvertTimeToTS(93784))", "26:03:04"},
                    Call{"Helper.GetHexColorByColor(Helper.GetColorByColorHex('#FF8000'))", "FF8000FF"},
                    Call{"Helper.getRandomValuefromweights{0, 5, 0}", "1"},
                    Call{"Helper.FormatTimeToLong(TimeUtils.UnixTimestampToDateTime(0)) > 19691231000000", "true"},
                    Call{"FileUtils.GetStringMD5('')", "d41d8cd98f00b204e9800998ecf8427e"},
                    Call{"PathUtil.PathFormat{'/a', 'b c/../d e'}", "/a/d%20e"},
                    Call{"PathUtil.PathFormat{'/a', '/b'}", "/b"}, Call{"PathUtil.HeadIconPath .. 7", "headicon/7"},
                    Call{"NewExtensions.GetHDString({h = 12}, 'h') .. '!'", "12!"},
                    Call{"EncryptoUtils.decryptoStream(EncryptoUtils.encryptoStream('pearl'))", "pearl"},
                    Call{"EncryptoUtils.XORBytes(EncryptoUtils.XORBytes('pearl', 'key'), 'key')", "pearl"},
                    Call{"CSVHelper.ConvertToArrayData('{1;{2;3};4}')", "1 {2;3} 4"},
                    Call{"CSVHelper.ArrayDataConvertToVector3({'1', '2.5', '3'}).y", "2.5"},
                    Call{"CSVHelper.ReadConfigFromStr('id(k:u),name\\nkey,text\\n7,pearl')[1].name", "pearl"},
                    Call{"#CSVHelper.ReadConfigFromCSV('hero_mobile') == #HeroconfigManager:GetAllConfig()", "true"},
                    Call{"#CSVHelper.ReadConfigFromCSV('language_mobile', false, true).md5", "32"},
                    Call{"SystemLanguageConfigManager:GetLanguagePath('English')", "EN"},
                    Call{"languageconfigManager:GetLanguageCfgNameById(10002)", "EN_str_mobile"},
                    Call{"stringTableconfigManager:GetString(10010, 3)", "3d"},
                    Call{"GameStatesManager.Inst() == GameStatesManager and GamePlayController.ui == nil", "true"},
                    Call{"PlayerPrefsUtil.GetStringPlayerPrefs(10002)", "nil"},
                    Call{"BattleMainSys:AchieveSucCount()", "0"}, Call{"NetPlayLogic:ChangeTypeToStr(3)", "Blue，"},
                    Call{"NetPlayLogic:ChangeTypeToStr(5) .. '!'", "!"},
                    Call{"gameDataPorx:getHeroInfoByType(2) ~= nil", "true"}, Call{"LocalDataUtils.getInt(2, 5)", "5"},
                    Call{"Json.encode(HeroconfigManager:GetConfig(20001)):sub(1, 1)", "{"},
                    Call{"Json.decode(Json.encode(HeroconfigManager:GetConfig(20001))).ID", "20001"},
                    Call{"TimeCoolDown.checkTimeSpanLong(1) and not TimeCoolDown.checkTimeSpanLong(1)", "true"}));

class Refused : public Offers, public testing::WithParamInterface<const char*> {};

// EXPECT_THROW accepts ScriptError and nothing else, so a failure inside the C++ functions has to
// arrive as an error of the script.
TEST_P(Refused, WithAnErrorOfTheScript) {
    EXPECT_THROW(run(GetParam()), engine::ScriptError);
}

// Both ends of a copy or an archive are checked: CopyDirectory() is refused for its target and
// Compress() for its source. An absolute path outside the data folder fails like one that climbs
// out with '..'. The long CSV text is built in Lua by rep(), 262144 times the same 8 characters.
INSTANTIATE_TEST_SUITE_P(
    Offers, Refused,
    testing::Values("FileUtils.loadTxtFile('../secret')", "FileUtils.loadTxtFile('/etc/passwd')",
                    "FileUtils.CopyDirectory('notes', '/tmp/notes')", "ZipUtils.Compress('/etc', 'all.zip')",
                    "FileUtils.serializeData({}, 'a/../../b')", "ZipUtils.Decompress('', '../out', nil, true)",
                    "FileUtils.loadTxtFile('preferences.json')", "FileUtils.loadFile('./native_login')",
                    "ZipUtils.Compress('', 'all.zip')", "ZipUtils.Decompress('', '', nil, true)",
                    "CSVHelper.ReadConfigFromStr(('id,name\\n'):rep(1 << 18))", "Logger.LOG_PATH = '/etc/log'",
                    "Logger.ENABLED = 'yes'", "CSVHelper.ReadConfigFromCSV('../hero_mobile')",
                    "PathUtil.PathFormat{'a', 'b'}", "Helper.StringParseToIntArray('1::2', ':')",
                    "Helper.StringParseToIntArray('1', '::')", "TimeCoolDown.checkTimeSpan(1000000, 5)"));

TEST_F(Offers, FilesStayBelowTheDataFolder) {
    // Relative paths start at the data folder, which is why the checks below put folder in front.
    // The files under notes are written in this order on purpose: the copy is made when only
    // deep/one.txt exists.
    run(R"(
        FileUtils.saveFileCheckDir('pearl', 'notes/deep/one.txt')
        FileUtils.CopyDirectory('notes', 'notes/copy')
        FileUtils.saveTxtFileUnicode('notes/two.txt', 'a\u{1F600}')
        FileUtils.serializeData({name = 'pearl', sizes = {3, 4}}, 'notes/three')
        FileUtils.serializeDataCrypto({name = 'pearl'}, 'notes/four'))");
    EXPECT_EQ(Files::read(folder + "/notes/copy/deep/one.txt"), "pearl");
    // A copy that followed its own target would create copy/copy and go on from there.
    EXPECT_FALSE(Files::exists(folder + "/notes/copy/copy"));
    // A character above U+FFFF takes two UTF-16 units. 1F600 less 10000 is F600; its upper ten
    // bits give D83D and its lower ten DE00, each written with the low byte first. With 'a' this
    // makes 6 bytes, and the explicit length keeps the zeros among them.
    EXPECT_EQ(Files::read(folder + "/notes/two.txt"), std::string("a\0\x3D\xD8\x00\xDE", 6));
    // saveTxtFileUnicode() wrote no byte order mark, so the test adds FF FE itself before it reads
    // the file as text. The result is UTF-8 again, as Lua strings in this test are.
    FileUtils::saveFile("\xFF\xFE" + *Files::read(folder + "/notes/two.txt"), folder + "/notes/two.txt");
    EXPECT_EQ(valueOf("FileUtils.loadTxtFile('notes/two.txt')"), "a\U0001F600");
    // The list comes back as a table, which valueOf() joins to "3 4". The path is absolute this
    // time and still accepted, since it leads into the data folder.
    EXPECT_EQ(valueOf("FileUtils.deserializeData('" + folder + "/notes/three').sizes"), "3 4");
    EXPECT_EQ(Files::read(folder + "/notes/four")->find("pearl"), std::string::npos);
    // FileUtils writes the encrypted file and EncryptoUtils reads it, so both must agree on the
    // format.
    EXPECT_EQ(valueOf("EncryptoUtils.deserializeDataCrypto('notes/four').name"), "pearl");
    EXPECT_EQ(valueOf("FileUtils.deserializeData('notes/five')"), "nil");
}

TEST_F(Offers, WriteIntoTheLog) {
    // The format takes its arguments by number and not by order: {1} comes first and picks the
    // second argument. LogCallInfo() reports the place of its caller, here the second line of the
    // chunk.
    run("Logger.ENABLED = true Logger.LogFormat('{1} of {0:00}', 5, 'pearl') "
        "Logger.Print('plain')\nLogger.LogCallInfo()");
    // A warning is written even while ENABLED is false.
    run("Logger.ENABLED = false Logger.LogFormat('silent {0}', 5) Logger.warning('loud {0}', 5)");
    EXPECT_TRUE(logged("pearl of 05\nplain\n[test:2] called\nloud 5\n"));
}

// Listeners may take anything; what is raised must fit those of the game.
TEST_F(Offers, EventsWithAllThatTheyTell) {
    struct Listener {
        std::string heard;
        void hear(int task, int now, int before) { heard += std::to_string(task + now + before); }
    } listener;
    // The same event gets a C++ listener here and a Lua listener below, so that one trigger has to
    // serve both.
    EventCtrl::inst().AddEventListener(GameEventType::EVENT_TASKSTATUSCHANGE, &listener, &Listener::hear);
    // Events can be named by text or by number. Each listener adds a blank after its entry, which
    // keeps the entries apart in heard. Their order is the order of the triggers, with the reply
    // of the shop last.
    run(R"(
        heard = ''
        function hear(a, b) heard = heard .. tostring(a) .. tostring(b) .. ' ' end
        function bought(reply) heard = heard .. reply.message .. reply.errorCode .. #reply.itemList .. ' ' end
        EventCtrl:AddEventListener('EVENT_TASKSTATUSCHANGE', hear)
        EventCtrl:AddEventListener(5, hear)
        EventCtrl:AddEventListener(10603, bought)
        EventCtrl:TriggerEvent('EVENT_TASKSTATUSCHANGE', 100, 20, 3)
        EventCtrl:TriggerEvent(5, 1, 'two'))");
    GC_Shop_Buy_Rspd reply;
    reply.message = "sold out";
    EventCtrl::inst().ServerRspd(reply);
    // Both calls fail because of the C++ listener, as hear() itself would take any arguments. The
    // check of listener.heard after them proves that it wasn't called with a part of the
    // arguments.
    EXPECT_THROW(run("EventCtrl:TriggerEvent('EVENT_TASKSTATUSCHANGE', 'one', 2, 3)"), engine::ScriptError);
    EXPECT_THROW(run("EventCtrl:TriggerEvent('EVENT_TASKSTATUSCHANGE', 1)"), engine::ScriptError);
    EXPECT_EQ(listener.heard, "123");
    // "10020 " is 100 and 20, "1two " comes from event 5, and "sold out00 " is the message
    // followed by error code 0 and no items.
    EXPECT_EQ(valueOf("heard"), "10020 1two sold out00 ");
    run("EventCtrl:RemoveEventListener(5, hear)");
    EXPECT_EQ(valueOf("EventCtrl:ContainsEvent(5)"), "false");
    // GetEventDelegate() gives an object whose Invoke() calls the listeners directly. The sum 15
    // is appended as text, so "123" becomes "12315" and not 138.
    run("EventCtrl:GetEventDelegate('EVENT_TASKSTATUSCHANGE'):Invoke(4, 5, 6)");
    EXPECT_EQ(listener.heard, "12315");
    // Asking for the delegate of a name without listeners gives nil, not an error.
    EXPECT_EQ(valueOf("EventCtrl:GetEventDelegate('EVENT_NOBODY_HEARS')"), "nil");
}

// Models and controllers are entered anew, and keep nothing of their own in the steps that only scripts take.
TEST_F(Offers, StepsOfFeatures) {
    // Each patch leaves a trace in a global and then calls original(), so the method of the game
    // still runs. tostring() of a model gives its name, which is joined with the count 1 to
    // "MailProxy1".
    run(R"(
        patch('MailProxy', 'saveData', function(self) saved = tostring(self) original() end)
        MailProxy:saveData()
        heard = 0
        patch('GuildProxy', 'OnEnter', function(self) heard = heard + 1 original() end)
        GuildProxy:OnExit()
        GuildProxy:OnEnter())");
    EXPECT_EQ(valueOf("saved .. heard"), "MailProxy1");
}

TEST_F(Offers, WhatTheGameMakesWhileScriptsRun) {
    // Without original() the patch replaces the whole constructor. The fields it sets must be
    // found on the finished object, whether the window manager or QSLuaBehaviour.add() made it.
    run(R"(
        patch('HeroInfoView', 'HeroInfoView', function(self) self.isBase = true end)
        patch('QSLuaBehaviour', 'QSLuaBehaviour', function(self) self.m_luaName = 'mine' end)
        patch('GiveUpView', 'GiveUpView', function() uiWindowManager:GetWindow('GiveUpView') end))");
    EXPECT_EQ(valueOf("uiWindowManager:GetWindow('HeroInfoView').isBase"), "true");
    EXPECT_EQ(valueOf("QSLuaBehaviour.add(Node.create('sign')).m_luaName"), "mine");
    // GetWindow() runs the patched constructor, which calls GetWindow() for the same name. The
    // inner call has to return without starting another construction.
    EXPECT_EQ(valueOf("uiWindowManager:GetWindow('GiveUpView')"), "GiveUpView") << "it can't make itself without end";
}

TEST_F(Offers, BinaryMessages) {
    // TryGetMsgHead() takes the packet out of the raw buffer of head, and HeadFromByte() reads the
    // head from its message. The values thus make the whole way through bytes and don't come from
    // the object that wrote them.
    run(R"(
        local head = MsgHead.new()
        head:SetHead(27, 77)
        written = head:Write({1, -2}, 2) and head:Write(3, 'abc') and not head:Write({1, 2}, 3)
        packet = MsgHead.TryGetMsgHead(head.innerBuf, 0, 1024, false)
        reader = MsgHead.new()
        reader:HeadFromByte(packet.message, 0, packet.msgLen))");
    // If one of the writes went wrong, written would be false and the text "false" would appear in
    // place of the command 77.
    EXPECT_EQ(valueOf("written and reader.msgCmd"), "77");
    EXPECT_EQ(valueOf("reader:Read(packet.message, 2, true, 2)"), "1 -2");
    EXPECT_EQ(valueOf("reader:ReadText(packet.message, 3)"), "abc");
    // Must come last: both written values are consumed by now, so nothing is left for this read.
    EXPECT_EQ(valueOf("reader:Read(packet.message, 2, true, 1)"), "nil");
    EXPECT_EQ(valueOf("StEncDec.new():IsValidStEncDec()"), "true");
}

// A module that hangs on a place in the scene gets the behaviour when it starts.
TEST_F(Offers, GiveAPlaceInTheSceneToAModule) {
    // The fields are set while the node is still inactive, because activation uses m_luaPath at
    // once. The second argument of Node.create() makes the new node a child of the first.
    run(R"(
        local node = Node.create('sign')
        node:setActive(false)
        local behaviour = QSLuaBehaviour.add(node)
        behaviour.m_luaPath, behaviour.m_luaName = 'Examples.NoSuchModule', 'sign'
        behaviour.m_gos = {Node.create('post', node)}
        patch('QSLuaBehaviour', 'start', function(self) started = self.m_luaName .. self.m_gos[1]:name() end)
        node:setActive(true))");
    EXPECT_TRUE(logged("there is no module Examples.NoSuchModule"));
    // start() waits for a frame, so started is not set before this call. It joins m_luaName with
    // the name of the first entry in m_gos, "sign" and "post".
    frame();
    EXPECT_EQ(valueOf("started"), "signpost");
}

// A buffer has places for letters, not for bytes.
TEST_F(Offers, BuffersOfLetters) {
    // Writing the text at place 2 leaves the first two places free for the digits, which are
    // written afterwards. Both buffers have the same size, so the copy takes all four places.
    run(R"(
        first, second = StringUtils.newChars(4), StringUtils.newChars(4)
        StringUtils.replaceChars(first, '分钟', 2)
        StringUtils.int2Chars(15, 0, 0, first)
        StringUtils.copyChars(second, first))");
    EXPECT_EQ(valueOf("StringUtils.toText(second)"), "15分钟");
}

TEST_F(Offers, StatesThatScriptsGiveASense) {
    // The patch doesn't call original(), so entering a state is left to the table that the script
    // stored. The key 3 in m_FSMList must be the number given to EnterState().
    run(R"(
        local city = {EnterState = function(state, from) entered = from end}
        patch('FSMBase', 'EnterState', function(machine, number) machine.m_FSMList[number]:EnterState('level') end)
        GameStatesManager.m_FSMList[3] = city
        GameStatesManager.Inst():EnterState(3))");
    EXPECT_EQ(valueOf("entered"), "level");
}

TEST_F(Offers, CoolDownsOutOfThePool) {
    auto* label = new ui::TextField;
    ui::Root::inst().addChild(label);
    // begin() is defined in Lua but called from C++, because the label exists only there. OnFinish
    // reads the cool-down through the global cool when it is called, not when it is set.
    run(R"(
        function begin(label)
            cool = TimeCoolDown.Begin(label, 5)
            cool.coolTimePrefix, cool.mTimeType = 'in ', 4
            cool.OnFinish = function() finished = cool.coolTimePrefix end
        end)");
    OrvelManager::inst().GetGlobal("begin").call(label);
    frame();
    frame();
    // The label has the prefix followed by the time left, which has dropped below the full 5
    // seconds after two frames.
    EXPECT_EQ(label->text(), "in 0:04");
    // Runs the rest of the countdown. OnFinish has to be called before the prefix is cleared, or
    // this check would not find "in ".
    for (int i = 0; i < 60; ++i) frame();
    EXPECT_EQ(valueOf("finished"), "in ");
}

}  // namespace
