import { useCallback, useState } from 'react';
import { watchAccount } from '../../store';

/** What was begun in each conversation, for who comes back to it. Never on the disk. */
const drafts = new Map<string, string>();

/** The text of a composer. Without a conversation it lives as long as the composer. */
export function useDraft(conversationId: string | undefined, initialText = '') {
  const kept = conversationId === undefined ? undefined : drafts.get(conversationId);
  const [text, setText] = useState(kept ?? initialText);
  // A text that could not be sent may come back when its writer has left the conversation, or Tavio.
  const [isSameAccount] = useState(watchAccount);

  const change = useCallback(
    (next: string | ((now: string) => string)) => {
      if (conversationId === undefined) return setText(next);
      if (!isSameAccount()) return;
      const now = drafts.get(conversationId) ?? '';
      const changed = typeof next === 'string' ? next : next(now);
      if (changed) drafts.set(conversationId, changed);
      else drafts.delete(conversationId);
      setText(changed);
    },
    [conversationId, isSameAccount],
  );
  return [text, change] as const;
}

export function forgetDrafts(): void {
  drafts.clear();
}
