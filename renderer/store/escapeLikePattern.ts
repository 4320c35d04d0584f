/** Lets a text match only as itself where the backslash is declared as the escape character. */
export function escapeLikePattern(text: string): string {
  return text.replace(/[\\%_]/g, '\\$&');
}
