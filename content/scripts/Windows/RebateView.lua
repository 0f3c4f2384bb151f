-- Shows the gems that players get back for their payments in the beta. The server starts this with `publicBeta` in
-- reply 11701. The gems are paid in several shares, each by mail, so the buttons open the mailbox.
local RebateView = {package = 'UIRes/PublicBetaUI', uiname = 'RebateView'}
local rebate = {open = false}

-- Returns "12,345" for 12345.
local function withCommas(number)
    return (('%d'):format(number):reverse():gsub('(%d%d%d)', '%1,'):reverse():gsub('^,', ''))
end

local function gemsIn(items)
    local gems = 0
    for _, item in ipairs(items) do
        if item.itemId == 3 then gems = gems + item.count end
    end
    return gems
end

function RebateView:OnInit()
    local pane = self.contentPane
    local function close() self.window:Hide() end
    pane.cover:setClick(close)
    pane.closeBtn:setClick(close)
    pane:controller('status'):setSelectedIndex(rebate.status)
    pane.n25:setVar('gems', withCommas(rebate.gems))
    pane.n31:setVar('gems', withCommas(rebate.gems))
    pane.n41:setRenderer(function(index, row)
        local share = rebate.shares[index + 1]
        row:controller('status'):setSelectedIndex(share.state)
        row:controller('itemIndex'):setSelectedIndex(index + 1 == #rebate.shares and 1 or 0)
        row.n34:setVar('number', index + 1)
        row.gemCount:setText(withCommas(share.gems))
        row.cliamBtn:setClick(function()
            close()
            MailSys:ShowMailView()
        end)
    end)
    pane.n41:setNumItems(#rebate.shares)
end

local function open()
    local window = WindowBase(RebateView)
    window:setSortingOrder(110)
    window:Show()
end

-- Shows or hides the button in the lobby that opens this window.
local function updateLobbyButton()
    local lobby = uiWindowManager:GetWindow('BattleMainView'):contentPane()
    lobby.rebateBtn:setClick(open)
    lobby:controller('showPublicRebate'):setSelectedIndex(rebate.open and 1 or 0)
end

BattleMainView = {OnShown = updateLobbyButton}

EventCtrl:AddEventListener(11701, function(reply)
    local beta = reply.publicBeta
    rebate = {open = beta.opening == 1, status = beta.status == 0 and 0 or 1, gems = beta.totalGem, shares = {}}
    for _, share in ipairs(beta.rewardList) do
        table.insert(rebate.shares, {state = share.rewardState, gems = gemsIn(share.itemList)})
    end
    if uiWindowManager:IsAlreadyShowed('BattleMainView') then updateLobbyButton() end
end)
