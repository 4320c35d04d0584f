import type { ReactNode } from 'react';

interface StatusCardProps {
  icon: ReactNode;
  tone?: 'danger';
  title: string;
  message: string;
  action?: ReactNode;
}

/** How the way into a meeting has ended. */
export function StatusCard({ icon, tone, title, message, action }: StatusCardProps) {
  return (
    <section className={`guest-card ${tone ? `guest-card-${tone}` : ''}`}>
      <span className="guest-card-icon">{icon}</span>
      <h1 dir="auto">{title}</h1>
      <p role="alert">{message}</p>
      {action}
    </section>
  );
}
