import { type ReactNode, useId } from 'react';
import './Card.css';

export interface CardProps {
  /** Above the card. */
  heading?: ReactNode;
  /** `SettingRow` and `CardNote`, or anything else. */
  children: ReactNode;
  className?: string;
}

/** Settings that belong together. */
export function Card({ heading, children, className }: CardProps) {
  const id = useId();
  return (
    <section className={className} aria-labelledby={heading ? id : undefined}>
      {heading && (
        <h2 id={id} className="card-heading">
          {heading}
        </h2>
      )}
      <div className="card">{children}</div>
    </section>
  );
}

/** Explains the rows above it. */
export function CardNote({ children }: { children: ReactNode }) {
  return <p className="card-note">{children}</p>;
}
