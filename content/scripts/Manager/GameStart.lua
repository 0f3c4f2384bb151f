-- The entry module. It is loaded once the game is up to date; Run comes then, and again after each log-out.
-- docs/scripts.md tells what scripts can do.
GameStart = {}

function GameStart.Init()
    require 'Windows.HeroView'
    require 'Windows.RebateView'
    -- An example shows when its line is added here:
    -- require 'Examples.PriceText'
end

function GameStart.Run()
end
