import type { ReactNode } from 'react';

interface SegmentedButtonProps {
  active: boolean;
  onClick(): void;
  children: ReactNode;
}

/** One of the ways in which a screen shows the same thing; several stand in an element "segments". */
export function SegmentedButton({ active, onClick, children }: SegmentedButtonProps) {
  return (
    <button type="button" className="segment" aria-pressed={active} onClick={onClick}>
      {children}
    </button>
  );
}
