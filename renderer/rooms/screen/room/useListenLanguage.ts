import { useEffect, useRef, useState } from 'react';
import { wait } from '../../../core/helpers';
import { useLatest } from '../../session';
import type { RoomViewProps } from './roomViewProps';

const ASK_AGAIN_MS = 3000;

/** In which language the person listens, and how that changes inside the room. */
export function useListenLanguage(props: RoomViewProps) {
  const [taken, setTaken] = useState('');
  /** Not yet answered by the service. */
  const [wanted, setWanted] = useState<string | null>(null);
  const [isRejected, setIsRejected] = useState(false);
  const newest = useRef<AbortController>(undefined);
  // A guest may have a new pass by the time that the line is back.
  const ask = useLatest(props.onListenLanguageChange);
  useEffect(() => () => newest.current?.abort(), []);
  const language = taken || props.session.listenLanguage || props.listenLanguage;

  /** Answers whether the person listens in this language now, once the line lets the service say so. */
  const change = async (code: string): Promise<boolean> => {
    if (code === (wanted ?? language)) return wanted === null;
    newest.current?.abort();
    const own = new AbortController();
    newest.current = own;
    setIsRejected(false);
    setWanted(code);
    let isTaken = await ask.current(code);
    while (isTaken === undefined && !own.signal.aborted) {
      await wait(ASK_AGAIN_MS, own.signal);
      if (!own.signal.aborted) isTaken = await ask.current(code);
    }
    if (own.signal.aborted) return false;
    setWanted(null);
    if (isTaken) setTaken(code);
    else setIsRejected(true);
    return isTaken === true;
  };

  return {
    language,
    wanted,
    change,
    isRejected,
    dismissRejection: () => setIsRejected(false),
  };
}
