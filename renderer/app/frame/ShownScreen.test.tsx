import { act } from 'react';
import { MemoryRouter, Route, Routes, useNavigate } from 'react-router';
import { expect, it, vi } from 'vitest';
import { render } from '../../core/testing';
import { ShownScreen } from './ShownScreen';

function Contacts() {
  const navigate = useNavigate();
  return (
    <button type="button" onClick={() => navigate('/chat')}>
      Ana
    </button>
  );
}

it('keeps the rest of a double click from the screen that it led to', async () => {
  const call = vi.fn();
  const { container, unmount } = await render(
    <MemoryRouter>
      <Routes>
        <Route element={<ShownScreen />}>
          <Route index element={<Contacts />} />
          <Route path="chat" element={<button type="button" onClick={call} />} />
        </Route>
      </Routes>
    </MemoryRouter>,
  );
  const press = (detail: number) =>
    act(async () => {
      for (const type of ['mousedown', 'click']) {
        const event = new MouseEvent(type, { bubbles: true, cancelable: true, detail });
        container.querySelector('button')?.dispatchEvent(event);
      }
    });
  await press(1);
  await press(2);
  expect(call).not.toHaveBeenCalled();
  await press(1);
  expect(call).toHaveBeenCalledOnce();
  await unmount();
});
