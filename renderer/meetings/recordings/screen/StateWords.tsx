import type { ReactNode } from 'react';
import './StateWords.css';

/** Grey, blue, green, amber and red. */
export type Tone = 'kept' | 'moving' | 'ready' | 'paused' | 'trouble';

/** A dot and words that tell how far a recording is. */
export function StateWords({ tone, children }: { tone: Tone; children: ReactNode }) {
  return <span className={`state-words state-words-${tone}`}>{children}</span>;
}
