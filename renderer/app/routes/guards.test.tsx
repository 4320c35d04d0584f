import { act, useEffect } from 'react';
import { MemoryRouter, Route, Routes, useLocation } from 'react-router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AuthStore } from '../../core/session';
import { callSocketService } from '../../core/sockets';
import { fakeService, render, signInAs } from '../../core/testing';
import { clearStartupDone, markStartupDone } from '../startupDone';
import { ProtectedRoute } from './ProtectedRoute';
import { PublicRoute } from './PublicRoute';
import { SignUpRoute } from './SignUpRoute';

const VALIDATE = 'POST /auth/validate-token';

let service: ReturnType<typeof fakeService>;
let page: Awaited<ReturnType<typeof render>>;
const screenMade = vi.fn();

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(callSocketService, 'connect').mockResolvedValue(false);
  service = fakeService();
  service.replies[VALIDATE] = { body: { user: { id: 'ana' } } };
  signInAs('ana');
  AuthStore.setState({ _hasHydrated: true, isAuthenticated: true });
  markStartupDone();
});

afterEach(async () => {
  await page.unmount();
  signInAs(null);
  clearStartupDone();
  screenMade.mockClear();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

function Screen() {
  useEffect(() => screenMade(), []);
  return useLocation().pathname;
}

async function openAt(path: string) {
  page = await render(
    <MemoryRouter initialEntries={[path]}>
      <Routes>
        <Route
          path="/login"
          element={
            <PublicRoute>
              <Screen />
            </PublicRoute>
          }
        />
        <Route
          path="/bienvenida"
          element={
            <SignUpRoute>
              <Screen />
            </SignUpRoute>
          }
        />
        <Route
          path="*"
          element={
            <ProtectedRoute>
              <Screen />
            </ProtectedRoute>
          }
        />
      </Routes>
    </MemoryRouter>,
  );
}

it.each([
  ['/login', true, '/'],
  ['/contacts', true, '/contacts'],
  ['/contacts', false, '/login'],
])(
  'at %s, signed in: %s, shows %s, once it knows who is there',
  async (path, isSignedIn, shown) => {
    AuthStore.setState({ _hasHydrated: false, isAuthenticated: isSignedIn });
    await openAt(path);
    expect(page.container.textContent).toBe('');
    await act(async () => AuthStore.setState({ _hasHydrated: true }));
    expect(page.container.textContent).toBe(shown);
  },
);

it('shows a skeleton until the start-up is done', async () => {
  clearStartupDone();
  await openAt('/contacts');
  expect(page.container.querySelector('[aria-busy=true]')).not.toBeNull();
  expect(screenMade).not.toHaveBeenCalled();
  await act(async () => markStartupDone());
  expect(page.container.textContent).toBe('/contacts');
});

it('makes a screen once, although each whole-window route looks at the session again', async () => {
  await openAt('/contacts');
  await page.unmount();
  screenMade.mockClear();
  await openAt('/call');
  expect(service.count(VALIDATE)).toBe(2);
  expect(screenMade).toHaveBeenCalledOnce();
});

it('leaves the screen where it is while the person changes their profile', async () => {
  await openAt('/account');
  service.replies['PATCH /users/profile'] = () => new Promise(() => {});
  await act(async () => {
    void AuthStore.getState().updateProfile({ preferredLanguage: 'de' });
  });
  expect(service.count('PATCH /users/profile')).toBe(1);
  expect(page.container.textContent).toBe('/account');
  expect(screenMade).toHaveBeenCalledOnce();
});

it('takes who has no name yet back into the sign-up', async () => {
  service.replies['GET /users/me'] = { body: { data: { needs: { username: true } } } };
  await openAt('/contacts');
  await vi.waitFor(() => expect(page.container.textContent).toBe('/bienvenida'));
});

it('leads out of a sign-up whose session has ended', async () => {
  AuthStore.setState({ isAuthenticated: false });
  await openAt('/bienvenida');
  expect(page.container.textContent).toBe('/bienvenida');
  await act(async () => AuthStore.setState({ user: null }));
  expect(page.container.textContent).toBe('/login');
});

it('keeps who is signing out from being led back in', async () => {
  AuthStore.setState({ isLoading: true });
  await openAt('/login');
  await act(async () => AuthStore.setState({ isAuthenticated: false, isLoading: false }));
  expect(page.container.textContent).toBe('/login');
  expect(service.count('GET /users/me')).toBe(0);
});
