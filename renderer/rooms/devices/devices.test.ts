/*
 * Runs the device list, the service and the hook against a fake computer instead of real hardware.
 * Tests change the shared `computer` object, and the stubbed browser functions read it when they
 * are called, so a change takes effect in the middle of a test. Its count of open microphones
 * rises with each granted request and falls with each stopped track, which is how leaks show.
 * Services built in a test register with the stubbed navigator, while the one created on import
 * listens on `ownDevices`.
 */
import { act } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { renderHook } from '../../core/testing';
import { AudioDeviceService } from './audioDeviceService';
import { detectConnectionType, listAudioDevices } from './deviceNames';
import { useAudioDevices } from './useAudioDevices';

const HEADSET = [
  device('audioinput', 'mic-headset', 'Headset', 'headset'),
  device('audiooutput', 'ear-headset', 'Headset', 'headset'),
];
/**
 * The first entry is the pseudo-device, which the listing drops, so these make one microphone and
 * two loudspeakers. The last one has no label and takes the fallback name.
 */
const DEVICES = [
  device('audioinput', 'default', 'Default - Headset', 'headset'),
  ...HEADSET,
  device('audiooutput', 'speakers-1', '', 'desk'),
];

/** The window's one service listens there as soon as it is loaded. */
const ownDevices = vi.hoisted(() => {
  // Hoisted above the imports, because loading the service module already constructs an instance
  // that subscribes to `navigator.mediaDevices`. Set any later, this target would miss that
  // subscription.
  const mediaDevices = new EventTarget();
  Object.assign(navigator, { mediaDevices });
  return mediaDevices;
});

/** What the computer has; a test changes it. */
const computer = {
  devices: DEVICES,
  openMicrophones: 0,
  /** Of the microphone that was opened last. */
  track: {} as { stop(): void; onended?(): void },
  loudness: 0,
  // Awaited before a microphone counts as open: a rejection plays a refusal, and a pending promise
  // keeps the opening under way.
  grant: async () => {},
  change: () => {},
};

