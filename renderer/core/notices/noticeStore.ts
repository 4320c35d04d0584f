import { create } from 'zustand';

type NoticeKind = 'info' | 'success' | 'warning' | 'error';

interface Notice {
  mensaje: string;
  tipo: NoticeKind;
  /** Changes with each notice, so that the same text shown again stays its full time. */
  numero: number;
  /** In milliseconds, for what takes longer to read than most. */
  duracion?: number;
}

interface NoticeState {
  aviso: Notice | null;
  mostrar(text: string, tipo?: NoticeKind, duracion?: number): void;
  mostrarError(text: string): void;
  ocultar(): void;
}

/** The window's one passing notice; a new one takes the place of the one shown. */
export const noticeStore = create<NoticeState>()((set, get) => ({
  aviso: null,
  mostrar: (text, tipo = 'info', duracion) =>
    set(({ aviso }) => ({
      aviso: { mensaje: text, tipo, numero: (aviso?.numero ?? 0) + 1, duracion },
    })),
  mostrarError: (text) => get().mostrar(text, 'error'),
  ocultar: () => set({ aviso: null }),
}));

/** For services and stores, which outlive the screen that asked them. */
export function showNotice(text: string, tipo?: NoticeKind, duracion?: number): void {
  noticeStore.getState().mostrar(text, tipo, duracion);
}

export function showErrorNotice(text: string): void {
  noticeStore.getState().mostrarError(text);
}
