import { afterEach, beforeAll, expect, it, vi } from 'vitest';
import texts from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { markTokenRestored } from '../../core/session';
import { fakeService, type OpenedScreen, openScreen, signInAs } from '../../core/testing';
import { ContactsStore } from '../../people';
import { MeetingsStore } from '../store';
import { MeetingMessageInfoModal } from './MeetingMessageInfoModal';

let screen: OpenedScreen;
beforeAll(async () => void (await i18nReady));
afterEach(async () => {
  await screen.unmount();
  vi.unstubAllGlobals();
});

it('names who has read a message, and shows no ids', async () => {
  signInAs('me');
  markTokenRestored();
  const read_by = ['ana', 'ben', 'eva', 'a1b2'].map((user_id) => ({ user_id, read_at: 5 }));
  fakeService().replies['GET /messages/m1/read-by'] = { body: { read_by } };
  ContactsStore.setState({
    contacts: [{ id: 'ana', username: 'ana', displayName: 'Ana' }] as never,
  });
  const participants = [{ key: 'ben', userId: 'ben', displayName: 'Ben' }];
  const meetings = [{ id: 'sala', participants }] as never;
  MeetingsStore.setState({ meetings, fetchMeeting: async () => null });
  screen = await openScreen(
    <MeetingMessageInfoModal
      visible
      meetingId="sala"
      messageId="m1"
      sentAt={undefined}
      authorName={(id) => (id === 'eva' ? 'Eva' : undefined)}
      onClose={() => {}}
    />,
  );
  await screen.reads('Ana');
  const names = [...screen.container.querySelectorAll('li span[dir=auto]')];
  expect(names.map(({ textContent }) => textContent)).toEqual([
    'Ana',
    'Ben',
    'Eva',
    texts.common.unknownUser,
  ]);
});
