import { asRecord, nonEmptyText } from '../../core/net';

/** Somebody who is writing. */
export interface Typer {
  id: string;
  /** Empty when it isn't known. */
  nombre: string;
  /** When the last sign of it came, in milliseconds. */
  desde: number;
}

/** Whoever writes on sends another sign in time; the end of it may get lost. */
export const TYPING_EXPIRY_MS = 5000;

export function activeTypers(typers: Typer[], now: number, myId: string): Typer[] {
  return typers.filter((typer) => typer.id !== myId && isFresh(typer, now));
}

/** After one more sign: somebody started to write, went on, or stopped. */
export function updateTypers(
  typers: Typer[],
  sign: Typer,
  isTyping: boolean,
  now: number,
): Typer[] {
  const others = typers.filter((typer) => typer.id !== sign.id && isFresh(typer, now));
  return isTyping ? [...others, sign] : others;
}

/** A sign from the chat of this meeting. */
export function parseMeetingTyping(payload: unknown, meetingId: string, now: number): Typer | null {
  return asRecord(payload).meeting_id === meetingId ? parseTyper(payload, now) : null;
}

/** Who a sign of typing is from. */
export function parseTyper(payload: unknown, now: number): Typer | null {
  const { user_id, username } = asRecord(payload);
  const id = nonEmptyText(user_id);
  return id ? { id, nombre: nonEmptyText(username) ?? '', desde: now } : null;
}

export type TypingSummary =
  | { que: 'nadie' }
  | { que: 'uno'; nombre: string }
  | { que: 'dos'; nombre: string; otro: string }
  | { que: 'varios'; cuantos: number };

export function summarizeTypers(
  typers: Pick<Typer, 'nombre'>[],
  nameOfTheNameless: string,
): TypingSummary {
  const [nombre, otro, ...more] = typers.map((typer) => typer.nombre || nameOfTheNameless);
  if (nombre === undefined) return { que: 'nadie' };
  if (otro === undefined) return { que: 'uno', nombre };
  return more.length === 0
    ? { que: 'dos', nombre, otro }
    : { que: 'varios', cuantos: typers.length };
}

function isFresh({ desde }: Typer, now: number): boolean {
  return now - desde < TYPING_EXPIRY_MS;
}
