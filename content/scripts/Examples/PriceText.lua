-- Changes a text: the price of opening a chest at once says what it is.
patch('ChestInfoView', 'ShowPrice', function(self, seconds)
    original(seconds)
    local price = self:contentPane().unlocakPrice
    price:setText('only ' .. price:text())
end)
