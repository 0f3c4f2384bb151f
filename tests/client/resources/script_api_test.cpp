// Tests the functions and objects that scripts can use, besides the methods that they can replace.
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

// The script manager is a singleton, so the destructor disposes of it after each test. It runs
// before the destructor of ClientTest, while the base fixture still exists.
class ScriptApi : public ClientTest {
  protected:
    ~ScriptApi() override { OrvelManager::inst().Dispose(); }
    // The second argument names the chunk. ScriptsWriteIntoTheLog relies on it, because a call in
    // the second line is logged as "[test:2] called".
    static void run(const std::string& text) { OrvelManager::inst().DoString(text, "test"); }
    // Returns the value of a Lua expression as a text. Items of lists are separated by blanks.
    static std::string valueOf(const std::string& expression) {
        // The value passes through the global "result", since a local of the chunk can't be read
        // from C++. Numbers, booleans and nil become text through tostring(), so a missing value
        // is compared as "nil". A table must be a list of strings or numbers, or table.concat()
        // raises an error.
        run("local value = " + expression +
            " value = type(value) == 'table' and table.concat(value, ' ') or value result = tostring(value)");
        return OrvelManager::inst().GetGlobal("result").as<std::string>();
    }
};

struct ApiCall {
    // The value is the text that valueOf() makes, so a boolean is expected as "true" and a number
    // by its digits.
    const char *expression, *value;
};
class ApiCalls : public ScriptApi, public testing::WithParamInterface<ApiCall> {};

TEST_P(ApiCalls, ReturnTheExpectedValue) {
    EXPECT_EQ(valueOf(GetParam().expression), GetParam().value);
}

