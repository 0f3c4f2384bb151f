-- The module that the game loads first, after it has installed updates. The game then calls Run, and calls it again
-- after each log-out. docs/scripts.md explains what scripts can do.
GameStart = {}

function GameStart.Init()
    require 'Windows.HeroView'
    require 'Windows.RebateView'
    -- To try an example, load it here:
    -- require 'Examples.PriceText'
end

function GameStart.Run()
end
