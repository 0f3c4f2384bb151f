-- Example of a changed text: adds "only" to the price for opening a chest at once.
patch('ChestInfoView', 'ShowPrice', function(self, seconds)
    original(seconds)
    local price = self:contentPane().unlocakPrice
    price:setText('only ' .. price:text())
end)
