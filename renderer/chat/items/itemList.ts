import type { MessageRow } from '../../../bridge';
import type { ConversationItem } from '../types';
import { type AuthorNames, authorNameOf, toChatItem } from './conversationItem';

/**
 * The items of a conversation. A message of which nothing changed keeps the very same item, also
 * when it was read anew, so that it isn't drawn again.
 */
export function createItemList() {
  let known = new Map<string, ConversationItem>();

  return {
    update(rows: MessageRow[], authorNames: AuthorNames): ConversationItem[] {
      const items = rows.map((row) => {
        const before = known.get(row.id);
        const isSame =
          before?.author.name === authorNameOf(row, authorNames) && isSameRow(before.raw, row);
        return isSame ? before : toChatItem(row, authorNames);
      });
      // The first of an id is the one that counts.
      known = new Map([...items].reverse().map((item) => [item.id, item]));
      return items;
    },
    getById: (id: string) => known.get(id),
  };
}

function isSameRow(one: MessageRow, other: MessageRow): boolean {
  if (one === other) return true;
  const columns = Object.keys({ ...one, ...other }) as (keyof MessageRow)[];
  return columns.every((column) => (one[column] ?? null) === (other[column] ?? null));
}
