import type { BlockedUser, BlockedUsersPage } from '../../people';

export interface BlockedListState {
  /** In the order of the pages. */
  bloqueados: BlockedUser[];
  /** The last one that was read; 0 before the first. */
  pagina: number;
  /** On all pages. */
  total: number;
  cargando: boolean;
  fallo: boolean;
}

export const EMPTY_BLOCKED_LIST: BlockedListState = {
  bloqueados: [],
  pagina: 0,
  total: 0,
  cargando: true,
  fallo: false,
};

/** Takes only the page that comes next; somebody may stand on two pages when others were unblocked. */
export function mergeBlockedPage(
  state: BlockedListState,
  { bloqueados: entries, pagina, total }: BlockedUsersPage,
): BlockedListState {
  if (pagina !== state.pagina + 1) return { ...state, cargando: false };
  const known = new Set(state.bloqueados.map(({ userId }) => userId));
  const bloqueados = [...state.bloqueados, ...entries.filter(({ userId }) => !known.has(userId))];
  return {
    bloqueados,
    pagina,
    total: Math.max(total, bloqueados.length),
    cargando: false,
    fallo: false,
  };
}

export function withoutBlockedUser(state: BlockedListState, userId: string): BlockedListState {
  const bloqueados = state.bloqueados.filter((user) => user.userId !== userId);
  return { ...state, bloqueados, total: Math.max(state.total - 1, bloqueados.length) };
}

export function hasMoreBlocked({ bloqueados, total }: BlockedListState): boolean {
  return bloqueados.length < total;
}

/** Known to have nobody: there may be more where the page that is shown has run empty. */
export function isBlockedListEmpty(state: BlockedListState): boolean {
  const { bloqueados, pagina, cargando, fallo } = state;
  const isRead = !cargando && !fallo && pagina > 0;
  return isRead && bloqueados.length === 0 && !hasMoreBlocked(state);
}
