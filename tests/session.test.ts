/// <reference types="vite/client" />
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { fakeSurroundings } from '../renderer/core/session/fakeSurroundings';
import { AUTHORIZATION_PATH, IDENTITY_CLIENT_ID, TOKEN_PATH } from '../service';
import { startTestService, type TestService } from '../service/testing';
import { openServicePage } from './servicePage';

/** A busy machine may need it; a fast one never waits for it. */
const PATIENCE = { timeout: 20_000 };
const PASSWORD = 'Segura-1234';
const consents = { aceptaCondiciones: true, aceptaPrivacidad: true, aceptaMarketing: false };

let service: TestService;
let page: ReturnType<typeof openServicePage>;
let around: ReturnType<typeof fakeSurroundings>;

beforeAll(async () => {
  // The refusals below are logged.
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  service = await startTestService();
  around = fakeSurroundings();
  page = openServicePage(service, {
    clientId: IDENTITY_CLIENT_ID,
    authorizationEndpoint: service.origin + AUTHORIZATION_PATH,
    tokenEndpoint: service.origin + TOKEN_PATH,
  });
});

afterAll(async () => {
  await page.close();
  await service.close();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** Starts the application's window anew; what it finds is what the last one left. */
async function restart() {
  vi.resetModules();
  const { i18nReady } = await import('../renderer/core/language');
  await i18nReady;
  const session = await import('../renderer/core/session');
  const { callSocketService } = await import('../renderer/core/sockets');
  const { noticeStore } = await import('../renderer/core/notices');
  const { getState: state } = session.AuthStore;
  const signOut = () => state().laSesionYaNoVale();
  window.addEventListener('auth:invalid', signOut);
  await session.hydrateSession();
  return {
    ...session,
    state,
    sockets: callSocketService,
    notice: () => noticeStore.getState().aviso?.mensaje,
    close() {
      window.removeEventListener('auth:invalid', signOut);
      callSocketService.disconnect();
    },
  };
}

it('carries a person from the sign-up over restarts to the end of the session', async () => {
  const first = await restart();
  expect(await first.state().register('ana@example.org', PASSWORD, consents)).toBe(true);
  expect(first.pendingSignUpSteps(first.state().faltaPorHacer)).toEqual(['poner_nombre']);
  expect(await first.authService.ponerElNombreDeUsuario('ana')).toEqual({ success: true });
  await first.authService.updateProfile({ preferredLanguage: 'en', voiceGender: 'female' });
  await first.state().terminarElAlta();
  expect(first.state()).toMatchObject({ isAuthenticated: true, user: { username: 'ana' } });
  expect(first.sockets.isConnected()).toBe(true);
  await vi.waitFor(
    () =>
      expect(around.stored.get('auth-storage')).toMatchObject({
        state: { isAuthenticated: true },
      }),
    PATIENCE,
  );
  first.close();

  const second = await restart();
  expect(await second.state().validateSession()).toBe(true);
  expect(second.sockets.isConnected()).toBe(true);

  // Four other devices are one too many.
  for (const deviceId of ['a', 'b', 'c', 'd']) {
    const body = { email: 'ana@example.org', password: PASSWORD, deviceId };
    await service.request('POST', '/api/auth/login', { body });
  }
  await second.state().refreshOwnProfile();
  await vi.waitFor(
    () => expect(second.state().error).toMatch(/^You have been signed out from/),
    PATIENCE,
  );
  expect(second.getAuthToken()).toBeNull();
  expect(second.sockets.isConnected()).toBe(false);

  expect(await second.state().login('ana@example.org', PASSWORD)).toBe(true);
  expect(second.notice()).toContain('four devices');
  expect(await second.state().validateSession()).toBe(true);
  second.close();
});

it('signs in with Google, over the browser and back', async () => {
  const answerInBrowser = async (address: string) => {
    const body = new URLSearchParams({ email: 'ben@example.org', name: 'Ben', answer: 'continue' });
    const page = await service.request('POST', address.replace(service.origin, ''), { body });
    return { success: true, url: page.headers.get('Location') };
  };
  const google = {
    abrirBucle: async () => ({ success: true, volverA: 'http://127.0.0.1:4000' }),
    esperar: answerInBrowser,
  };
  vi.stubGlobal('desktopApi', { ...around.desktop, google });
  const { GoogleSignIn, state, close } = await restart();
  const attempt = await GoogleSignIn({ titulo: 'Back', cuerpo: 'Close this' });
  if (attempt.tipo !== 'token') throw new Error(JSON.stringify(attempt));

  const withoutConsents = await state().entrarConGoogle(attempt.idToken);
  expect(withoutConsents).toMatchObject({ casillasQueFaltan: ['terms', 'privacy'] });
  expect(await state().entrarConGoogle(attempt.idToken, consents)).toEqual({
    ok: true,
    creada: true,
  });
  expect(state().user?.email).toBe('ben@example.org');
  close();
});
