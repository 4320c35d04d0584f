import { logger } from '../../core/log';
import { asList, asRecord } from '../../core/net';
import type { ActasJob } from './jobs';

const STORED_AS = 'actas:ocultas';
const KEPT_MS = 60 * 24 * 60 * 60 * 1000;

/** When each job was hidden. */
const marcas = new Map<number, number>();
let cargadas = false;

/** Jobs that the person took off the list. The service would go on listing them. */
export const HiddenActas = {
  cargar(): void {
    if (cargadas) return;
    try {
      for (const entry of asList(parse(localStorage.getItem(STORED_AS)))) {
        const { id, cuando } = asRecord(entry);
        if (Number.isFinite(id))
          marcas.set(Number(id), Number.isFinite(cuando) ? Number(cuando) : 0);
      }
      cargadas = true;
      HiddenActas.podar();
    } catch (error) {
      logger.general.warn('[Actas] No se pudieron leer las actas escondidas:', error);
    }
  },

  esta: (id: number) => marcas.has(id),

  esconder(id: number): void {
    marcas.set(id, Date.now());
    HiddenActas.guardar();
  },

  volverAEnsenar(id: number): void {
    if (marcas.delete(id)) HiddenActas.guardar();
  },

  sinLasEscondidas: (jobs: ActasJob[]) =>
    marcas.size === 0 ? jobs : jobs.filter(({ id }) => !marcas.has(id)),

  /** The service has long forgotten jobs this old. */
  podar(): void {
    const old = [...marcas].filter(([, hiddenAt]) => Date.now() - hiddenAt >= KEPT_MS);
    for (const [id] of old) marcas.delete(id);
    if (old.length > 0) HiddenActas.guardar();
  },

  guardar(): void {
    try {
      const list = [...marcas].map(([id, cuando]) => ({ id, cuando }));
      localStorage.setItem(STORED_AS, JSON.stringify(list));
    } catch (error) {
      logger.general.warn('[Actas] No se pudieron guardar las actas escondidas:', error);
    }
  },

  olvidarTodo(): void {
    marcas.clear();
    cargadas = false;
    try {
      localStorage.removeItem(STORED_AS);
    } catch {
      // They are out of memory, and the next person has other jobs.
    }
  },
};

function parse(text: string | null): unknown {
  try {
    return JSON.parse(text ?? '[]');
  } catch {
    return [];
  }
}
