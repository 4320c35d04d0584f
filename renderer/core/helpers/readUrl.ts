/** Nothing for what is no address. Browsers in which guests come can't be asked beforehand whether it is. */
export function readUrl(address: string, base?: string): URL | undefined {
  try {
    return new URL(address, base);
  } catch {
    return undefined;
  }
}
