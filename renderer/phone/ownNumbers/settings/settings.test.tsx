/*
 * Runs the settings screen and the list against a small service kept in memory, and checks what is
 * sent and what is shown. Tests change `stored` and then call `notify`, or the handler for a new
 * connection, to make the screen read again. Each test starts with one active number, and `sent`
 * collects the changes that reach the service. Texts are looked up in the Spanish language file.
 */
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import spanish from '../../../../locales/es.json';
import { i18nReady } from '../../../core/language';
import { messagingSocketService } from '../../../core/sockets';
import { type OpenedScreen, openScreen } from '../../../core/testing';
import {
  type NumberChanges,
  type NumberNotice,
  type PhoneApiResult,
  type PhoneNumber,
  PhoneNumbersApi,
  PhoneNumbersApiContext,
  parsePhoneNumber,
} from '../../api';
import { orderKeys } from '../getNumber';
import { MyNumbersList } from './MyNumbersList';
import { NumberSettings } from './NumberSettings';

const { settings, release, status, statusShort, list, why, action, errors, phoneFormat } =
  spanish.phoneNumbers;

/**
 * Written with the field names that parsePhoneNumber takes, hence answer_mode here but answerMode
 * in what is sent.
 */
const ACTIVE = {
  id: 7,
  number: '+33199000037',
  country: 'FR',
  type: 'local',
  status: 'active',
  answer_mode: 'app',
  answer_modes: ['off', 'forward', 'app'],
};
const toNumber = (fields: object) => parsePhoneNumber({ ...ACTIVE, ...fields }) as PhoneNumber;

/** What the service has; a function is an answer that lets itself wait for. */
let stored: PhoneNumber[];
/**
 * Each getNumber takes the first entry off this queue; once it is empty, the answer comes from
 * `stored`.
 */
let reads: (() => Promise<PhoneApiResult<PhoneNumber | null>>)[];
let sent: NumberChanges[];
/** Before the service answers to a change. */
let whileSaving: () => Promise<void> | void;
/**
 * Set when a component subscribes, so it can be called only after open().
 */
let notify: (notice: NumberNotice) => void;
let screen: OpenedScreen;

const api = {
  ...PhoneNumbersApi,
  listNumbers: async () => ({ ok: true, data: stored }),
  getNumber: async () => reads.shift()?.() ?? { ok: true, data: stored[0] ?? null },
  // The changes are recorded before the wait, so they count as sent even while the answer is held
  // back. They are then merged into the stored number, which is returned as the service's new
  // state.
  async updateNumber(_: number, changes: NumberChanges) {
    sent.push(changes);
    await whileSaving();
    stored = stored.map((number) => ({ ...number, ...changes }) as PhoneNumber);
    return { ok: true, data: stored[0] };
  },
  // Refuses each time and leaves a suspended number behind, so that reading again after the
  // refusal brings something different from what is on the screen.
  releaseNumber: async () => {
    stored = [toNumber({ status: 'suspended' })];
    return { ok: false, error: 'not_releasable', status: 409, data: null, retryAfter: null };
  },
  watchNumberNotices(handler: typeof notify) {
    notify = handler;
    return () => {};
  },
} as typeof PhoneNumbersApi;

beforeEach(async () => {
  await i18nReady;
  stored = [toNumber({})];
  reads = [];
  sent = [];
  whileSaving = nothing;
});

afterEach(() => screen.unmount());

async function open(
  element = <NumberSettings numberId={7} onBack={nothing} onCorrect={nothing} />,
) {
  screen = await openScreen(<PhoneNumbersApiContext value={api}>{element}</PhoneNumbersApiContext>);
}
/**
 * Has to stand above the it.each table further down, which uses it while the module is still
 * loading. The uses in functions above run later and don't depend on the order.
 */
const nothing = () => {};

const chooseMode = (name: string) =>
  act(async () => {
    // A row is found by how its text begins. If none matches, nothing is clicked and no error is
    // raised, so a missing mode shows only in a later expectation.
    const rows = [...screen.container.querySelectorAll<HTMLElement>('[role=radiogroup] label')];
    rows.find((row) => row.textContent?.startsWith(name))?.click();
  });

