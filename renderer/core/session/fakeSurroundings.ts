import { vi } from 'vitest';
import { AUTH_TOKEN_KEY } from '../constants';
import { fakeService } from '../testing/fakeService';

export const ANA = { id: 'ana', username: 'ana', preferred_language: 'en', voice_gender: 'female' };
export const BEN = { id: 'ben', username: 'ben', preferred_language: 'es', voice_gender: 'male' };

/**
 * What a window finds around it: the main process with its store, which outlives the windows, and a
 * service that answers each call as told.
 */
export function fakeSurroundings() {
  const stored = new Map<string, unknown>();
  const done = async () => ({ success: true });

  const desktop = {
    persistentStore: {
      get: vi.fn(
        async (
          key: string,
          _mayAsk?: boolean,
        ): Promise<{ success: boolean; data?: unknown; error?: string }> => ({
          success: true,
          data: stored.get(key),
        }),
      ),
      async set(key: string, value: unknown) {
        stored.set(key, structuredClone(value));
        return { success: true };
      },
      async delete(key: string) {
        stored.delete(key);
        return { success: true };
      },
    },
    nombreDelAparato: vi.fn<() => Promise<string | null>>(async () => ' Portátil de Ana '),
    borrarElAlmacenLocalDeVerdad: vi.fn(done),
    borrarLosFicherosDeLaCuenta: vi.fn(done),
    callWindow: { close: vi.fn(done) },
    meetingWindow: { close: vi.fn(done) },
    localTranslationWindow: { close: vi.fn(done) },
  };
  vi.stubGlobal('desktopApi', desktop);

  return {
    desktop,
    stored,
    ...fakeService(),
    /** As a session of an earlier start lies in the store. */
    leaveSession(user: { id: string }, token = `token-of-${user.id}`): void {
      stored.set(AUTH_TOKEN_KEY, token);
      const state = { user, isAuthenticated: true, entroConGoogle: false };
      stored.set('auth-storage', { state, version: 0 });
    },
  };
}
