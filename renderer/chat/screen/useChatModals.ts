import { useMemo, useState } from 'react';
import type { MessageRow } from '../../../bridge';

export interface ChatModalState {
  forwardVisible: boolean;
  forwardMessageIds: string[];
  deleteVisible: boolean;
  /** Null when the selected messages are meant. */
  deleteMessage: MessageRow | null;
  infoVisible: boolean;
  infoMessage: MessageRow | null;
  traducirVisible: boolean;
  traducirMensaje: MessageRow | null;
}

const ALL_CLOSED: ChatModalState = {
  forwardVisible: false,
  forwardMessageIds: [],
  deleteVisible: false,
  deleteMessage: null,
  infoVisible: false,
  infoMessage: null,
  traducirVisible: false,
  traducirMensaje: null,
};

export type ChatModals = ReturnType<typeof useChatModals>;

/** Which dialogs about messages are open, and about which messages. */
export function useChatModals() {
  const [state, setState] = useState(ALL_CLOSED);
  const actions = useMemo(() => {
    const change = (changes: Partial<ChatModalState>) =>
      setState((now) => ({ ...now, ...changes }));
    return {
      openForward: (ids: string[]) => change({ forwardVisible: true, forwardMessageIds: ids }),
      closeForward: () => change({ forwardVisible: false, forwardMessageIds: [] }),
      openDelete: (row: MessageRow | null = null) =>
        change({ deleteVisible: true, deleteMessage: row }),
      closeDelete: () => change({ deleteVisible: false, deleteMessage: null }),
      openInfo: (row: MessageRow) => change({ infoVisible: true, infoMessage: row }),
      closeInfo: () => change({ infoVisible: false, infoMessage: null }),
      abrirTraducir: (row: MessageRow) => change({ traducirVisible: true, traducirMensaje: row }),
      cerrarTraducir: () => change({ traducirVisible: false, traducirMensaje: null }),
    };
  }, []);
  return { ...state, ...actions };
}
