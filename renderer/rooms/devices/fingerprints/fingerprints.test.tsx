/*
 * Drives the store, the enrollment dialog and the selection dialog against a fake service and a
 * fake microphone. Replies are keyed by method and path, and a test sets those it needs before it
 * acts. The recording tests share `enroll`, which goes through the dialog up to a running
 * recording on fake time. The store outlives a test, so it is set back before each one.
 */
import { act } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import texts from '../../../../locales/es.json';
import { fakeMicrophone, fakeService, openScreen, signInAs } from '../../../core/testing';
import { VoiceFingerprintStore as store } from './fingerprintStore';
import { VoiceFingerprintEnrollment } from './VoiceFingerprintEnrollment';
import { VoiceFingerprintSelection } from './VoiceFingerprintSelection';

const PATH = '/voice-fingerprints';
const MINE = {
  id: 'f1',
  fingerprint_name: 'Mi voz',
  duration_seconds: 9,
  created_at: '2027-01-01',
};
/**
 * Has neither name nor duration, so the fallbacks show: the translated title and 0.
 */
const OTHER = { id: 'f2', is_default: true };

let service: ReturnType<typeof fakeService>;
let microphone: ReturnType<typeof fakeMicrophone>;

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  service = fakeService();
  microphone = fakeMicrophone();
  signInAs('ana');
  // A fingerprint left by an earlier test would keep a new one from becoming the default.
  store.setState(store.getInitialState());
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe('the fingerprints of a person', () => {
  it.each(['fingerprints', 'data'])('are read from the field "%s"', async (field) => {
    service.replies[`GET ${PATH}`] = { body: { [field]: [MINE, OTHER] } };
    await store.getState().loadFingerprints();
    expect(store.getState().fingerprints).toMatchObject([
      { id: 'f1', name: 'Mi voz', durationSeconds: 9, isDefault: false },
      { id: 'f2', name: 'Huella de Voz', durationSeconds: 0, isDefault: true },
    ]);
    expect(store.getState().getDefaultFingerprint()?.id).toBe('f2');
  });

  it('never reach whoever signs in while they are read', async () => {
    service.replies[`GET ${PATH}`] = () => {
      // Signs in between request and answer: the store noted the earlier account before it asked,
      // and so drops the list.
      signInAs('ben');
      return { body: { fingerprints: [MINE] } };
    };
    await store.getState().loadFingerprints();
    expect(store.getState().fingerprints).toEqual([]);
  });

  it('stay when the service refuses to delete one, and the person is told', async () => {
    service.replies[`GET ${PATH}`] = { body: { fingerprints: [MINE] } };
    service.replies[`DELETE ${PATH}/f1`] = { status: 403 };
    // The store starts empty here, so f1 can only come from the reload after the refusal, and the
    // error has outlasted that reload.
    expect(await store.getState().deleteFingerprint('f1')).toBe(false);
    expect(store.getState()).toMatchObject({
      fingerprints: [{ id: 'f1' }],
      error: 'Error deleting fingerprint',
    });
  });
});

