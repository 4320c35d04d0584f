/** What stands after an address without a space, in scripts that have none or in quotes. */
const LINK = /https?:\/\/[^\s<>"«»“”。、，；：！？）」』】》،؛؟]+/;
const CLOSING = ".,:;!?'’…";
const BRACKETS = { ')': '(', ']': '[', '}': '{' };

/**
 * The first address in a text, without the punctuation of its sentence. A bracket belongs to it where it was
 * opened inside.
 */
export function firstLink(text: string): string | undefined {
  const address = text.match(LINK)?.[0];
  if (!address) return undefined;
  const count = (character: string) => address.split(character).length - 1;
  const unopened = new Map(
    Object.entries(BRACKETS).map(([closing, opening]) => [
      closing,
      count(closing) - count(opening),
    ]),
  );
  let end = address.length;
  for (;;) {
    const last = address.charAt(end - 1);
    const surplus = unopened.get(last) ?? 0;
    if (surplus <= 0 && !CLOSING.includes(last)) return address.slice(0, end);
    unopened.set(last, surplus - 1);
    end -= 1;
  }
}
