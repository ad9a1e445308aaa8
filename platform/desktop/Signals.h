// GTK's signals, handled by the methods of an object.
#pragma once

#include <gtk/gtk.h>

#include <new>
#include <type_traits>

namespace platform {

template <auto method>
struct Slot;

template <class Owner, class Result, class... Arguments, Result (Owner::*method)(Arguments...)>
struct Slot<method> {
  // GTK reads a truth value as an int.
  using Answer = std::conditional_t<std::is_same_v<Result, bool>, gboolean, Result>;
  // Without memory the signal is lost. Were GTK left in its midst, it would hear of no mouse and no key
  // again.
  static Answer Call(void*, Arguments... arguments, void* owner) try {
    return (static_cast<Owner*>(owner)->*method)(arguments...);
  } catch (const std::bad_alloc&) {
    return Answer();
  }
};

enum class Order { First, AfterDefault };

// The method gets what the signal tells besides its sender. Whoever goes first ends it with Disconnect.
template <auto method, class Owner>
void Connect(void* sender, const char* signal, Owner* owner, Order order = Order::First) {
  g_signal_connect_data(sender, signal, G_CALLBACK(Slot<method>::Call), owner, nullptr,
                        order == Order::First ? GConnectFlags(0) : G_CONNECT_AFTER);
}

inline void Disconnect(void* sender, void* owner) { g_signal_handlers_disconnect_by_data(sender, owner); }

}  // namespace platform
