import type { ReactNode } from 'react';
import { ALL_LANGUAGES, getLanguageByCodeFromList } from '../../core/constants';
import { Avatar } from '../../core/ui';
import './PersonLine.css';

interface PersonLineProps {
  avatarUrl?: string | null;
  /** For the initials. */
  name: string;
  /** Absent where nothing is said about it. */
  isOnline?: boolean;
  /** The person's handle. */
  children: ReactNode;
  beside?: ReactNode;
  below?: ReactNode;
}

/** What a list tells of a person. */
export function PersonLine(props: PersonLineProps) {
  const { avatarUrl, name, isOnline, children, beside, below } = props;
  return (
    <>
      <Avatar aria-hidden src={avatarUrl} fallback={name} isOnline={isOnline} />
      <span className="person-line">
        <span className="person-line-first">
          <span dir="auto">{children}</span>
          {beside && (
            <>
              <span aria-hidden>•</span>
              <span dir="auto" className="person-line-detail">
                {beside}
              </span>
            </>
          )}
        </span>
        {below && (
          <span dir="auto" className="person-line-detail">
            {below}
          </span>
        )}
      </span>
    </>
  );
}

/** The language's own name; nothing for a code that nobody knows. */
export function describeLanguage(code: string | null | undefined): ReactNode {
  const language = getLanguageByCodeFromList(code ?? '', ALL_LANGUAGES);
  return (
    language && (
      <span lang={language.code} className="person-line-language">
        {language.name}
      </span>
    )
  );
}
