import { type ReactNode, useEffect, useRef } from 'react';
import { Logo, useHeadingFocus } from '../../core/ui';
import { Greetings } from './Greetings';
import './SignInPage.css';

interface SignInPageProps {
  title: ReactNode;
  subtitle?: ReactNode;
  hasLogo?: boolean;
  children: ReactNode;
}

/** What all screens outside the signed-in frame have in common. */
export function SignInPage({ title, subtitle, hasLogo = true, children }: SignInPageProps) {
  useHeadingFocus(title);
  return (
    <div className="sign-in">
      <Greetings />
      <main className="sign-in-sheet">
        <div className="sign-in-drag-strip" />
        <div className="sign-in-column">
          <header className="sign-in-header">
            {hasLogo && <Logo size={72} />}
            <h1>{title}</h1>
            {subtitle && <p>{subtitle}</p>}
          </header>
          {children}
        </div>
      </main>
    </div>
  );
}

export function ErrorLine({ children }: { children?: string | null }) {
  const line = useRef<HTMLParagraphElement>(null);
  useEffect(() => {
    // A long form ends below a low window.
    if (children) line.current?.scrollIntoView({ block: 'nearest' });
  }, [children]);
  return (
    <p ref={line} className="sign-in-error" role="alert">
      {children}
    </p>
  );
}
