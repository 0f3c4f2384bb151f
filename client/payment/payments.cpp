// Payments with real money. The server creates an order, the phone's app store takes the money and reports the payment,
// and the server delivers. The device stores the reported payments until the server has confirmed them.
#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>

#include "client/account/account_prox.h"
#include "client/config/item_config.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/game_timer.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "common/messages/payment.h"
#include "engine/base/format.h"
#include "engine/base/hash.h"
#include "engine/base/json.h"
#include "engine/base/log.h"
#include "engine/files/preference.h"

static constexpr engine::Preference<std::string> payData{"PayData"};

// Separators in PayData: between payments, and between a payment's purchase text and its product id.
static constexpr std::string_view paymentSeparator = "SlZllMrjnMjfVxyNZ", productSeparator = "::";

static constexpr int payTimer = 20001, maxRequests = 10;

void ShopProxy::ListenForPayments() {
    PATCHABLE(ShopProxy::ListenForPayments);
    m_listening.to(this, &ShopProxy::PayOrderRspd);
    m_listening.to(this, &ShopProxy::PayBalanceRspd);
    m_listening.to(GameEventType::SDKEvent::PayFinish, this, &ShopProxy::PayFinish);
    m_listening.to(GameEventType::SDKEvent::AllProductPrice, this, &ShopProxy::AllProductPriceData);
}

// ---- The order

// Ask the server repeatedly whether the order is paid, because the app store's report may get lost.
void ShopProxy::PayOrderRspd(const GC_Pay_Order_Rspd& reply) {
    PATCHABLE(ShopProxy::PayOrderRspd, reply);
    if (reply.errorCode != 0) return;
    constexpr float pause = 5;
    GameOrderId = reply.gameOrderId;
    m_askedPurchase.clear();
    m_askedProduct = reply.productId;
    m_isAsking = true;
    GameTimerManager::inst().AddOrResetTimer(TimerItem(payTimer, pause, {this, &ShopProxy::AskAgain}, maxRequests));
}

// ---- What the store has reported

void ShopProxy::PayFinish(const std::string& data) {
    PATCHABLE(ShopProxy::PayFinish, data);
    const size_t end = data.rfind(productSeparator);
    if (end == std::string::npos)
        return engine::Log::error("the store reported a payment without its product, so it is ignored");
    AddPayData(data);
    // Before the login, the payment is only stored. The lobby asks the server to confirm it later.
    if (!AccountProx::inst().haveplayerAccount() || GameConfig::m_PolicyLogin) return;
    constexpr float pause = 2;
    m_askedPurchase = data.substr(0, end);
    m_askedProduct = data.substr(end + productSeparator.size());
    m_isAsking = true;
    PayBalanceRqst(m_askedPurchase, m_askedProduct);
    GameTimerManager::inst().AddOrResetTimer(TimerItem(payTimer, pause, {this, &ShopProxy::AskAgain}, maxRequests));
}

void ShopProxy::AskAgain() {
    PATCHABLE(ShopProxy::AskAgain);
    if (m_isAsking) PayBalanceRqst(m_askedPurchase, m_askedProduct);
}

void ShopProxy::PayBalanceRqst(const std::string& purchase, const std::string& productId) {
    PATCHABLE(ShopProxy::PayBalanceRqst, purchase, productId);
    CG_Pay_Balance_Rqst{.platform = EPlatform::Quell, .purchase = purchase, .productId = productId}.Send(0);
}

void ShopProxy::CheckPay(int index) {
    PATCHABLE(ShopProxy::CheckPay, index);
    LoadLocalPayData();
    const size_t position = static_cast<size_t>(index);
    // Pass a copy, because PayFinish() may add to the list.
    if (position < payDataList.size()) PayFinish(std::string(payDataList[position]));
}

void ShopProxy::LoadLocalPayData() {
    PATCHABLE(ShopProxy::LoadLocalPayData);
    std::string stored = payData.get();
    while (!stored.empty()) {
        const size_t end = std::min(stored.find(paymentSeparator), stored.size());
        const std::string entry = stored.substr(0, end);
        if (!entry.empty() && std::ranges::count(payDataList, entry) == 0) payDataList.push_back(entry);
        stored.erase(0, end + paymentSeparator.size());
    }
}

