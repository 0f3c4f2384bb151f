-- Example of a fixed method: a server may send a tip without a text, and this one isn't shown any more.
patch('FloatTipsView', 'ShowFloatingItem', function(self, text)
    if text ~= '' then original(text) end
end)
