import { vi } from 'vitest';

/** Takes the place of the window's microphone and recorder until the stubs are taken back. */
export function fakeMicrophone() {
  const microphone = {
    isOpen: false,
    /** What the system lists. */
    devices: [{ kind: 'audioinput' }],
    /** Of every frequency, from 0 to 255. */
    loudness: 0,
    /** How the system answers who asks for it. */
    grant: async () => {},
    recorder: undefined as FakeRecorder | undefined,
    /** As the engine ends its track. */
    lose() {
      microphone.isOpen = false;
      track.onended?.();
    },
  };

  class FakeRecorder {
    static readonly isTypeSupported = (type: string) => type === 'audio/webm';
    state = 'inactive';
    ondataavailable?: (event: { data: Blob }) => void;
    onstop?: () => void;

    constructor() {
      microphone.recorder = this;
    }
    start() {
      this.state = 'recording';
    }
    pause() {
      this.state = 'paused';
    }
    resume() {
      this.state = 'recording';
    }
    stop() {
      this.state = 'inactive';
      queueMicrotask(() => {
        this.hand('end');
        this.onstop?.();
      });
    }
    hand(sound: string) {
      this.ondataavailable?.({ data: new Blob([sound]) });
    }
  }

  class FakeAudioContext {
    sampleRate = 48_000;
    createMediaStreamSource = () => ({ connect: () => {} });
    createAnalyser = () => ({
      frequencyBinCount: 128,
      getByteFrequencyData: (values: Uint8Array) => values.fill(microphone.loudness),
    });
    close = async () => {};
  }

  const track = {
    onended: undefined as (() => void) | undefined,
    stop() {
      microphone.isOpen = false;
    },
  };
  vi.stubGlobal('MediaRecorder', FakeRecorder);
  vi.stubGlobal('AudioContext', FakeAudioContext);
  const mediaDevices = {
    async getUserMedia() {
      await microphone.grant();
      microphone.isOpen = true;
      return { getTracks: () => [track] };
    },
    enumerateDevices: async () => microphone.devices,
  };
  vi.stubGlobal(
    'navigator',
    new Proxy(navigator, {
      get: (real, name) => (name === 'mediaDevices' ? mediaDevices : Reflect.get(real, name)),
    }),
  );
  return microphone;
}
