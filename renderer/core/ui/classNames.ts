/** What an element's `class` says: conditions that don't hold leave nothing behind. */
export function classNames(...names: (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(' ');
}
