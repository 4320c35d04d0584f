/** Whether something failed because this computer has no room for it, in the words of the database or the system. */
export function isDiskFull(error: unknown): boolean {
  return /disk is full|ENOSPC/.test(String(error));
}
