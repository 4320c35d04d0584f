import { useMemo, useState } from 'react';
import type { MessageRow } from '../../../bridge';
import type { ChatSelection } from '../types';

/** The messages that were chosen to be dealt with together; there is no such mode without one. */
export function useMessageSelection() {
  const [selectedMessages, select] = useState<ReadonlySet<string>>(NONE);
  const isSelectionMode = selectedMessages.size > 0;

  return useMemo(() => {
    const startSelection = (id: string) => select(new Set([id]));
    const toggleMessageSelection = (id: string) =>
      select((selected) => {
        const changed = new Set(selected);
        if (!changed.delete(id)) changed.add(id);
        return changed;
      });
    const selection: ChatSelection = {
      active: isSelectionMode,
      isSelected: (id) => selectedMessages.has(id),
      isDisabled: () => false,
      onToggle: ({ id }) => toggleMessageSelection(id),
      onEnter: ({ id }) => startSelection(id),
    };
    return {
      selection,
      isSelectionMode,
      selectedCount: selectedMessages.size,
      startSelection,
      toggleMessageSelection,
      cancelSelection: () => select(NONE),
      /** In the order given. */
      getSelectedMessages: (rows: MessageRow[]) =>
        rows.filter(({ id }) => selectedMessages.has(id)),
    };
  }, [selectedMessages, isSelectionMode]);
}

const NONE: ReadonlySet<string> = new Set();
