import { Logo } from '../../core/ui';

/** Whose page this is, and which meeting it is about. */
export function GuestHeader({ title }: { title: string }) {
  return (
    <header className="guest-header">
      <Logo size={32} withWordmark />
      <h1 dir="auto">{title}</h1>
    </header>
  );
}
