const ADDRESS = /[^\s,;:<>()"]+@[^\s,;:<>()"]+/g;

/** The e-mail addresses in what somebody typed, or pasted with the names around them. Each once. */
export function readAddresses(text: string): string[] {
  return [...new Set(text.match(ADDRESS))];
}
