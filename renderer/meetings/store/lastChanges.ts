let changes = 0;
/** By meeting, the number of the last change that the service told of or confirmed. */
const lastChanges = new Map<string, number>();

export function noteChange(id: string): void {
  changes += 1;
  lastChanges.set(id, changes);
}

/**
 * For a read that begins now: answers whether that meeting has changed since. What was read may then
 * be how it was before; the records' own times don't tell which is newer.
 */
export function watchChanges(): (id: string) => boolean {
  const before = changes;
  return (id) => (lastChanges.get(id) ?? 0) > before;
}