// 93784 seconds are 86400 + 2 * 3600 + 3 * 60 + 4. FormatTimeSpanHMS() turns the day into hours
// and gives 26:03:04, while GetTimeFormatValue() keeps it apart as 1 2 3 4. Among the weights {0,
// 5, 0} only the middle one can win, and its index counts from 0. The range from 22;0 to 2;0
// passes midnight and contains 23;30, and a range includes its start. Appending '!' makes a nil
// result fail, since Lua can't concatenate nil. checkTimeSpanLong(1) accepts the first call and
// refuses one that follows at once.
INSTANTIATE_TEST_SUITE_P(
    ScriptApi, ApiCalls,
    testing::Values(
        ApiCall{"Helper.StringParseToIntArray('01:02:3', ':')", "1 2 3"},
        ApiCall{"Helper.FormatTimeSpanHMS(Helper.ConvertTimeToTS(93784))", "26:03:04"},
        ApiCall{"Helper.GetHexColorByColor(Helper.GetColorByColorHex('#FF8000'))", "FF8000FF"},
        ApiCall{"Helper.getRandomValuefromweights{0, 5, 0}", "1"},
        ApiCall{"Helper.FormatTimeToLong(TimeUtils.UnixTimestampToDateTime(0)) > 19691231000000", "true"},
        ApiCall{"TimeUtils.CheckCurrentTimeInTime(TimeUtils.TimeStringToDateTime('23;30'), "
                "TimeUtils.TimeStringToDateTime('22;0'), TimeUtils.TimeStringToDateTime('2;0'))",
                "true"},
        ApiCall{"TimeUtils.CheckCurrentTimeInTime(3, 3, 4)", "true"},
        ApiCall{"FileUtils.GetStringMD5('')", "d41d8cd98f00b204e9800998ecf8427e"},
        ApiCall{"PathUtil.PathFormat{'/a', 'b c/../d e'}", "/a/d%20e"},
        ApiCall{"PathUtil.PathFormat{'/a', '/b'}", "/b"}, ApiCall{"PathUtil.HeadIconPath .. 7", "headicon/7"},
        ApiCall{"NewExtensions.GetHDString({h = 12}, 'h') .. '!'", "12!"},
        ApiCall{"EncryptoUtils.decryptoStream(EncryptoUtils.encryptoStream('pearl'))", "pearl"},
        ApiCall{"EncryptoUtils.XORBytes(EncryptoUtils.XORBytes('pearl', 'key'), 'key')", "pearl"},
        ApiCall{"CSVHelper.ConvertToArrayData('{1;{2;3};4}')", "1 {2;3} 4"},
        ApiCall{"CSVHelper.ArrayDataConvertToVector3({'1', '2.5', '3'}).y", "2.5"},
        ApiCall{"CSVHelper.ReadConfigFromStr('id(k:u),name\\nkey,text\\n7,pearl')[1].name", "pearl"},
        ApiCall{"#CSVHelper.ReadConfigFromCSV('hero_mobile') == #HeroconfigManager:GetAllConfig()", "true"},
        ApiCall{"HeroconfigManager:GetHeroCombat(20001, 2) > HeroconfigManager:GetHeroCombat(20001, 1)", "true"},
        ApiCall{"TrialConfigManager:GetHeroTrialList(20001)[2].stage", "2"},
        ApiCall{"#CSVHelper.ReadConfigFromCSV('language_mobile', false, true).md5", "32"},
        ApiCall{"SystemLanguageConfigManager:GetLanguagePath('English')", "EN"},
        ApiCall{"languageconfigManager:GetLanguageCfgNameById(10002)", "EN_str_mobile"},
        ApiCall{"stringTableconfigManager:GetString(10010, 3)", "3d"},
        ApiCall{"UIHepler.GetTimeFormatValue(93784)", "1 2 3 4"},
        ApiCall{"UIHepler.CoinSourceIcon(4)", "ui://common/source_talent"},
        ApiCall{"GameStatesManager.Inst() == GameStatesManager and GamePlayController.ui == nil", "true"},
        ApiCall{"PlayerPrefsUtil.GetStringPlayerPrefs(10002)", "nil"}, ApiCall{"BattleMainSys:AchieveSucCount()", "0"},
        ApiCall{"NetPlayLogic:ChangeTypeToStr(3)", "Blue，"}, ApiCall{"NetPlayLogic:ChangeTypeToStr(5) .. '!'", "!"},
        ApiCall{"gameDataPorx:getHeroInfoByType(2) ~= nil", "true"}, ApiCall{"LocalDataUtils.getInt(2, 5)", "5"},
        ApiCall{"Json.encode(HeroconfigManager:GetConfig(20001)):sub(1, 1)", "{"},
        ApiCall{"Json.decode(Json.encode(HeroconfigManager:GetConfig(20001))).ID", "20001"},
        ApiCall{"TimeCoolDown.checkTimeSpanLong(1) and not TimeCoolDown.checkTimeSpanLong(1)", "true"}));

class RefusedCalls : public ScriptApi, public testing::WithParamInterface<const char*> {};

// The text goes to run() and not to valueOf(), because some rows are assignments, which can't
// stand behind "local value =".
TEST_P(RefusedCalls, ThrowScriptErrors) {
    EXPECT_THROW(run(GetParam()), engine::ScriptError);
}

// Paths are judged by where they lead: 'a/../../b' enters a, returns and then climbs one level
// above the start. PathFormat{'a', 'b'} fails for its relative first part, while '/a' is accepted
// above. '1::2' has an empty item between its separators, and '::' is a separator of two
// characters. The repeated CSV row has 8 characters, so 1 << 18 copies make 2 MiB of text.
// Assigning a wrong value to a Logger field raises the error at once, not at the next log call.
INSTANTIATE_TEST_SUITE_P(
    ScriptApi, RefusedCalls,
    testing::Values("FileUtils.loadTxtFile('../secret')", "FileUtils.loadTxtFile('/etc/passwd')",
                    "FileUtils.CopyDirectory('notes', '/tmp/notes')", "ZipUtils.Compress('/etc', 'all.zip')",
                    "FileUtils.serializeData({}, 'a/../../b')", "ZipUtils.Decompress('', '../out', nil, true)",
                    "FileUtils.loadTxtFile('preferences.json')", "FileUtils.loadFile('./native_login')",
                    "ZipUtils.Compress('', 'all.zip')", "ZipUtils.Decompress('', '', nil, true)",
                    "CSVHelper.ReadConfigFromStr(('id,name\\n'):rep(1 << 18))", "Logger.LOG_PATH = '/etc/log'",
                    "Logger.ENABLED = 'yes'", "CSVHelper.ReadConfigFromCSV('../hero_mobile')",
                    "PathUtil.PathFormat{'a', 'b'}", "Helper.StringParseToIntArray('1::2', ':')",
                    "Helper.StringParseToIntArray('1', '::')", "TimeCoolDown.checkTimeSpan(1000000, 5)"));

