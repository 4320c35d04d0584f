import { act } from 'react';
import { useNavigate } from 'react-router';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import type { GroupRow } from '../../../bridge';
import spanish from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { noticeStore } from '../../core/notices';
import {
  fakeService,
  type OpenedScreen,
  openScreen,
  PATIENCE,
  type Reply,
  signInAs,
} from '../../core/testing';
import { GroupsDB } from '../../store';
import type { AvatarPickerProps } from '../avatarPicker';
import type { Contact } from '../contact';
import { contactsService } from '../contactsService';
import { GroupsStore } from '../groupsStore';
import { GroupCreation } from '.';

vi.mock('../avatarPicker', () => ({
  AvatarPicker: ({ onFileSelected }: AvatarPickerProps) => (
    <button type="button" onClick={() => onFileSelected?.(new File(['x'], 'avatar.jpg'))}>
      picture
    </button>
  ),
}));

const texts = spanish.groups.create;
/** As somebody who was added in this visit. */
const contact = (username: string, displayName: string): Contact => ({
  id: `row-of-${username}`,
  odooId: `id-of-${username}`,
  username,
  displayName,
  isOnline: false,
});

let service: ReturnType<typeof fakeService>;
let screen: OpenedScreen;

beforeAll(() => i18nReady);

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(GroupsDB.getInstance(), 'insertGroup').mockResolvedValue();
  vi.spyOn(GroupsDB.getInstance(), 'addGroupMembers').mockResolvedValue();
  vi.spyOn(GroupsDB.getInstance(), 'searchGroups').mockResolvedValue([]);
  vi.spyOn(GroupsDB.getInstance(), 'getGroup').mockResolvedValue(null);
  vi.spyOn(contactsService, 'getContacts').mockResolvedValue([
    contact('ines', 'Inés'),
    contact('theo', 'Théo'),
  ]);
  signInAs('lucia');
  service = fakeService();
  service.replies['POST /groups'] = { body: { group: { id: 'g1', name: 'Viaje' } } };
});

afterEach(async () => {
  await screen.unmount();
  signInAs(null);
  noticeStore.getState().ocultar();
  vi.clearAllMocks();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

function WayOut() {
  const navigate = useNavigate();
  return (
    <button type="button" onClick={() => navigate('/elsewhere')}>
      elsewhere
    </button>
  );
}

async function fill() {
  screen = await openScreen(
    <>
      <WayOut />
      <GroupCreation />
    </>,
  );
  await screen.press('@theoThéo');
  await screen.type(texts.searchMembers, 'INES');
  await screen.press('@inesInés');
  await screen.type(texts.groupName, '  Viaje ');
}

it('invites people in the order in which they were chosen, also those whom a search hides', async () => {
  await fill();
  expect(screen.text()).toContain('2 seleccionados');
  await screen.type(texts.description, '  ');
  await screen.press(texts.create);
  await screen.reads('/chat/g1 {"conversationId":"g1","username":"Viaje"');
  expect(service.requests.find(({ call }) => call === 'POST /groups')?.body).toEqual({
    name: 'Viaje',
    description: null,
    avatar_url: null,
    member_ids: ['id-of-theo', 'id-of-ines'],
  });
});

it('makes the group also when its picture is refused, and says so', async () => {
  service.replies['POST /groups/g1/avatar'] = { status: 413 };
  await fill();
  await screen.press('picture');
  await screen.press(texts.create);
  await screen.reads('/chat/g1');
  expect(noticeStore.getState().aviso?.mensaje).toBe(spanish.avatarPicker.errorUploading);
});

it('keeps what was typed when the group can not be made', async () => {
  service.replies['POST /groups'] = 'no answer';
  await fill();
  await screen.press(texts.create);
  await screen.reads(texts.errors.createFailed);
  await screen.press(spanish.common.understood);
  expect(screen.find(texts.groupName).value).toBe('  Viaje ');
  expect(screen.find(texts.create).disabled).toBe(false);
});

it('makes no second group when only the answer got lost', async () => {
  const sent = () => service.requests.filter(({ call }) => call === 'POST /groups').length;
  const own = { name: 'Viaje', created_by: 'lucia' };
  service.replies['POST /groups'] = 'no answer';
  service.replies['GET /groups'] = 'no answer';
  GroupsStore.setState({ groups: [{ ...own, id: 'old' } as GroupRow] });
  await fill();
  for (const _try of ['the answer is lost', 'the line is still gone']) {
    await screen.press(texts.create);
    await screen.reads(texts.errors.createFailed);
    await screen.press(spanish.common.understood);
  }
  const groups = [
    { ...own, id: 'old' },
    { ...own, id: 'of-ines', created_by: 'ines' },
    { ...own, id: 'made' },
  ];
  service.replies['GET /groups'] = { body: { groups } };
  await screen.press(texts.create);
  await screen.reads('/chat/made');
  expect(sent()).toBe(1);
  GroupsStore.setState({ groups: [] });
});

it('goes on without whoever has left the screen, and leaves them where they are', async () => {
  let answer = (_: Reply) => {};
  const reply = service.replies['POST /groups'] as Reply;
  service.replies['POST /groups'] = () => new Promise((resolve) => (answer = resolve));
  await fill();
  await screen.press(texts.create);
  await screen.press('elsewhere');
  await act(async () => answer(reply));
  await vi.waitFor(() => expect(GroupsDB.getInstance().insertGroup).toHaveBeenCalled(), PATIENCE);
  expect(screen.text()).toBe('/elsewhere null');
});

it('offers another try when the contacts do not come', async () => {
  vi.mocked(contactsService.getContacts).mockRejectedValueOnce(new Error('no answer'));
  screen = await openScreen(<GroupCreation />);
  await screen.reads(spanish.contacts.errors.loadFailed);
  await screen.press(spanish.common.retry);
  await screen.reads('@theo');
});
