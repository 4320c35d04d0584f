import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AuthStore, markTokenRestored } from '../core/session';
import { fakeService, signInAs } from '../core/testing';
import type { Contact } from '../people';
import { callContact } from './callContact';
import { callStore } from './oneToOne/callStore';
import { fakeLastCall } from './testing/fakeCallPage';
import { fakeCallWindow } from './testing/fakeCallWindow';

const BEN = { id: 'c1', odooId: 'ben', username: 'ben', preferredLanguage: 'fr' } as Contact;
const callWindow = fakeCallWindow();
const { open } = callWindow;
let service: ReturnType<typeof fakeService>;

beforeEach(() => {
  vi.stubGlobal('desktopApi', { callWindow });
  markTokenRestored();
  signInAs('ana');
  service = fakeService();
  service.replies['POST /calls/initiate'] = { body: { call_session: { id: 's1' } } };
});
afterEach(() => {
  callWindow.vanish();
  callStore.getState().resetCall();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

it.each(['audio', 'video'] as const)('calls once at a double click: %s', async (kind) => {
  await Promise.all([callContact(BEN, kind), callContact(BEN, kind)]);
  expect(open).toHaveBeenCalledOnce();
});

it('speaks with the voice of the profile', async () => {
  AuthStore.setState(({ user }) => ({ user: user && { ...user, voiceGender: 'female' } }));
  await callContact(BEN, 'audio');
  expect(service.requests[0]?.body).toMatchObject({ caller_voice_gender: 'female' });
  callWindow.vanish();
  callStore.getState().resetCall();
  await callContact(BEN, 'video');
  expect(open.mock.lastCall?.[0]).toMatchObject({ type: 'video', callerVoiceGender: 'female' });
});

it('does nothing while an audio call to them rings', async () => {
  await callContact(BEN, 'audio');
  await callContact(BEN, 'audio');
  expect([service.count('POST /calls/initiate'), open.mock.calls.length]).toEqual([1, 1]);
  expect(callStore.getState().callState).toBe('ringing');
});

it.each([
  ['audio', 'would rather keep the window of the last call', false],
  ['audio', 'gives up before they have decided about it', true],
  ['video', 'would rather keep the window of the last call', false],
  ['video', 'has begun another call before they have decided about it', true],
] as const)('rings at nobody with %s for who %s', async (kind, _why, mayClose) => {
  await fakeLastCall(callWindow, async () => {
    if (mayClose) callStore.setState({ callState: kind === 'audio' ? 'idle' : 'initiating' });
    return mayClose;
  });
  await callContact(BEN, kind);
  expect(service.requests).toEqual([]);
  // It has only come forward with its question.
  expect(open.mock.calls).toMatchObject([[{ type: 'group' }]]);
});