TEST_F(ScriptApi, FilesAreStoredInTheDataFolder) {
    run(R"(
        FileUtils.saveFileCheckDir('pearl', 'notes/deep/one.txt')
        FileUtils.CopyDirectory('notes', 'notes/copy')
        FileUtils.saveTxtFileUnicode('notes/two.txt', 'a\u{1F600}')
        FileUtils.serializeData({name = 'pearl', sizes = {3, 4}}, 'notes/three')
        FileUtils.serializeDataCrypto({name = 'pearl'}, 'notes/four'))");
    EXPECT_EQ(Files::read(folder + "/notes/copy/deep/one.txt"), "pearl");
    EXPECT_FALSE(Files::exists(folder + "/notes/copy/copy"));
    // The file holds UTF-16 with the low byte first and no byte order mark. 'a' becomes 61 00, and
    // U+1F600 becomes the surrogates D83D DE00, stored as 3D D8 00 DE. The length 6 must be given,
    // as the literal would otherwise end at its first zero byte.
    EXPECT_EQ(Files::read(folder + "/notes/two.txt"), std::string("a\0\x3D\xD8\x00\xDE", 6));
    // Rewrites the file with the byte order mark FF FE in front, so that loadTxtFile() recognises
    // UTF-16 and returns the text without the mark. The old content is read completely before
    // saveFile() starts to write. The content is the first argument here and the path the second.
    FileUtils::saveFile("\xFF\xFE" + *Files::read(folder + "/notes/two.txt"), folder + "/notes/two.txt");
    EXPECT_EQ(valueOf("FileUtils.loadTxtFile('notes/two.txt')"), "a\U0001F600");
    // An absolute path is accepted too if it lies in the data folder.
    EXPECT_EQ(valueOf("FileUtils.deserializeData('" + folder + "/notes/three').sizes"), "3 4");
    // The name must not be readable in the encrypted file, though the next line gets it back.
    EXPECT_EQ(Files::read(folder + "/notes/four")->find("pearl"), std::string::npos);
    EXPECT_EQ(valueOf("EncryptoUtils.deserializeDataCrypto('notes/four').name"), "pearl");
    // No file of this name was written, and reading it gives nil instead of an error.
    EXPECT_EQ(valueOf("FileUtils.deserializeData('notes/five')"), "nil");
}

TEST_F(ScriptApi, ScriptsWriteIntoTheLog) {
    run("Logger.ENABLED = true Logger.LogFormat('{1} of {0:00}', 5, 'pearl') "
        "Logger.Print('plain')\nLogger.LogCallInfo()");
    // ENABLED turns off LogFormat() but not warning(). The text expected below has "loud 5" right
    // after the call information, so a logged "silent 5" would break the match.
    run("Logger.ENABLED = false Logger.LogFormat('silent {0}', 5) Logger.warning('loud {0}', 5)");
    EXPECT_TRUE(hasLogged("pearl of 05\nplain\n[test:2] called\nloud 5\n"));
}

