/*
 * Tests how a device is recognised from its info text, and then the sessions screen against a fake
 * service. The screen tests start with open, which sets the reply for the list before mounting and
 * waits for the first rows. From there they press buttons by their Spanish texts, read the rows
 * and count requests.
 */
import { act } from 'react';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import spanish from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { AuthStore } from '../../core/session';
import {
  fakeService,
  type OpenedScreen,
  openScreen,
  PATIENCE,
  type Reply,
} from '../../core/testing';
import { deviceClassOf } from './deviceClass';
import { SessionsScreen } from './SessionsScreen';

const { sesiones: texts, common } = spanish;
const PHONE = {
  id: 7,
  device_info: 'okhttp/4.12.0',
  device_name: 'Pixel',
  created_at: '2026-05-02',
};
/**
 * Differs from WEB by the Tavio part of the info, which makes it a desktop app instead of a
 * browser.
 */
const HERE = { id: 'here', device_info: 'Mozilla/5.0 Tavio/1.0', is_current: true };
const WEB = { id: 'web', device_info: 'Mozilla/5.0', created_at: '2026-05-03', ip_address: '::1' };

// The info may be bare text or JSON with a user_agent. The Android text also names Chrome and must
// not end as 'web', and the cut-off JSON must give 'otro' instead of throwing.
it.each([
  [undefined, 'otro'],
  ['{"user_agent":"Mozilla/5.0 (X11) Chrome/120 Tavio/1.0.47"}', 'escritorio'],
  ['Mozilla/5.0 (Linux; Android 14) Chrome/120', 'android'],
  ['Tavio-iOS/3 CFNetwork/1490 Darwin/23.2.0', 'iphone'],
  ['Mozilla/5.0 (Macintosh) Safari/605', 'web'],
  ['{"user_agent":', 'otro'],
])('knows by %s what kind of device it is', (info, kind) => {
  expect(deviceClassOf(info)).toBe(kind);
});

describe('the screen', () => {
  let service: ReturnType<typeof fakeService>;
  let screen: OpenedScreen;

  beforeAll(() => i18nReady);
  beforeEach(() => {
    vi.spyOn(console, 'warn').mockReturnValue();
    vi.spyOn(console, 'error').mockReturnValue();
    service = fakeService();
  });
  afterEach(async () => {
    await screen.unmount();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });

  async function open(sessions: object[]) {
    service.replies['GET /sessions'] = { body: { sessions } };
    screen = await openScreen(<SessionsScreen />);
    // The sessions arrive after mounting, so the rows are polled. A reply that yields no rows
    // would make this time out.
    await vi.waitFor(() => expect(rows()).not.toEqual([]), PATIENCE);
  }
  const rows = () =>
    [...screen.container.querySelectorAll('.setting-row-words')].map((row) => row.textContent);
  /** The button that asks the question is called like the one that says yes to it. */
  const confirm = (question: string) => act(async () => screen.findAll(question).at(-1)?.click());

  it('names each device, the present one first and without a way to close it', async () => {
    // The empty entry has no id and gives no row. HERE comes last and must be shown first; of the
    // others, 3 May goes before 2 May.
    await open([PHONE, WEB, {}, HERE]);
    // textContent puts title and details together without a gap, hence PixelAndroid.
    expect(rows()).toEqual([
      'Escritorio · Esta sesión',
      expect.stringMatching(/^Navegador::1 · 3 may 2026/),
      expect.stringMatching(/^PixelAndroid · 2 may 2026/),
    ]);
    expect(screen.findAll(texts.close)).toHaveLength(2);
  });

  it('closes one at a time, and brings back what the service did not close', async () => {
    await open([HERE, WEB, PHONE]);
    // Will hold the resolve function of the pending DELETE, so the test decides when the service
    // answers.
    let answer = (_: Reply) => {};
    service.replies['DELETE /sessions/web'] = () => new Promise((resolve) => (answer = resolve));
    await screen.press(texts.close);
    // The row disappears at once, while the request is still open.
    expect(rows()).toHaveLength(2);
    // Pressed while the first closing is under way: no request may go out for PHONE, whose id is
    // 7.
    await screen.press(texts.close);
    expect(service.count('DELETE /sessions/7')).toBe(0);
    // The refusal must show the failure text and bring the row of WEB back, from two rows to
    // three.
    answer({ status: 500 });
    await screen.reads(texts.failed);
    await vi.waitFor(() => expect(rows()).toHaveLength(3), PATIENCE);
  });

  it('closes one at a double click', async () => {
    await open([HERE, WEB, PHONE]);
    service.replies['DELETE /sessions/7'] = {};
    service.replies['DELETE /sessions/web'] = {};
    await screen.press(texts.close);
    await vi.waitFor(() => expect(service.count('DELETE /sessions/web')).toBe(1), PATIENCE);
    // After the first click PHONE's button has moved up to where WEB's was. Two remaining rows
    // show that the second click did not close it as well.
    await screen.pressAgain(texts.close);
    expect(rows()).toHaveLength(2);
  });

  it('closes all after a yes, and signs out here too', async () => {
    const logout = vi.spyOn(AuthStore.getState(), 'logout').mockResolvedValue();
    await open([HERE, WEB]);
    await screen.press(texts.closeAll);
    // The question is cancelled first; the count of exactly one below shows that this sent
    // nothing.
    await screen.press(common.cancel);
    await screen.press(texts.closeAll);
    await confirm(texts.closeAll);
    await vi.waitFor(() => expect(service.count('POST /sessions/close-all')).toBe(1), PATIENCE);
    // No reply is set for close-all yet, so the closing fails and the user has to stay signed in
    // here.
    await screen.reads(texts.failed);
    expect(logout).not.toHaveBeenCalled();

    await screen.press(common.understood);
    // Now the service agrees, and the sign-out may follow. logout is a mock, so the shared store
    // is not really signed out.
    service.replies['POST /sessions/close-all'] = {};
    await screen.press(texts.closeAll);
    await confirm(texts.closeAll);
    await vi.waitFor(() => expect(logout).toHaveBeenCalled(), PATIENCE);
  });

  it('shows twenty, and then the others', async () => {
    // The ids run from 0 to 24. Id 0 is falsy but must still count as an id, or the full list
    // would have 24 rows.
    await open(Array.from({ length: 25 }, (_, id) => ({ id })));
    expect(rows()).toHaveLength(20);
    await screen.press(texts.more);
    expect(rows()).toHaveLength(25);
    expect(screen.findAll(texts.more)).toEqual([]);
  });
});
