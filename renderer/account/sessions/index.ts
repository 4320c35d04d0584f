export { SessionsScreen } from './SessionsScreen';
export { type SessionEntry, SessionsApi, sessionsApi } from './sessionsApi';
