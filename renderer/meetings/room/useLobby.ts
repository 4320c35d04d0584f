/*
 * Runs a `LobbyWatcher` for a meeting while `active` holds, and gives its state to React together
 * with the actions. State comes back through `setState`; actions go to the watcher in the ref and
 * do nothing while there is none.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { logger } from '../../core/log';
import { type LobbyState, LobbyWatcher, NOBODY_WAITING } from './lobbyWatcher';

export interface Lobby extends LobbyState {
  admit(identity: string): void;
  /** After a moment. Until then it can be taken back. */
  deny(identity: string): void;
  takeBackDenial(identity: string): void;
  dismissError(): void;
}

/** Who waits to be let into the meeting, while `active`: for those who lead it. */
export function useLobby(meetingId: string | undefined, active: boolean): Lobby {
  const [state, setState] = useState(NOBODY_WAITING);
  const watcher = useRef<LobbyWatcher>(undefined);

  useEffect(() => {
    if (!meetingId || !active) {
      const reason = meetingId ? 'no eres moderador' : 'sin reunión';
      logger.general.log('[Lobby] Sin vigilar la puerta —', reason);
      return;
    }
    watcher.current = new LobbyWatcher(meetingId, setState);
    const stop = watcher.current.watch();
    return () => {
      // Stopped first: an answer that comes later can then no longer fill the state that is
      // emptied here.
      stop();
      watcher.current = undefined;
      setState(NOBODY_WAITING);
    };
  }, [meetingId, active]);

  // They look up the watcher at each press, so the same functions serve one meeting after another.
  const actions = useMemo(
    () => ({
      admit: (identity: string) => void watcher.current?.decide(identity, true),
      deny: (identity: string) => void watcher.current?.denySoon(identity),
      takeBackDenial: (identity: string) => watcher.current?.takeBackDenial(identity),
      dismissError: () => watcher.current?.dismissError(),
    }),
    [],
  );
  return { ...state, ...actions };
}