it('sends only what was changed, and a telephone only in its international form', async () => {
  await open();
  // Nothing has changed yet, so this reports "saved" without a request; the empty `sent` further
  // down confirms it.
  await screen.press(settings.save);
  await screen.reads(settings.saved);
  await chooseMode(settings.mode.forward);
  await screen.type(settings.forwardTo, '600 111 222');
  await screen.press(settings.save);
  await screen.reads(phoneFormat);
  expect(sent).toEqual([]);
  await screen.type(settings.forwardTo, '+34 600 111 222');
  await screen.press(settings.save);
  // The first press has already brought the number up to the form, so the second finds no
  // difference and `sent` keeps a single entry.
  await screen.press(settings.save);
  expect(sent).toEqual([{ answerMode: 'forward', forwardTo: '+34600111222' }]);
});

it('keeps what is being edited when the service tells of a change', async () => {
  await open();
  await chooseMode(settings.mode.off);
  stored = [toNumber({ status: 'suspended' })];
  // The form's mode 'off' differs from the 'app' it was read with, so it counts as touched and
  // outlives the new read, while the status follows the service.
  await act(async () => notify({ type: 'status', phoneNumberId: 7 }));
  await screen.reads(status.suspended);
  await screen.press(settings.save);
  expect(sent).toEqual([{ answerMode: 'off' }]);
});

it('keeps what is changed while the service is saving, and does not call it saved', async () => {
  await open();
  await chooseMode(settings.mode.off);
  // Makes the new choice fall between the request and its answer: 'off' has been sent, and
  // 'forward' is chosen before the service replies.
  whileSaving = () => chooseMode(settings.mode.forward);
  await screen.press(settings.save);
  whileSaving = nothing;
  expect(screen.text()).not.toContain(settings.saved);
  await screen.type(settings.forwardTo, '+34 600 111 222');
  await screen.press(settings.save);
  await screen.reads(settings.saved);
  expect(sent).toEqual([
    { answerMode: 'off' },
    { answerMode: 'forward', forwardTo: '+34600111222' },
  ]);
});

it('leaves what was changed on another device, and says "saved" of nothing that was not', async () => {
  stored = [toNumber({ caller_language: 'fr' })];
  await open();
  await chooseMode(settings.mode.off);
  await screen.press(settings.save);
  await screen.reads(settings.saved);
  await chooseMode(settings.mode.forward);
  expect(screen.text()).not.toContain(settings.saved);
  await screen.type(settings.forwardTo, '+34 600 111 222');
  // Elsewhere the language went from 'fr' to 'de'. The form never touched it, so it follows to
  // 'de' and the next save doesn't send it; sending 'fr' would undo the other device's change.
  stored = [toNumber({ caller_language: 'de' })];
  await act(async () => notify({ type: 'status', phoneNumberId: 7 }));
  await screen.press(settings.save);
  expect(sent.at(-1)).toEqual({ answerMode: 'forward', forwardTo: '+34600111222' });
  // The save before this one succeeded, so this also checks that its "saved" is gone once a
  // telephone is refused.
  await screen.type(settings.forwardTo, '600');
  await screen.press(settings.save);
  expect(screen.text()).toContain(phoneFormat);
  expect(screen.text()).not.toContain(settings.saved);
});

it.each([
  ['its settings', <NumberSettings key="one" numberId={7} onBack={nothing} onCorrect={nothing} />],
  [
    'the list',
    <MyNumbersList key="all" onGetNumber={nothing} onOpen={nothing} onCorrect={nothing} />,
  ],
])('shows in %s what has become of a number while the line was gone', async (_, element) => {
  // The spy still calls the real method and only records the handlers that are registered.
  const listen = vi.spyOn(messagingSocketService, 'on');
  stored = [toNumber({ status: 'suspended' })];
  await open(element);
  await screen.reads(statusShort.suspended);
  stored = [toNumber({})];
  // Takes the newest handler for 'connect', because the spy may still hold those of an earlier
  // run. Calling it brings the change to the screen without any notice.
  const connected = listen.mock.calls.findLast(([event]) => event === 'connect')?.[1];
  await act(async () => (connected as () => void)());
  await screen.reads(statusShort.active);
});

