#pragma once

#include "client/core/constructed.h"

// A window of the class T. Adds patch slots to the five functions that the game calls in each window, so that scripts
// can replace them even if T doesn't define them. T's own versions must not begin with PATCHABLE, or a script's
// function would run twice. REGISTER_WINDOW creates all windows in this form.
template <class T>
class PatchableWindow : public T {
  public:
    PatchableWindow() { constructed<T>(this); }
    const std::type_info& scriptClass() const override { return typeid(T); }

  protected:
    void OnInit() override {
        PATCHABLE_SLOT((slot<&PatchableWindow::OnInit, "OnInit">));
        T::OnInit();
    }
    void AddListeners() override {
        PATCHABLE_SLOT((slot<&PatchableWindow::AddListeners, "AddListeners">));
        T::AddListeners();
    }
    void OnShown() override {
        PATCHABLE_SLOT((slot<&PatchableWindow::OnShown, "OnShown">));
        T::OnShown();
    }
    void RemoveListeners() override {
        PATCHABLE_SLOT((slot<&PatchableWindow::RemoveListeners, "RemoveListeners">));
        T::RemoveListeners();
    }
    void OnHide() override {
        PATCHABLE_SLOT((slot<&PatchableWindow::OnHide, "OnHide">));
        T::OnHide();
    }

  private:
    template <FixedText Name>
    static const char* slotName() {
        static const auto& name = *new std::string(className(typeid(T)) + "::" + Name.text);
        return name.c_str();
    }
    template <auto Method>
    static void call(T& window) {
        (static_cast<PatchableWindow&>(window).*Method)();
    }
    template <auto Method, FixedText Name>
    static inline PatchSlot<T, void> slot{slotName<Name>(), engine::scriptMethod<&call<Method>>};
};