// Listeners of scripts accept any arguments. An event that a script raises must have the arguments that the game's
// listeners expect.
TEST_F(ScriptApi, EventsPassTheirArgumentsBothWays) {
    struct Listener {
        std::string received;
        // Appends the sum as text, so 100, 20 and 3 add "123" and a later call lengthens the
        // string.
        void receive(int task, int now, int before) { received += std::to_string(task + now + before); }
    } listener;
    EventCtrl::inst().AddEventListener(GameEventType::EVENT_TASKSTATUSCHANGE, &listener, &Listener::receive);
    // Lua drops surplus arguments, so hear() notes 100 and 20 of the three numbers and leaves out
    // the 3. The listener for 10603 is not triggered from Lua but by the reply that ServerRspd()
    // passes on below.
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
    // The C++ listener takes three integers, so a text in place of a number is refused, and so is
    // a call with one argument.
    EXPECT_THROW(run("EventCtrl:TriggerEvent('EVENT_TASKSTATUSCHANGE', 'one', 2, 3)"), engine::ScriptError);
    EXPECT_THROW(run("EventCtrl:TriggerEvent('EVENT_TASKSTATUSCHANGE', 1)"), engine::ScriptError);
    // The refused events reached no listener: the C++ one still has its first sum, and heard has
    // one entry for each accepted event. The reply adds its message, the error code 0 and the item
    // count 0.
    EXPECT_EQ(listener.received, "123");
    EXPECT_EQ(valueOf("heard"), "10020 1two sold out00 ");
    // hear() was the only listener of event 5, so the event is gone afterwards. Its registration
    // for EVENT_TASKSTATUSCHANGE is separate and stays.
    run("EventCtrl:RemoveEventListener(5, hear)");
    EXPECT_EQ(valueOf("EventCtrl:ContainsEvent(5)"), "false");
    // Invoking the delegate reaches the C++ listener as well: 4 + 5 + 6 adds "15" to "123".
    run("EventCtrl:GetEventDelegate('EVENT_TASKSTATUSCHANGE'):Invoke(4, 5, 6)");
    EXPECT_EQ(listener.received, "12315");
    EXPECT_EQ(valueOf("EventCtrl:GetEventDelegate('EVENT_NOBODY_HEARS')"), "nil");
}

// Scripts can patch and call OnEnter() of models and controllers, and methods such as saveData() that only scripts
// call.
TEST_F(ScriptApi, FeaturesCanBePatchedAndReentered) {
    // original() calls the replaced method and needs no arguments. GuildProxy is left before it is
    // entered again, and the counter must be 1 after that one call of OnEnter().
    run(R"(
        patch('MailProxy', 'saveData', function(self) saved = tostring(self) original() end)
        MailProxy:saveData()
        heard = 0
        patch('GuildProxy', 'OnEnter', function(self) heard = heard + 1 original() end)
        GuildProxy:OnExit()
        GuildProxy:OnEnter())");
    EXPECT_EQ(valueOf("saved .. heard"), "MailProxy1");
}

TEST_F(ScriptApi, ConstructorsCanBePatched) {
    // A constructor is patched under the name of its class. The patches must be in place before
    // the objects are made, because they act only while a constructor runs. The last one calls
    // GetWindow() from inside the construction that GetWindow() itself started.
    run(R"(
        patch('HeroInfoView', 'HeroInfoView', function(self) self.isBase = true end)
        patch('QSLuaBehaviour', 'QSLuaBehaviour', function(self) self.m_luaName = 'mine' end)
        patch('GiveUpView', 'GiveUpView', function() uiWindowManager:GetWindow('GiveUpView') end))");
    EXPECT_EQ(valueOf("uiWindowManager:GetWindow('HeroInfoView').isBase"), "true");
    EXPECT_EQ(valueOf("QSLuaBehaviour.add(Node.create('sign')).m_luaName"), "mine");
    EXPECT_EQ(valueOf("uiWindowManager:GetWindow('GiveUpView')"), "GiveUpView")
        << "a constructor that asks for its own window must not create another one";
}