describe('recording a fingerprint', () => {
  const enroll = async () => {
    const [onClose, onSuccess] = [vi.fn(), vi.fn()];
    const screen = await openScreen(
      <VoiceFingerprintEnrollment onClose={onClose} onSuccess={onSuccess} />,
    );
    expect(screen.find('Siguiente').disabled).toBe(true);
    await screen.type('Nombre de la huella (ej: Mi voz)', 'Mi voz');
    await screen.press('Siguiente');
    // Only now, so that the countdown that the next press starts runs on fake time.
    vi.useFakeTimers();
    await screen.press('Pulsa para empezar a grabar');
    return {
      ...screen,
      onClose,
      onSuccess,
      // Advances the clock asynchronously, so promises can settle between timers, and inside
      // `act`, so React has rendered by the time it returns.
      pass: (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms)),
    };
  };

  it('ends by itself after ten seconds, and is saved under its name', async () => {
    service.replies[`POST ${PATH}`] = { body: { data: MINE } };
    const { find, text, pass, onClose, onSuccess, unmount } = await enroll();
    // Three whole seconds of ten are over, which leaves 7; the extra 100 ms keep clear of the
    // exact tick.
    await pass(3100);
    expect(find('7s restantes')).toBeDefined();
    expect(microphone.isOpen).toBe(true);
    await pass(7000);
    expect(text()).toContain('Huella de voz creada correctamente');
    expect(microphone.isOpen).toBe(false);
    const sent = service.requests[0]?.body as FormData;
    expect(sent.get('fingerprint_name')).toBe('Mi voz');
    expect(store.getState().fingerprints).toMatchObject([{ id: 'f1', isDefault: true }]);
    await pass(1500);
    expect([onSuccess.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 1]);
    await unmount();
  });

  // A `message` from the service is shown as it is, while a bare error code gives way to the
  // translated text.
  it.each([
    [{ status: 422, body: { message: 'Too quiet' } }, 'Too quiet'],
    [{ status: 500, body: { error: 'SERVER_ERROR' } }, texts.voiceFingerprint.enrollment.error],
  ])('can be tried again with the reason in sight after %o', async (refusal, reason) => {
    service.replies[`POST ${PATH}`] = refusal;
    const { find, text, press, pass, unmount } = await enroll();
    await pass(1100);
    await press('9s restantes');
    await pass(100);
    expect(text()).toContain(reason);
    expect(find('Pulsa para empezar a grabar')).toBeDefined();
    await unmount();
  });

  it.each(['by itself', 'by a press'])(
    'ends %s where its microphone goes, saves nothing of it, and can begin anew',
    async (end) => {
      service.replies[`POST ${PATH}`] = { body: { data: MINE } };
      const { text, press, pass, unmount } = await enroll();
      // 3.8 seconds show 7 s left, and another 100 ms stay below the fourth second, so it is the
      // loss that ends the recording and not the countdown.
      await pass(3800);
      microphone.lose();
      if (end === 'by a press') await press('7s restantes');
      else await pass(100);
      expect(text()).toContain(texts.call.deviceError);
      // `stopRecording` rejects for an inactive recorder before it makes a blob, so there is
      // nothing to send.
      expect(service.requests).toEqual([]);
      await press('Pulsa para empezar a grabar');
      expect(text()).not.toContain(texts.call.deviceError);
      await pass(10_000);
      expect(service.requests).toHaveLength(1);
      await unmount();
    },
  );

  it('leaves no microphone open when the dialog goes', async () => {
    const { unmount } = await enroll();
    expect(microphone.isOpen).toBe(true);
    await unmount();
    expect(microphone.isOpen).toBe(false);
  });
});

it('lets the person choose a fingerprint for a call, the default one first', async () => {
  service.replies[`GET ${PATH}`] = { body: { fingerprints: [MINE, OTHER] } };
  await store.getState().loadFingerprints();
  const [onSelect, onClose] = [vi.fn(), vi.fn()];
  const { press, container, unmount } = await openScreen(
    <VoiceFingerprintSelection onSelect={onSelect} onClose={onClose} />,
  );
  // Nothing was touched yet: f2 is preselected by its mark although f1 comes first in the list.
  await press('Confirmar');
  expect(onSelect).toHaveBeenLastCalledWith(expect.objectContaining({ id: 'f2' }));
  // The first radio button is the one for no fingerprint.
  await act(async () => container.querySelector<HTMLInputElement>('input')?.click());
  await press('Confirmar');
  expect(onSelect).toHaveBeenLastCalledWith(null);
  // Confirming leaves the closing to the caller; cancelling then closes without a third selection.
  expect(onClose).not.toHaveBeenCalled();
  await press('Cancelar');
  expect(onClose).toHaveBeenCalledOnce();
  expect(onSelect).toHaveBeenCalledTimes(2);
  await unmount();
});
