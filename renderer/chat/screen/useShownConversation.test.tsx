/*
 * Renders the username that the hook returns, first with only the route's state to go by, then
 * with the renamed group in the store, whose name has to win.
 */
import { act } from 'react';
import { MemoryRouter, Route, Routes } from 'react-router';
import { expect, it } from 'vitest';
import type { GroupRow } from '../../../bridge';
import { render } from '../../core/testing';
import { GroupsStore } from '../../people';
import { useShownConversation } from './useShownConversation';

function Name() {
  return useShownConversation().username;
}

it('calls a group by its newest name, whatever it was called on the way here', async () => {
  const state = { conversationId: 'g1', username: 'Viaje', isGroup: true };
  const { container, unmount } = await render(
    <MemoryRouter initialEntries={[{ pathname: '/chat/g1', state }]}>
      <Routes>
        <Route path="/chat/:conversationId" element={<Name />} />
      </Routes>
    </MemoryRouter>,
  );
  expect(container.textContent).toBe('Viaje');
  const renamed = { id: 'g1', name: 'Lisboa' } as GroupRow;
  await act(async () => GroupsStore.setState({ groups: [renamed] }));
  expect(container.textContent).toBe('Lisboa');
  // The store outlives this rendering, so the group is taken out again before another test could
  // find it.
  GroupsStore.setState({ groups: [] });
  await unmount();
});
