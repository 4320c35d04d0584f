import { afterEach, expect, it, vi } from 'vitest';
import { decideWindowKind } from './windowKind';

afterEach(() => {
  vi.unstubAllGlobals();
  history.replaceState(null, '', '/');
});

/** What the main process answers, question by question. */
function desktop({
  call = false,
  participant = null as unknown,
  meeting = false,
  inPerson = false,
}) {
  return {
    callWindow: { isCallWindow: async () => call },
    meetingWindow: { isMeetingWindow: async () => meeting },
    localTranslationWindow: {
      isParticipantWindow: async () => participant,
      isLocalTranslationWindow: async () => inPerson,
    },
  };
}

it.each([
  ['?callWindow=true', 'call'],
  ['?callWindow=1', 'main'],
  ['?participantWindow=1&meetingWindow=true', 'meeting'],
  ['?participantWindow=2&localTranslationWindow=true', 'participant2'],
  ['?participantWindow=3', 'main'],
  ['?window=4&localTranslationWindow=true', 'localTranslation'],
])('reads the address %s as %s', async (query, kind) => {
  history.replaceState(null, '', `/${query}`);
  vi.stubGlobal('desktopApi', desktop({}));
  expect(await decideWindowKind()).toBe(kind);
});

it.each([
  [{ call: true, meeting: true }, 'call'],
  [{ participant: 1, meeting: true }, 'participant1'],
  [{ participant: 3, meeting: true }, 'meeting'],
  [{ inPerson: true }, 'localTranslation'],
  [{}, 'main'],
])('asks the main process when the address says nothing: %j', async (answers, kind) => {
  vi.stubGlobal('desktopApi', desktop(answers));
  expect(await decideWindowKind()).toBe(kind);
});

it('is the main window in a plain browser', async () => {
  expect(await decideWindowKind()).toBe('main');
});
