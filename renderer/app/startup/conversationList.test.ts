import { afterEach, expect, it, vi } from 'vitest';
import { type ConversationSummary, useMessagesStore } from '../../conversations';
import { renderHook } from '../../core/testing';
import { useNoticesOfUnread } from '.';

afterEach(() => {
  useMessagesStore.setState({ conversations: [] });
  vi.unstubAllGlobals();
});

it('takes the notice of a chat back once it is read or gone, and no other', async () => {
  const withdrawn: string[] = [];
  vi.stubGlobal('desktopApi', { cerrarLosAvisos: async (about: string) => withdrawn.push(about) });
  const hook = await renderHook(useNoticesOfUnread, undefined);
  const list = (unread: Record<string, number>) =>
    useMessagesStore.setState({
      conversations: Object.entries(unread).map(
        ([id, unread_count]) => ({ id, unread_count }) as ConversationSummary,
      ),
    });
  list({ ana: 2, ben: 1, eva: 1, old: 0 });
  list({ ana: 1, ben: 0, old: 0 });
  expect(withdrawn).toEqual(['chat ben', 'chat eva']);
  await hook.unmount();
});
