/** The address of a person's picture, unless it only looks like one. */
export function usableAvatarUrl(text: string | null | undefined): string | undefined {
  const address = text?.trim();
  // What is left of a missing id once it was written into a path.
  if (!address || /undefined|null|\/nan/i.test(address) || address.endsWith('/')) return undefined;
  return address;
}
