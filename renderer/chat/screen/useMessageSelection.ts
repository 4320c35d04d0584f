import { useCallback, useMemo, useState } from 'react';
import type { MessageRow } from '../../../bridge';
import type { ChatSelection } from '../types';

/**
 * The messages that were chosen to be dealt with together; there is no such mode without one. Some may
 * be taken back meanwhile.
 */
export function useMessageSelection(messages: MessageRow[]) {
  const [chosenIds, select] = useState<ReadonlySet<string>>(NONE);
  const selectedMessages = useMemo(
    () => (chosenIds.size > 0 ? messages.filter(({ id }) => chosenIds.has(id)) : []),
    [messages, chosenIds],
  );
  const isSelecting = selectedMessages.length > 0;

  const selection = useMemo<ChatSelection>(
    () => ({
      active: isSelecting,
      isSelected: (id) => chosenIds.has(id),
      isDisabled: () => false,
      onToggle: ({ id }) =>
        select((chosen) => {
          const changed = new Set(chosen);
          if (!changed.delete(id)) changed.add(id);
          return changed;
        }),
      onEnter: ({ id }) => select(new Set([id])),
    }),
    [chosenIds, isSelecting],
  );
  const cancelSelection = useCallback(() => select(NONE), []);
  return { selection, selectedMessages, cancelSelection };
}

const NONE: ReadonlySet<string> = new Set();
