-- Example of a new window: greets the player after the login. It uses the layout of the message box.
local Greeting = {package = 'UIRes/MsgBoxUI', uiname = 'MsgBox'}

function Greeting:OnInit()
    local pane = self.contentPane
    local function close() self.window:Hide() end
    pane.title:setText('Good morning')
    pane.contentText:setText('The market is open, and the board is set.')
    pane:controller('showBtn'):setSelectedPage('one')
    pane.okBtn:setText(UIHepler.GetString(92004))
    pane.okBtn:setClick(close)
    pane.closeBtn:setClick(close)
end

-- A global table with the name of a window adds methods to it. MainView is shown after the login and after each fight.
MainView = {}

function MainView:OnShown()
    if self.greeted then return end
    self.greeted = true
    local window = WindowBase(Greeting)
    window:setSortingOrder(500)
    window:Show()
end