it('shows who answers a number that becomes active while it is looked at', async () => {
  // Without answer modes there is no answer form, and the missing mode is held as 'off'. Once the
  // number is active, the untouched mode follows to 'app', so saving finds nothing to send.
  stored = [toNumber({ status: 'ordering', answer_mode: null, answer_modes: [] })];
  await open();
  stored = [toNumber({})];
  await act(async () => notify({ type: 'status', phoneNumberId: 7 }));
  await screen.press(settings.save);
  await screen.reads(settings.saved);
  expect(sent).toEqual([]);
});

it('tells when the read fails that a notice began before anything was shown', async () => {
  // The read begun on mounting never ends, and the one begun by the notice fails. As no number has
  // been shown yet, that failure must replace the spinner.
  reads = [
    () => new Promise(() => {}),
    async () => ({ ok: false, error: 'unknown', status: 0, data: null, retryAfter: null }),
  ];
  await open();
  await act(async () => notify({ type: 'status', phoneNumberId: 7 }));
  await screen.reads(errors.unknown);
  expect(screen.container.querySelector('.spinner')).toBeNull();
});

it('gives a number back only to who typed it, and shows when that is not possible', async () => {
  await open();
  expect(screen.find(release.button).disabled).toBe(true);
  // The label contains the number to type, so its text is taken from the screen to find the field.
  const [confirmation] = [...screen.container.querySelectorAll('.number-release label')];
  await screen.type(confirmation?.textContent ?? '', '+33 199 000 037');
  await screen.press(release.button);
  await screen.reads(errors.not_releasable);
  // The number read after the refusal is suspended, and the form for giving back is shown only for
  // an active one.
  expect(screen.text()).not.toContain(release.title);
});

it('lists what the account holds, with what is to be done for it', async () => {
  // Of these three, the released one is left out, the declined one has no telephone and offers a
  // correction, and the one with an unknown status is shown as being ordered.
  stored = [
    toNumber({ id: 1, status: 'released' }),
    toNumber({ id: 2, number: null, status: 'declined', reason: 'address_mismatch' }),
    toNumber({ id: 3, status: 'nobody knows' }),
  ];
  await open(<MyNumbersList onGetNumber={nothing} onOpen={nothing} onCorrect={nothing} />);
  expect(screen.container.querySelectorAll('.my-number')).toHaveLength(2);
  expect(screen.text()).toContain(list.notAssigned);
  expect(screen.text()).toContain(spanish.phoneNumbers.reason.address_mismatch);
  expect(screen.text()).toContain(spanish.phoneNumbers.statusShort.ordering);
  expect(screen.findAll(action.correct)).toHaveLength(1);
  stored = stored.slice(0, 1);
  // The list reads again on a notice without a number's id too, since it passes its plain read
  // function as the handler. Only the released number is left, so the invitation appears.
  await act(async () => notify({ type: 'status', phoneNumberId: null }));
  await screen.reads(why.title);
});

it('shows in place of the way to a new number that one is ordered, and then the number', async () => {
  const order = { country: 'FR', type: 'local', number: '+33199000037' };
  stored = [];
  const { key } = orderKeys().keyFor(order);
  // The order is marked as sent before the list opens, so the empty list shows the message about
  // the order from the start.
  orderKeys().markSent();
  await open(<MyNumbersList onGetNumber={nothing} onOpen={nothing} onCorrect={nothing} />);
  await screen.reads(spanish.phoneNumbers.get.doneTitle);
  expect(screen.findAll(list.getOne)).toEqual([]);
  stored = [toNumber({})];
  // Forgetting the order tells the list to read again, which brings in the number stored just
  // before.
  await act(async () => orderKeys().forget(key));
  await screen.reads(list.getAnother);
  expect(screen.container.querySelectorAll('.my-number')).toHaveLength(1);
});
