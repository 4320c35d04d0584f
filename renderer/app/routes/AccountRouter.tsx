import { type ReactNode, useEffect, useState } from 'react';
import { MemoryRouter, useNavigate } from 'react-router';
import { AuthStore } from '../../core/session';
import { listen } from '../listen';
import { CallKeepsScreen } from './CallKeepsScreen';

/**
 * Its history ends with the account, so that "back" leads nobody into what the person before had
 * open. It lies in memory: the engine keeps a list of the addresses that it sees.
 */
export function AccountRouter({ children }: { children: ReactNode }) {
  const accountId = AuthStore((state) => (state.isAuthenticated && state.user?.id) || null);
  const [history, setHistory] = useState({ accountId, number: 0 });
  if (history.accountId !== accountId) {
    // Who signs in goes on from there.
    setHistory({ accountId, number: history.number + (history.accountId ? 1 : 0) });
  }
  return (
    <MemoryRouter key={history.number}>
      <CallKeepsScreen>
        <HistoryKeys />
        {children}
      </CallKeepsScreen>
    </MemoryRouter>
  );
}

/** The engine's own "back" and "forward" know only its own history. */
function HistoryKeys() {
  const navigate = useNavigate();
  useEffect(() => {
    const stops = [
      listen<MouseEvent>(window, 'mouseup', ({ button }) => {
        if (button === 3) navigate(-1);
        if (button === 4) navigate(1);
      }),
      listen<KeyboardEvent>(window, 'keydown', ({ key, altKey, target }) => {
        // In a text they move the caret by words on some systems.
        const isInText = target instanceof Element && target.matches('input, textarea');
        if (!altKey || isInText) return;
        if (key === 'ArrowLeft') navigate(-1);
        if (key === 'ArrowRight') navigate(1);
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [navigate]);
  return null;
}
