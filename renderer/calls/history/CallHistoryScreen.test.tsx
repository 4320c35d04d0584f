/*
 * Drives the whole history screen against a fake service: paging, odd entries, late answers and
 * news. Before each test the person is signed in and the first page, with ben, is on show; a test
 * then changes the reply to the same request before it does what makes the screen ask again. The
 * service and the screen are shared variables, made anew for each test.
 */
import { act } from 'react';
import { type NavigateFunction, useNavigate } from 'react-router';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import texts from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { markTokenRestored } from '../../core/session';
import { callSocketService } from '../../core/sockets';
import { fakeService, type OpenedScreen, openScreen, signInAs } from '../../core/testing';
import { CallHistoryScreen } from '.';

const { callHistory } = texts;
const call = (name: string) => ({
  id: name,
  created_by: { id: name, name },
  created_at: '2027-01-01T10:00:00Z',
});

/**
 * Set by Navigator while it renders, so that a test can navigate from outside any component.
 */
let goTo: NavigateFunction;
function Navigator() {
  goTo = useNavigate();
  return null;
}

let service: ReturnType<typeof fakeService>;
let screen: OpenedScreen;
/**
 * A page that holds the name 'last' gets an empty cursor and so ends the paging; any other
 * promises more.
 */
const answer = (...names: string[]) => ({
  body: { calls: names.map(call), next_cursor: names.includes('last') ? '' : 'more' },
});

beforeAll(async () => void (await i18nReady));

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  markTokenRestored();
  signInAs('ana');
  service = fakeService();
  // Has to stand before the screen opens, which asks for its first page by itself.
  service.replies['GET /calls/history'] = answer('ben');
  screen = await openScreen(
    <>
      <CallHistoryScreen />
      <Navigator />
    </>,
  );
  await screen.reads('ben');
});

afterEach(async () => {
  await screen.unmount();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('turns its pages, and keeps what it shows when one does not come', async () => {
  expect(screen.find(callHistory.previous).disabled).toBe(true);
  // The next page fails here, and ben has to stay readable beside the message.
  service.replies['GET /calls/history'] = { status: 400 };
  await screen.press(callHistory.next);
  await screen.reads(callHistory.loadFailed);
  expect(screen.text()).toContain('ben');

  service.replies['GET /calls/history'] = answer('last');
  await screen.press(callHistory.next);
  await screen.reads('last');
  expect(screen.find(callHistory.next).disabled).toBe(true);
  service.replies['GET /calls/history'] = answer('ben');
  await screen.press(callHistory.previous);
  await screen.reads('ben');
  expect(screen.find(callHistory.next).disabled).toBe(false);
});

it('shows a call of which the service does not tell everybody, or no proper name', async () => {
  // The null participant, the number as a name and the null among the calls must not keep the rest
  // of the list from showing.
  const group = { ...call('cleo'), is_group: true, participants: [null] };
  const nameless = { ...call('dan'), created_by: { id: 'dan', name: 7 } };
  service.replies['GET /calls/history'] = { body: { calls: [nameless, null, group] } };
  await screen.press(callHistory.next);
  await screen.reads('cleo');
});

it('shows the calls of the chosen kind, whichever answer comes last', async () => {
  // Does nothing until the promise below, whose executor runs at once, puts its resolve here.
  let answerLate = (_reply: object) => {};
  const late = new Promise<object>((resolve) => {
    answerLate = resolve;
  });
  // Holds back the answer for the missed calls, so that the one for the video calls, asked for
  // later, arrives first.
  service.replies['GET /calls/history'] = () => late;
  await screen.press(callHistory.filters.missed);
  service.replies['GET /calls/history'] = answer('cleo');
  await screen.press(callHistory.filters.video);
  await screen.reads('cleo');
  answerLate(answer('ben'));
  await late;
  // The late answer has come by now; cleo has to stay, as the filter it belongs to is no longer
  // chosen.
  await screen.reads('cleo');
  expect(screen.text()).not.toContain('ben');
});

it('shows a call that comes, and what is new when the person goes to the list once more', async () => {
  const come = (name: string) => {
    service.replies['GET /calls/history'] = answer(name);
  };
  come('cleo');
  // Emits on the socket service's own bus, as if the call had been announced, without a
  // connection.
  await act(async () => Reflect.get(callSocketService, 'bus').emit('incoming_call', {}));
  await screen.reads('cleo');
  come('dora');
  // A navigation alone has to make the list ask once more.
  await act(async () => goTo('/here'));
  await screen.reads('dora');
});
