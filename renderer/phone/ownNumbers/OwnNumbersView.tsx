import type { ReactNode } from 'react';
import './OwnNumbersView.css';

interface OwnNumbersViewProps {
  /** Where all of it is a message. */
  role?: 'status';
  children: ReactNode;
}

/** One of the screens about one's own numbers, from top to bottom. */
export function OwnNumbersView({ role, children }: OwnNumbersViewProps) {
  return (
    <div className="own-numbers" role={role}>
      {children}
    </div>
  );
}
