import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import type { ChatItem, ChatViewProps } from '../types';

const MAX_PAGES = 20;
const HIGHLIGHT_MS = 2000;

interface JumpNeeds extends Pick<ChatViewProps, 'hasMore' | 'loadingMore' | 'onLoadMore'> {
  list: RefObject<HTMLElement | null>;
  items: ChatItem[];
}

/**
 * Leads to a message of the list, loading older pages until it is there. What isn't found among them
 * ends without a word.
 */
export function useJump({ list, items, hasMore, loadingMore, onLoadMore }: JumpNeeds) {
  const [target, setTarget] = useState<{ id: string } | null>(null);
  const [highlighted, setHighlighted] = useState<{ id: string; row: Element } | null>(null);
  const pages = useRef(0);

  const jumpTo = useCallback((id: string) => {
    pages.current = 0;
    setTarget({ id });
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the list is a new chance.
  useEffect(() => {
    if (!target) return;
    const row = list.current?.querySelector(`[data-message-ids~="${CSS.escape(target.id)}"]`);
    if (row && list.current) {
      scrollTo(row, list.current);
      setHighlighted({ ...target, row });
    }
    if (row || !hasMore) {
      setTarget(null);
    } else if (loadingMore) {
      // The page that is on its way may bring it.
    } else if (pages.current === MAX_PAGES) {
      setTarget(null);
    } else {
      pages.current += 1;
      onLoadMore?.();
    }
  }, [target, items, hasMore, loadingMore]);

  useEffect(() => {
    if (!highlighted) return;
    const timer = setTimeout(() => setHighlighted(null), HIGHLIGHT_MS);
    const release = list.current && landOn(highlighted.row, list.current);
    return () => {
      clearTimeout(timer);
      release?.();
    };
  }, [highlighted, list]);

  return { jumpTo, isJumping: target !== null, highlightedId: highlighted?.id };
}

/** From far away only the last stretch is seen: the whole way would take as long as the mark lasts. */
function scrollTo(row: Element, list: HTMLElement): void {
  const distance = row.getBoundingClientRect().top - list.getBoundingClientRect().top;
  const screen = list.clientHeight * Math.sign(distance);
  if (Math.abs(distance) > Math.abs(screen) * 2) list.scrollTop += distance - screen;
  const isMotionReduced = matchMedia('(prefers-reduced-motion: reduce)').matches;
  row.scrollIntoView({ block: 'center', behavior: isMotionReduced ? 'instant' : 'smooth' });
}

/**
 * Pictures that come on the way push the message away from where the scrolling ends. Whoever scrolls
 * by hand meanwhile is left alone.
 */
function landOn(row: Element, list: HTMLElement): () => void {
  const landing = new AbortController();
  const { signal } = landing;
  const release = () => landing.abort();
  for (const sign of ['wheel', 'pointerdown', 'keydown']) {
    list.addEventListener(sign, release, { signal });
  }
  const centre = () => row.scrollIntoView({ block: 'center', behavior: 'instant' });
  list.addEventListener('scrollend', centre, { signal });
  return release;
}
