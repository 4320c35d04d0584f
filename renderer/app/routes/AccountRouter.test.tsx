import { act } from 'react';
import { Link, useLocation } from 'react-router';
import { expect, it } from 'vitest';
import { AuthStore } from '../../core/session';
import { render, signInAs } from '../../core/testing';
import { AccountRouter } from './AccountRouter';

function Screen() {
  return (
    <>
      <Link to="/chat/ana_carla">Carla</Link>
      <output>{useLocation().pathname}</output>
    </>
  );
}

it.each([
  ['signing out', true],
  ['giving the window straight to the next person', false],
])('leads back through the own screens only, after %s', async (_case, isSigningOut) => {
  const enter = (id: string | null) =>
    act(async () => {
      signInAs(id);
      AuthStore.setState({ isAuthenticated: id !== null });
    });
  const { container, unmount } = await render(
    <AccountRouter>
      <Screen />
    </AccountRouter>,
  );
  const path = () => container.querySelector('output')?.textContent;
  const visit = () => act(async () => container.querySelector('a')?.click());
  const goBack = () =>
    act(async () => {
      window.dispatchEvent(new MouseEvent('mouseup', { button: 3 }));
    });

  await enter('ana');
  await visit();
  await goBack();
  expect(path()).toBe('/');
  await visit();
  if (isSigningOut) await enter(null);
  await enter('ben');
  expect(path()).toBe('/');
  await goBack();
  expect(path()).toBe('/');
  await enter(null);
  await unmount();
});
