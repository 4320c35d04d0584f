import i18next from 'i18next';
import { logger } from '../log';
import { asRecord, trimmedText } from '../net';
import { showNotice } from '../notices';

const READING_TIME_MS = 10_000;

type ClosedSessions =
  { kind: 'varias'; count: number } | { kind: 'conNombre'; nombre: string } | { kind: 'sinNombre' };

/**
 * An account may be open on four devices; signing in on one more closes the oldest session. The
 * person is told which, so that the other device's sign-out is no riddle.
 */
export function announceClosedSessions(list: unknown): void {
  const closed = describeClosedSessions(list);
  if (!closed) return;
  const { kind, ...details } = closed;
  const count = closed.kind === 'varias' ? closed.count : 1;
  logger.auth.log(`[Sesiones] Entrar ha cerrado ${count} sesión(es) por el tope de aparatos`);
  showNotice(i18next.t(`sesiones.cerradaAlEntrar.${kind}`, details), 'info', READING_TIME_MS);
}

/** Null when the service closed none. */
function describeClosedSessions(list: unknown): ClosedSessions | null {
  if (!Array.isArray(list) || list.length === 0) return null;
  if (list.length > 1) return { kind: 'varias', count: list.length };
  const nombre = trimmedText(asRecord(list[0]).device_name);
  return nombre ? { kind: 'conNombre', nombre } : { kind: 'sinNombre' };
}
