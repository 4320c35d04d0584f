import { type RefObject, useEffect, useRef } from 'react';
import { isAnythingPlaying } from '../../conversations';
import type { ChatItem, ChatViewProps } from '../types';
import type { Stretch } from './stretches';

const MOST_MESSAGES = 200;
const KEPT_MESSAGES = 100;
/** Of messages stay as many as fill the list so often. */
const KEPT_SCREENS = 2;

interface LettingGoNeeds extends Pick<ChatViewProps, 'onKeepFrom'> {
  list: RefObject<HTMLElement | null>;
  items: ChatItem[];
  stretches: Stretch<{ messages: ChatItem[] }>[];
  /** The person is about to do something with messages that may be far up. */
  isInUse: boolean;
}

/**
 * A chat may stay open for weeks: with a new message the oldest ones go, which come back for who scrolls up.
 * Nothing goes while the person reads further up, or has opened, marked or plays something.
 */
export function useLettingGo(needs: LettingGoNeeds): void {
  const { list, items, stretches, isInUse, onKeepFrom } = needs;
  const newestId = items.at(-1)?.id;
  const newestSeen = useRef(newestId);

  useEffect(() => {
    if (newestId === newestSeen.current) return;
    newestSeen.current = newestId;
    if (items.length <= MOST_MESSAGES || !onKeepFrom || !list.current) return;
    if (isInUse || isAnythingPlaying() || document.querySelector('dialog[open], [role=menu]'))
      return;
    const marked = getSelection();
    if (marked && !marked.isCollapsed && list.current.contains(marked.anchorNode)) return;
    const { scrollHeight, scrollTop, clientHeight } = list.current;
    if (scrollHeight - scrollTop - clientHeight >= 2) return;
    const oldestKept = findOldestKept(list.current, stretches);
    if (oldestKept && oldestKept.id !== items[0]?.id) onKeepFrom(oldestKept.id);
  });
}

/** Whole stretches stay, so that nothing of them is drawn again. */
function findOldestKept(
  list: HTMLElement,
  stretches: LettingGoNeeds['stretches'],
): ChatItem | undefined {
  const drawn = [...list.querySelectorAll('.chat-stretch')];
  const end = drawn.at(-1)?.getBoundingClientRect().bottom ?? 0;
  let count = 0;
  const index = stretches.findLastIndex(({ rows }, place) => {
    count += rows.flatMap(({ messages }) => messages).length;
    const top = drawn[place]?.getBoundingClientRect().top ?? 0;
    return count >= KEPT_MESSAGES && end - top >= KEPT_SCREENS * list.clientHeight;
  });
  return stretches[index]?.rows[0]?.messages[0];
}
