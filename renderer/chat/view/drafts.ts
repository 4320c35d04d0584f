import { useCallback, useState, useSyncExternalStore } from 'react';
import { currentAccountId, sameAccount } from '../../core/session';
import { createWindowNews } from '../../core/windowNews';
import { watchAccount } from '../../store';

/** What was begun in each conversation, for who comes back to it. Never on the disk. */
const drafts = new Map<string, string>();
const composers = new Set<() => void>();

/**
 * The text of a composer, or another that was begun in a conversation. Without a name to keep it under, it
 * lives as long as the composer.
 */
export function useDraft(draftOf: string | undefined, initialText = '') {
  const [ownText, setOwnText] = useState(initialText);
  // Also what the last composer of the conversation still changes once its text was sent, or wasn't.
  const keptText = useSyncExternalStore(watch, () => drafts.get(draftOf ?? '') ?? initialText);
  // A text that could not be sent may come back when its writer has left the conversation, or Tavio.
  const [isSameAccount] = useState(watchAccount);

  const change = useCallback(
    (next: string | ((now: string) => string)) => {
      if (draftOf === undefined) return setOwnText(next);
      if (!isSameAccount()) return;
      const now = drafts.get(draftOf) ?? initialText;
      const changed = typeof next === 'string' ? next : next(now);
      if (changed === initialText) drafts.delete(draftOf);
      else drafts.set(draftOf, changed);
      for (const redraw of composers) redraw();
    },
    [draftOf, initialText, isSameAccount],
  );
  return [draftOf === undefined ? ownText : keptText, change] as const;
}

export function forgetDraft(draftOf: string): void {
  drafts.delete(draftOf);
  for (const redraw of composers) redraw();
}

export function forgetDrafts(): void {
  drafts.clear();
  for (const redraw of composers) redraw();
}

interface HandedOver {
  account: string | null;
  drafts: [draftOf: string, text: string][];
}

const news = createWindowNews<HandedOver>('drafts');

/**
 * For an effect of a window of its own: when that closes, the main one goes on with what was begun
 * there. Nobody waits for an answer.
 */
export function handOverDrafts(): () => void {
  const handOver = () => {
    const begun = [...drafts].filter(([, text]) => text.trim());
    if (begun.length > 0) news.tell({ account: currentAccountId(), drafts: begun });
  };
  addEventListener('pagehide', handOver);
  return () => removeEventListener('pagehide', handOver);
}

/** For an effect of the main window. */
export function takeOverDrafts(): () => void {
  return news.follow((handedOver) => {
    if (!sameAccount(handedOver.account, currentAccountId())) return;
    for (const [draftOf, text] of handedOver.drafts) {
      const own = drafts.get(draftOf);
      drafts.set(draftOf, own ? `${own}\n${text}` : text);
    }
    for (const redraw of composers) redraw();
  });
}

function watch(redraw: () => void): () => void {
  composers.add(redraw);
  return () => composers.delete(redraw);
}
