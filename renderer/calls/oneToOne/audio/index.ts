export { type CallRouteState, CallScreen } from './CallScreen';
