import { useCallback, useEffect, useRef, useState } from 'react';
import { useReconnection } from '../../core/sockets';
import { blocksService, ContactsStore } from '../../people';
import {
  type BlockedListState,
  EMPTY_BLOCKED_LIST,
  mergeBlockedPage,
  withoutBlockedUser,
} from './blockedList';

/** The blocked people, read page by page. */
export function useBlockedUsers() {
  const [list, setList] = useState(EMPTY_BLOCKED_LIST);
  const latestRead = useRef(0);
  const hasMovedUp = useRef(false);

  const readAfter = useCallback(async (known: BlockedListState) => {
    latestRead.current += 1;
    const thisRead = latestRead.current;
    hasMovedUp.current = false;
    setList({ ...known, cargando: true, fallo: false });
    const pagina = known.pagina + 1;
    const answer = await blocksService.losBloqueados(pagina);
    if (thisRead !== latestRead.current) return;
    setList((state) =>
      answer
        ? mergeBlockedPage(state, { ...answer, pagina })
        : { ...state, cargando: false, fallo: true },
    );
  }, []);
  useEffect(() => {
    void readAfter(EMPTY_BLOCKED_LIST);
  }, [readAfter]);

  function readOn(): void {
    // Others have taken the places of those who were unblocked: the last page has new ones.
    const pagina = hasMovedUp.current ? list.pagina - 1 : list.pagina;
    void readAfter({ ...list, pagina });
  }
  useReconnection({ isUnderWay: list.cargando, hasFailed: list.fallo }, readOn);

  /** Shows at once; a refusal brings the list back as the service has it. */
  async function unblock(userId: string): Promise<boolean> {
    setList((state) => withoutBlockedUser(state, userId));
    const isDone = await ContactsStore.getState().desbloquear(userId);
    if (isDone) hasMovedUp.current = true;
    else void readAfter(EMPTY_BLOCKED_LIST);
    return isDone;
  }

  return { list, readOn, unblock };
}
