import { beforeAll, expect, it } from 'vitest';
import { i18nReady } from '../../core/language';
import { openScreen } from '../../core/testing';
import type { Contact } from '../../people';
import { ChatHeader } from './ChatHeader';

beforeAll(() => i18nReady);

const ZOE: Contact = { id: 'zoe', odooId: 'zoe', username: 'zoe', isOnline: false };

it.each([
  ['who is no contact', ZOE, false, 'zoe'],
  ['who is no contact, and here', ZOE, true, 'zoeen línea'],
  ['who is a contact', { ...ZOE, addedAt: new Date() }, false, 'zoenunca visto'],
])('says of somebody %s only what is known', async (_case, contact, isOnline, words) => {
  const { text, unmount } = await openScreen(
    <ChatHeader
      conversationId="ana_zoe"
      username="zoe"
      isGroup={false}
      contact={contact}
      isOnline={isOnline}
      onBack={() => {}}
      onAvatarPress={() => {}}
    />,
  );
  // The initials, as in every list.
  expect(text()).toBe(`Z${words}`);
  await unmount();
});
