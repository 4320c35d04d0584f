/** "prepend": an older page came before what is being read. "al-fondo": something new came. */
export type ChatScrollDecision = 'quieto' | 'prepend' | 'al-fondo';

/** How a list of messages scrolls after it changed. */
export function chatScrollDecision(
  ids: readonly string[],
  firstIdBefore: string | null | undefined,
  idsBefore: ReadonlySet<string>,
): ChatScrollDecision {
  if (ids.length === 0) return 'quieto';
  if (firstIdBefore && ids[0] !== firstIdBefore && ids.includes(firstIdBefore)) return 'prepend';
  return ids.every((id) => idsBefore.has(id)) ? 'quieto' : 'al-fondo';
}
