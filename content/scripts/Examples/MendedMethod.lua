-- Mends a method: notices without a text, which a server may send, don't float up any more.
patch('FloatTipsView', 'ShowFloatingItem', function(self, text)
    if text ~= '' then original(text) end
end)
