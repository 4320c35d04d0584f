import type { ChatItem } from '../types';

export type ChatEntry<Item extends ChatItem = ChatItem> =
  { kind: 'single'; item: Item } | { kind: 'imageGroup'; id: string; items: Item[] };

/** Gathers the pictures that one person sent one after the other, with nothing else to show. */
export function groupConsecutiveImages<Item extends ChatItem>(items: Item[]): ChatEntry<Item>[] {
  const runs: Item[][] = [];
  for (const item of items) {
    const run = runs.at(-1);
    if (run?.[0] && belongTogether(run[0], item)) run.push(item);
    else runs.push([item]);
  }
  return runs.flatMap((run): ChatEntry<Item>[] => {
    const [item] = run;
    if (!item) return [];
    return run.length > 1
      ? [{ kind: 'imageGroup', id: `group_${item.id}`, items: run }]
      : [{ kind: 'single', item }];
  });
}

function belongTogether(one: ChatItem, other: ChatItem): boolean {
  return (
    isPlainPicture(one) &&
    isPlainPicture(other) &&
    one.isMine === other.isMine &&
    one.author.id === other.author.id
  );
}

function isPlainPicture({ kind, text, repliedToId, forwarded }: ChatItem): boolean {
  return kind === 'image' && !text.trim() && !repliedToId && !forwarded;
}
