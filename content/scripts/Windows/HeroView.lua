-- Makes the button on the heroes page open the talents.
HeroView = {}

function HeroView:OnInit()
    local page = self.mContentPane.ui_box:childAt(0)
    page.talentBtn:setClick(function() TalentSys:ShowTalentView() end)
end
