import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { MessageNotification } from './messageNotification';

const request = {
  messageId: 'm1',
  conversationId: 'ana_bea',
  senderId: 'bea',
  senderUsername: 'bea',
  messageText: 'Hola',
  currentConversationId: 'ana_bea',
  isGroup: false,
};

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe('a message', () => {
  const showNotification = vi.fn(async () => true);

  beforeEach(() => {
    showNotification.mockClear();
    vi.stubGlobal('desktopApi', { showNotification });
  });

  it.each([
    ['is seen in the open conversation', true, request, false],
    ['is told when the window is behind others', false, request, true],
    ['is told from another conversation', true, { ...request, currentConversationId: null }, true],
  ])('%s', async (_name, hasFocus, message, isTold) => {
    vi.spyOn(document, 'hasFocus').mockReturnValue(hasFocus);
    await new MessageNotification().showMessageNotification(message);
    expect(showNotification).toHaveBeenCalledTimes(isTold ? 1 : 0);
  });

  it('says who wrote, and leads to the conversation', async () => {
    vi.spyOn(document, 'hasFocus').mockReturnValue(false);
    const notices = new MessageNotification();
    await notices.showMessageNotification(request);
    const group = { isGroup: true, groupId: 'g1', groupName: 'Equipo' };
    await notices.showMessageNotification({ ...request, ...group });
    expect(showNotification.mock.calls).toMatchObject([
      [
        {
          title: '@bea',
          body: 'Hola',
          navigateTo: { type: 'message', conversationId: 'ana_bea', senderId: 'bea' },
        },
      ],
      [{ title: 'Equipo', body: 'bea: Hola', navigateTo: group }],
    ]);
  });
});

describe('without the desktop', () => {
  it.each([
    ['granted', 1],
    ['denied', 0],
  ])('the page tells it when that is %s', async (permission, times) => {
    const show = vi.fn();
    const requestPermission = async () => permission;
    vi.stubGlobal('Notification', Object.assign(show, { permission, requestPermission }));
    vi.spyOn(document, 'hasFocus').mockReturnValue(false);
    await new MessageNotification().showMessageNotification(request);
    expect(show).toHaveBeenCalledTimes(times);
  });
});
