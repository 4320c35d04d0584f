import { useCallback, useState, useSyncExternalStore } from 'react';
import { watchAccount } from '../../store';

/** What was begun in each conversation, for who comes back to it. Never on the disk. */
const drafts = new Map<string, string>();
const composers = new Set<() => void>();

/** The text of a composer. Without a conversation it lives as long as the composer. */
export function useDraft(conversationId: string | undefined, initialText = '') {
  const [ownText, setOwnText] = useState(initialText);
  // Also what the last composer of the conversation still changes once its text was sent, or wasn't.
  const keptText = useSyncExternalStore(watch, () => drafts.get(conversationId ?? '') ?? '');
  // A text that could not be sent may come back when its writer has left the conversation, or Tavio.
  const [isSameAccount] = useState(watchAccount);

  const change = useCallback(
    (next: string | ((now: string) => string)) => {
      if (conversationId === undefined) return setOwnText(next);
      if (!isSameAccount()) return;
      const now = drafts.get(conversationId) ?? '';
      const changed = typeof next === 'string' ? next : next(now);
      if (changed) drafts.set(conversationId, changed);
      else drafts.delete(conversationId);
      for (const redraw of composers) redraw();
    },
    [conversationId, isSameAccount],
  );
  return [conversationId === undefined ? ownText : keptText, change] as const;
}

export function forgetDrafts(): void {
  drafts.clear();
  for (const redraw of composers) redraw();
}

function watch(redraw: () => void): () => void {
  composers.add(redraw);
  return () => composers.delete(redraw);
}
