// The operations of scene nodes that scripts can call.
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"
#include "engine/scene/templates.h"
#include "engine/scene/world_text.h"
#include "engine/script/operation.h"
#include "engine/script/state.h"

namespace engine {

using OptionalNode = std::optional<Node*>;

// In a function that runScriptRoutine() runs, awaitRoutine() yields until the routine it is given
// ends. Elsewhere it starts the routine and the script goes on at once.
static Routine wait(double seconds) {
    co_await Seconds(seconds);
}
OFFER(wait);

// The lambda lets scripts leave out the parent, which is then nullptr.
OFFER_AS("Node::create",
         [](std::string name, OptionalNode parent) { return Node::create(name, parent.value_or(nullptr)); });
OFFER_AS("Templates::make",
         [](std::string_view name, OptionalNode parent) { return Templates::make(name, parent.value_or(nullptr)); });
OFFER(Node::find);
OFFER(Node::name);
OFFER(Node::parent);
OFFER(Node::child);
OFFER(Node::children);
OFFER(Node::active);
OFFER(Node::setActive);
OFFER(Node::position);
OFFER(Node::setPosition);
OFFER(Node::setLocalPosition);
OFFER(Node::setLocalEuler);
OFFER(Node::setLocalScale);
OFFER(Node::destroyAfter);
OFFER(Behaviour::node);
OFFER(WorldText::text);
OFFER(WorldText::setText);
OFFER_FIELD(Sprite::tint);

// Empty, but a reference to it makes the linker take this object file from a static library,
// offers included.
void offerScene() {}

}  // namespace engine