void ShopProxy::AddPayData(const std::string& entry) {
    PATCHABLE(ShopProxy::AddPayData, entry);
    LoadLocalPayData();  // otherwise saving would overwrite stored payments that aren't loaded yet
    if (std::ranges::count(payDataList, entry) > 0) return;
    payDataList.push_back(entry);
    SavePayData();
}

void ShopProxy::SavePayData() {
    PATCHABLE(ShopProxy::SavePayData);
    std::string all;
    for (const std::string& entry : payDataList) all += (all.empty() ? "" : std::string(paymentSeparator)) + entry;
    payData.set(all);
}

// ---- The server's confirmation

void ShopProxy::PayBalanceRspd(const GC_Pay_Balance_Rspd& reply) {
    PATCHABLE(ShopProxy::PayBalanceRspd, reply);
    const bool isSettled = reply.errorCode == 0;
    if (!isSettled && reply.error<EPayError>() != EPayError::SettledBefore) return;
    m_isAsking = false;
    const bool isKnown = std::erase(payDataList, reply.purchase + std::string(productSeparator) + reply.productId) > 0;
    if (isKnown) SavePayData();
    if (!isSettled) return;
    CheckPay(isKnown ? 0 : ++checkIndex);
    const bool hasRow = ShopConfigManager::Instance().GetConfig(reply.shopId) != nullptr;
    if (hasRow && !reply.itemList.empty() && reply.chestId != 0)
        ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
}

// ---- Prices

void ShopProxy::AllProductPriceData(const std::string& data) {
    PATCHABLE(ShopProxy::AllProductPriceData, data);
    std::string fault;
    const engine::Json prices = engine::Json::parse(engine::fromBase64(data).value_or(""), fault);
    if (!fault.empty()) return engine::Log::warning("the price list of the store isn't valid JSON: " + fault);
    for (const auto& [product, price] : prices.members()) productPriceDict[product] = price.text();
}

std::string ShopProxy::GetProductPriceStrByShopId(int shopId) const {
    PATCHABLE(ShopProxy::GetProductPriceStrByShopId, shopId);
    const ShopConfig* row = ShopConfigManager::Instance().GetConfig(shopId);
    const auto price = row ? productPriceDict.find(row->google_id) : productPriceDict.end();
    return price == productPriceDict.end() ? "" : price->second;
}

std::string ShopProxy::GetProductPriceStr(int shopId, int currencyValue) const {
    PATCHABLE(ShopProxy::GetProductPriceStr, shopId, currencyValue);
    const std::string price = GetProductPriceStrByShopId(shopId);
    return price.empty() ? GameConfig::CurrencySign + engine::format("{0:F2}", currencyValue / 100.0) : price;
}

// Returns the number in a price such as "US$4.99", "25 kr", "1.200,50 €" or "¥1,200", or 0 if there is none.
static double numberInPrice(const std::string& price) {
    std::string digits;
    size_t digitsAfterMark = 0;  // digits after the last point or comma
    bool hasMark = false;
    for (const char c : price) {
        if (std::isdigit(static_cast<unsigned char>(c))) {
            digits += c;
            ++digitsAfterMark;
        } else if ((c == '.' || c == ',') && !digits.empty()) {
            digitsAfterMark = 0;
            hasMark = true;
        }
    }
    const double number = std::strtod(digits.c_str(), nullptr);
    return hasMark && digitsAfterMark < 3 ? number / std::pow(10, digitsAfterMark) : number;
}

std::string ShopProxy::GetOriginPriceStr(int shopId, int originPrice, int sales) const {
    PATCHABLE(ShopProxy::GetOriginPriceStr, shopId, originPrice, sales);
    const double price = numberInPrice(GetProductPriceStrByShopId(shopId));
    return engine::format("{0:F2}", price > 0 ? price * sales : originPrice / 100.0);
}
