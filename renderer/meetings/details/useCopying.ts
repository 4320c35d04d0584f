import { useEffect, useRef, useState } from 'react';
import { copyToClipboard } from '../../core/copyToClipboard';

const SHOWN_MS = 2000;

export type CopyOutcome = 'copied' | 'failed' | undefined;

/** Copies one of several things, and tells for a moment how that went. */
export function useCopying<Key extends string>() {
  const [last, setLast] = useState<{ key: Key; outcome: CopyOutcome }>();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  async function copy(key: Key, text: string): Promise<void> {
    const isCopied = await copyToClipboard(text);
    clearTimeout(timer.current);
    setLast({ key, outcome: isCopied ? 'copied' : 'failed' });
    timer.current = setTimeout(() => setLast(undefined), SHOWN_MS);
  }

  const outcomeOf = (key: Key): CopyOutcome => (last?.key === key ? last.outcome : undefined);
  return { copy, outcomeOf };
}
