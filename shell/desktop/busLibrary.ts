// The library is loaded later than the rest. In the bundle such a late import has no names of its own
// unless they are given here.
export { createClient, defineInterface } from 'dbus-native';