TEST_F(ScriptApi, BinaryMessagesCanBeWrittenAndRead) {
    // The last Write() must be refused by returning false, not by an error; only then is written
    // true. The names written, packet and reader are globals because the checks below run as
    // separate chunks.
    run(R"(
        local head = MsgHead.new()
        head:SetHead(27, 77)
        written = head:Write({1, -2}, 2) and head:Write(3, 'abc') and not head:Write({1, 2}, 3)
        packet = MsgHead.TryGetMsgHead(head.innerBuf, 0, 1024, false)
        reader = MsgHead.new()
        reader:HeadFromByte(packet.message, 0, packet.msgLen))");
    EXPECT_EQ(valueOf("written and reader.msgCmd"), "77");
    // The reader keeps its position between calls, so the reads must follow the order of the
    // writes: first the two numbers, then the three letters. After them the same kind of read
    // gives nil.
    EXPECT_EQ(valueOf("reader:Read(packet.message, 2, true, 2)"), "1 -2");
    EXPECT_EQ(valueOf("reader:ReadText(packet.message, 3)"), "abc");
    EXPECT_EQ(valueOf("reader:Read(packet.message, 2, true, 1)"), "nil");
    EXPECT_EQ(valueOf("StEncDec.new():IsValidStEncDec()"), "true");
}

// A script module that is added to a scene node receives its behaviour when it starts.
TEST_F(ScriptApi, AModuleCanBeAddedToASceneNode) {
    // The node is inactive while the behaviour gets its fields, so the module isn't looked up
    // before they are set. Activating the node then starts the lookup.
    run(R"(
        local node = Node.create('sign')
        node:setActive(false)
        local behaviour = QSLuaBehaviour.add(node)
        behaviour.m_luaPath, behaviour.m_luaName = 'Examples.NoSuchModule', 'sign'
        behaviour.m_gos = {Node.create('post', node)}
        patch('QSLuaBehaviour', 'start', function(self) started = self.m_luaName .. self.m_gos[1]:name() end)
        node:setActive(true))");
    // The failed lookup is logged on activation, before a frame has run. It doesn't stop the
    // behaviour, whose patched start() runs in the next frame.
    EXPECT_TRUE(hasLogged("there is no module Examples.NoSuchModule"));
    runFrame();
    EXPECT_EQ(valueOf("started"), "signpost");
}

// The size of a buffer is counted in characters, not in bytes.
TEST_F(ScriptApi, CharacterBuffersCanBeFilledAndRead) {
    // Positions count from 0. The two characters go to places 2 and 3 and the digits of 15 to
    // places 0 and 1, which fills all four. In UTF-8 the two characters alone would take six
    // bytes.
    run(R"(
        first, second = StringUtils.newChars(4), StringUtils.newChars(4)
        StringUtils.replaceChars(first, '分钟', 2)
        StringUtils.int2Chars(15, 0, 0, first)
        StringUtils.copyChars(second, first))");
    EXPECT_EQ(valueOf("StringUtils.toText(second)"), "15分钟");
}

TEST_F(ScriptApi, GameStatesCanBeDefinedByScripts) {
    // The patch on FSMBase also applies to GameStatesManager, whose list it reads. EnterState(3)
    // finds city under 3 and calls its EnterState() with 'level'. The colon passes city itself as
    // state.
    run(R"(
        local city = {EnterState = function(state, from) entered = from end}
        patch('FSMBase', 'EnterState', function(machine, number) machine.m_FSMList[number]:EnterState('level') end)
        GameStatesManager.m_FSMList[3] = city
        GameStatesManager.Inst():EnterState(3))");
    EXPECT_EQ(valueOf("entered"), "level");
}

TEST_F(ScriptApi, CoolDownsCanBeStartedAndConfigured) {
    auto* label = new ui::TextField;
    ui::Root::inst().addChild(label);
    // The cool-down is kept in a global, so that OnFinish can read its fields. Prefix and time
    // type are set after Begin() and must show in the label from the next frames on.
    run(R"(
        function begin(label)
            cool = TimeCoolDown.Begin(label, 5)
            cool.coolTimePrefix, cool.mTimeType = 'in ', 4
            cool.OnFinish = function() finished = cool.coolTimePrefix end
        end)");
    OrvelManager::inst().GetGlobal("begin").call(label);
    runFrame();
    runFrame();
    EXPECT_EQ(label->text(), "in 0:04");
    // Enough frames for the 5 seconds to run out. The prefix must still be set when OnFinish runs,
    // or finished would not be "in ".
    for (int i = 0; i < 60; ++i) runFrame();
    EXPECT_EQ(valueOf("finished"), "in ");
}

}  // namespace