beforeEach(() => {
  Object.assign(computer, { devices: DEVICES, openMicrophones: 0, grant: async () => {} });
  vi.spyOn(console, 'error').mockReturnValue();
  // Built anew for each test, so a test may replace one of its functions without affecting the
  // next.
  vi.stubGlobal('navigator', {
    mediaDevices: {
      addEventListener(_event: string, listener: () => void) {
        // Keeps only the listener registered last, so a test that fires `change` should build its
        // service just before.
        computer.change = listener;
      },
      removeEventListener() {},
      enumerateDevices: async () => computer.devices,
      async getUserMedia() {
        await computer.grant();
        computer.openMicrophones += 1;
        // Takes one off at every call, so stopping a track twice would push the count below zero
        // instead of passing unnoticed.
        const stop = () => {
          computer.openMicrophones -= 1;
        };
        const track: typeof computer.track = { stop };
        computer.track = track;
        return { getTracks: () => [track] };
      },
    },
  });
  vi.stubGlobal(
    'AudioContext',
    class {
      sampleRate = 48_000;
      createMediaStreamSource = () => ({ connect: () => {} });
      createAnalyser = () => ({
        frequencyBinCount: 128,
        // Every bin gets the same value, so an average over them is that value too.
        getByteFrequencyData: (values: Uint8Array) => values.fill(computer.loudness),
      });
      close = async () => {};
    },
  );
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe('devices', () => {
  it('have names that tell them apart', () => {
    // None of these ids is "default", so the first entry stays in the list and merely loses its
    // "Default - " prefix. That makes three headsets to number. The nameless one gets the
    // translated word and the first eight characters of its id: "id-4-long-id" becomes "id-4-lon".
    const inputs = ['Default - Headset', 'Headset', 'Webcam', 'Headset', ''].map((label, at) =>
      device('audioinput', `id-${at}-long-id`, label),
    );
    expect(listAudioDevices(inputs, 'audioinput').map(({ label }) => label)).toEqual([
      'Headset (1)',
      'Headset (2)',
      'Webcam',
      'Headset (3)',
      'Micrófono id-4-lon',
    ]);
  });

  it.each([
    ['', 'Predeterminado - Webcam', 'webcam'],
    ['card', 'Default - Speakers', 'speakers'],
    ['desk', 'Default', 'webcam'],
    ['', 'Default', undefined],
  ])('tell which one the system uses, if it does: "%s", "%s"', (group, label, chosen) => {
    // HDMI and speakers share the group "card", so the group alone can't decide between them. In
    // the second row the label's ending leaves only the speakers as a candidate. In the third no
    // name fits and the group "desk" finds the webcam; in the last there is neither a name nor a
    // group, so no device is marked.
    const outputs = [
      device('audiooutput', 'default', label, group),
      device('audiooutput', 'hdmi', 'HDMI 1', 'card'),
      device('audiooutput', 'speakers', 'Speakers', 'card'),
      device('audiooutput', 'webcam', 'Webcam', 'desk'),
    ];
    const found = listAudioDevices(outputs, 'audiooutput').filter(({ isDefault }) => isDefault);
    expect(found.map(({ deviceId }) => deviceId)).toEqual(chosen ? [chosen] : []);
  });

  // The first fitting pattern wins, tested on the lower-case label. "MacBook Pro Microphone"
  // passes the USB pattern, which wants "pro x", and so reaches the built-in one.
  it.each([
    ['AirPods Pro', 'bluetooth'],
    ['BT Headset', 'bluetooth'],
    ['Logitech PRO X', 'usb'],
    ['MacBook Pro Microphone', 'builtin'],
    ['', 'unknown'],
  ])('named "%s" are connected by %s', (label, connection) => {
    expect(detectConnectionType(label)).toBe(connection);
  });

  it('show while a screen does, follow what is plugged in, and are named without a permission', async () => {
    // A refusal is caught inside the service and the listing goes on, so the devices must still
    // appear.
    computer.grant = () => Promise.reject(new Error('refused'));
    const { shown, unmount } = await renderHook(useAudioDevices, undefined);
    await act(() => vi.waitFor(() => expect(shown.current.isLoading).toBe(false)));
    const { inputs, outputs, getSuggestedOutput } = shown.current;
    expect(inputs.map(({ deviceId }) => deviceId)).toEqual(['mic-headset']);
    expect(outputs.map(({ label }) => label)).toEqual(['Headset', 'Auricular speakers']);
    expect(getSuggestedOutput('mic-headset')?.deviceId).toBe('ear-headset');
    await unmount();
  });

  it('show a headset of which the engine tells only once it is asked', async () => {
    vi.useFakeTimers();
    const { shown, unmount } = await renderHook(useAudioDevices, undefined);
    const wireless = device('audioinput', 'mic-wireless', 'Wireless', 'wireless');
    navigator.mediaDevices.enumerateDevices = async () => {
      // Announces the headset once only. A change makes the service list again while somebody
      // subscribes, so an event from every listing would go round without end.
      if (!computer.devices.includes(wireless)) {
        computer.devices = [...DEVICES, wireless];
        ownDevices.dispatchEvent(new Event('devicechange'));
      }
      return computer.devices;
    };
    await act(() => vi.advanceTimersByTimeAsync(2000));
    expect(shown.current.inputs.map(({ label }) => label)).toEqual(['Headset', 'Wireless']);
    await unmount();
  });
});

describe('the service', () => {
  it('tells at once what is plugged in right after a listing', async () => {
    const service = new AudioDeviceService();
    // Leaves a listing that is still shared for 100 ms. The change must start its own: reusing
    // this one would report one microphone again instead of none.
    await service.getAllDevices();
    const seen: number[] = [];
    service.onDeviceChange((inputs) => seen.push(inputs.length));
    computer.devices = [];
    // The listener is the service's async handler, so awaiting it waits until the callbacks have
    // been told.
    await computer.change();
    expect(seen).toEqual([1, 0]);
    service.dispose();
  });

  it('leaves the microphone alone when something is plugged in and no screen shows devices', async () => {
    const service = new AudioDeviceService();
    const grant = vi.fn(async () => {});
    computer.grant = grant;
    // Without subscribers the handler just empties the known devices and returns, before the
    // listing that would ask for the microphone.
    await computer.change();
    expect(grant).not.toHaveBeenCalled();
    service.dispose();
  });

  it('opens a microphone once for two who ask at the same moment', async () => {
    const service = new AudioDeviceService();
    // Six percent of the highest byte value, 255, is 15.3. The byte array stores 15, about 5.9
    // percent, which is expected as level 6.
    computer.loudness = 255 * 0.06;
    const [first, second] = [vi.fn(), vi.fn()];
    expect(
      await Promise.all([
        service.startAudioLevelMonitoring('mic', first),
        service.startAudioLevelMonitoring('mic', second),
      ]),
    ).toEqual([true, true]);
    expect(computer.openMicrophones).toBe(1);
    // The second call waits for the first one's opening and then replaces the meter's callback, so
    // only `second` is sure to be told.
    await vi.waitFor(() =>
      expect(second).toHaveBeenCalledWith({ deviceId: 'mic', level: 6, isSpeaking: true }),
    );
    service.dispose();
    expect(computer.openMicrophones).toBe(0);
  });

  it('goes on measuring when the sound server has started anew', async () => {
    const service = new AudioDeviceService();
    const listen = vi.fn();
    await service.startAudioLevelMonitoring('mic', listen);
    const { track } = computer;
    track.onended?.();
    // A new track shows that the microphone was opened again. The old meter is closed before that,
    // so the count below stays at one.
    await vi.waitFor(() => expect(computer.track).not.toBe(track));
    // Forgets the calls made by the old meter, so that the next one proves the new meter works.
    listen.mockReset();
    await vi.waitFor(() => expect(listen).toHaveBeenCalled());
    expect(computer.openMicrophones).toBe(1);
    service.dispose();
    expect(computer.openMicrophones).toBe(0);
  });

  it('leaves no microphone open that nobody wants any more once it is granted', async () => {
    const service = new AudioDeviceService();
    let grant = () => {};
    computer.grant = () =>
      new Promise((resolve) => {
        grant = resolve;
      });
    // Not awaited yet: it can settle only after `grant()`. Stopping in between removes its entry
    // from `starting`, so the meter that arrives late is closed at once and the answer is false.
    const start = service.startAudioLevelMonitoring('mic', vi.fn());
    service.stopAllMonitoring();
    grant();
    expect(await start).toBe(false);
    expect(computer.openMicrophones).toBe(0);
  });
});

/**
 * Fills in just the four fields that the listing reads. An empty group counts as no group when the
 * system's choice is looked for.
 */
function device(kind: string, deviceId: string, label: string, groupId = '') {
  return { kind, deviceId, label, groupId } as MediaDeviceInfo;
}
