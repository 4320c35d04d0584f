/*
 * Loads the sessions on mount and keeps them with their loading and failure state. The same load
 * serves for retries and is handed to useReconnection. A failed load leaves the former rows in
 * place.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useReconnection } from '../../core/sockets';
import { type SessionEntry, sessionsApi } from './sessionsApi';

/** The list as the service told it last. Of several loads only the latest counts. */
export function useSessions() {
  const [sessions, setSessions] = useState<SessionEntry[]>([]);
  const [isLoading, setIsLoading] = useState(true);
  const [hasFailed, setHasFailed] = useState(false);
  const latestLoad = useRef(0);

  const load = useCallback(async () => {
    latestLoad.current += 1;
    const thisLoad = latestLoad.current;
    setIsLoading(true);
    setHasFailed(false);
    const answer = await sessionsApi.lasSesiones();
    // An overtaken load changes nothing: if load 2 starts while 1 is waiting, the answer to 1 is
    // dropped and loading ends with 2.
    if (thisLoad !== latestLoad.current) return;
    setIsLoading(false);
    if (answer) setSessions(answer);
    else setHasFailed(true);
  }, []);
  useEffect(() => {
    void load();
  }, [load]);
  useReconnection({ isUnderWay: isLoading, hasFailed }, load);

  const leaveOut = (id: string) => setSessions((all) => all.filter((session) => session.id !== id));
  return { sessions, isLoading, hasFailed, load, leaveOut };
}
