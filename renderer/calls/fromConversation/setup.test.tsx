/*
 * Drives both setup dialogs through the rendered screen, with a stubbed navigator for the devices
 * and mocks for the callbacks. The dialog for one person gets fixed props, so a chosen value shows
 * up in a mock and not on the screen; the group dialog keeps its own state and is checked by what
 * it hands to onConfirm. The mocks and VoiceFingerprintStore are shared between tests, and
 * afterEach has to reset them.
 */
import { act } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import texts from '../../../locales/es.json';
import { ALL_LANGUAGES, type Language } from '../../core/constants';
import { i18nReady } from '../../core/language';
import { type OpenedScreen, openScreen } from '../../core/testing';
import { type VoiceFingerprint, VoiceFingerprintStore } from '../../rooms';
import { CallSetupModal, type CallSetupModalProps, GroupCallSetupModal } from '.';

/**
 * Without a label the id serves as one: 'hdmi' is also the text of its option.
 */
const device = (kind: string, deviceId: string, label = deviceId) => ({ kind, deviceId, label });
/**
 * The cast tells the compiler that the list has at least these three.
 */
const [spanish, english, french] = ALL_LANGUAGES as [Language, Language, Language];
const events = {
  onInputDeviceChange: vi.fn(),
  onOutputDeviceChange: vi.fn(),
  onCallerLanguageChange: vi.fn(),
  onCalleeLanguageChange: vi.fn(),
  onCallerVoiceGenderChange: vi.fn(),
  onConfirm: vi.fn(),
  onCancel: vi.fn(),
};
let screen: OpenedScreen;

beforeAll(async () => void (await i18nReady));
beforeEach(() => {
  const devices = [
    device('audioinput', 'default', 'Default - headset'),
    device('audioinput', 'desk'),
    device('audioinput', 'headset'),
    // Nobody can tell which one this is.
    device('audiooutput', 'default', 'Default'),
    device('audiooutput', 'hdmi'),
  ];
  // Built on an EventTarget so that listeners can be added as on the browser's own mediaDevices.
  vi.stubGlobal('navigator', {
    mediaDevices: Object.assign(new EventTarget(), {
      // A stream without tracks, so there is nothing to stop afterwards.
      getUserMedia: async () => ({ getTracks: () => [] }),
      enumerateDevices: async () => devices,
    }),
  });
});
afterEach(async () => {
  // Goes before the rest, so that clean-up in the components still finds the stubbed navigator and
  // no mounted field reacts to the emptied store.
  await screen.unmount();
  VoiceFingerprintStore.setState({ fingerprints: [] });
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

/**
 * The given props come last and replace the defaults, callbacks included.
 */
async function open(props: Partial<CallSetupModalProps> = {}) {
  screen = await openScreen(
    <CallSetupModal
      visible
      username="ben"
      callerLanguage={spanish}
      calleeLanguage={french}
      callerVoiceGender="male"
      languages={ALL_LANGUAGES}
      isInitiatingCall={false}
      selectedInputDeviceId={null}
      selectedOutputDeviceId={null}
      {...events}
      {...props}
    />,
  );
}
const theirs = (language: Language) => `${texts.main.callLanguage.theirLanguage}: ${language.name}`;

it('proposes what the system uses, and asks for the languages and the voice', async () => {
  await open({ selectedInputDeviceId: 'unplugged' });
  // The list arrives asynchronously, hence the wait. 'unplugged' isn't in it, so the default
  // microphone is proposed, which the label 'Default - headset' ties to 'headset'; the plain
  // 'Default' names no output, so the generic id remains.
  await vi.waitFor(() => expect(events.onInputDeviceChange).toHaveBeenCalledWith('headset'));
  expect(events.onOutputDeviceChange).toHaveBeenCalledWith('default');
  // The two option texts run together, which shows that the generic entry stands directly before
  // 'hdmi'.
  expect(screen.text()).toContain(`${texts.devices.systemDefault}hdmi`);
  expect(screen.text()).toContain(texts.call.translationEnabled);
  await screen.press(theirs(french));
  await screen.press(english.name);
  expect(events.onCalleeLanguageChange).toHaveBeenCalledWith(english);
  await screen.press('♀️');
  expect(events.onCallerVoiceGenderChange).toHaveBeenCalledWith('female');
  await screen.press('Llamar a ben');
  expect(events.onConfirm).toHaveBeenCalledOnce();
});

it('translates nothing between two who speak the same, and can only be called off while the call is placed', async () => {
  await open({ calleeLanguage: spanish, isInitiatingCall: true });
  expect(screen.text()).toContain(texts.call.translationDisabled);
  // The press must have no effect while isInitiatingCall is set, so the counts end as 0
  // confirmations and 1 cancellation.
  await screen.press('Llamar a ben');
  await screen.press(texts.common.cancel);
  expect([events.onConfirm.mock.calls.length, events.onCancel.mock.calls.length]).toEqual([0, 1]);
});

it('offers the recorded voices, or the way to the first one', async () => {
  const onVoiceFingerprintChange = vi.fn();
  const mine = { id: 'v1', name: 'Mi voz', isDefault: true } as VoiceFingerprint;
  await open({ onVoiceFingerprintChange });
  await act(async () => VoiceFingerprintStore.setState({ fingerprints: [mine] }));
  await screen.press(texts.voiceFingerprint.selection.noSelection);
  // The button's text is the name and the badge without a space between them.
  await screen.press(`Mi voz${texts.voiceFingerprint.default}`);
  expect(onVoiceFingerprintChange).toHaveBeenCalledWith(mine);
  await act(async () => VoiceFingerprintStore.setState({ fingerprints: [] }));
  await screen.press(texts.voiceFingerprint.createNew);
  expect(events.onCancel).toHaveBeenCalledOnce();
  await screen.reads('/account {"openFingerprintEnrollment":true}');
});

it('hands on what was chosen for a call with a group', async () => {
  const onConfirm = vi.fn();
  screen = await openScreen(
    <GroupCallSetupModal visible groupName="Viaje" onConfirm={onConfirm} onCancel={() => {}} />,
  );
  // Waits for the proposed microphone, the first select; starting sooner could hand on null.
  await vi.waitFor(() => expect(screen.container.querySelector('select')?.value).toBe('headset'));
  await act(async () => screen.container.querySelector<HTMLElement>('[role=switch]')?.click());
  await screen.press(texts.groups.call.startCall);
  expect(onConfirm).toHaveBeenCalledWith('headset', 'default', true);
});
