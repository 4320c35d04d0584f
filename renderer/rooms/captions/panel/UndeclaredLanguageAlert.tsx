/*
 * Lists the people whose language is unknown and lets them be asked one by one or all at once. Who
 * has been asked is remembered here, by identity and only while the alert is mounted; a person
 * leaves the list when the caller drops him or her from `participants`.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../../core/ui';
import './UndeclaredLanguageAlert.css';

export interface UndeclaredLanguageAlertProps {
  participants: readonly { identity: string; displayName: string }[];
  /** Everybody, when nobody is named. */
  onAsk(identity?: string): void;
}

/** Who can't be translated before saying in which language he or she speaks. */
export function UndeclaredLanguageAlert({ participants, onAsk }: UndeclaredLanguageAlertProps) {
  const { t } = useTranslation();
  const [asked, setAsked] = useState<ReadonlySet<string>>(new Set());
  // `identities` are the rows to mark, `only` is what the caller is told. For everybody, `only`
  // stays undefined while each listed identity is marked; somebody who is listed later can still
  // be asked.
  const ask = (identities: string[], only?: string) => {
    onAsk(only);
    setAsked((before) => new Set([...before, ...identities]));
  };
  return (
    <section className="undeclared-languages">
      <h3>{t('call.languageAlert.title', { count: participants.length })}</h3>
      <p>{t('call.languageAlert.explain')}</p>
      {participants.map(({ identity, displayName }) => (
        <div key={identity} className="undeclared-languages-row">
          <span dir="auto">{displayName}</span>
          <Button
            size="sm"
            disabled={asked.has(identity)}
            onClick={() => ask([identity], identity)}
          >
            {t(asked.has(identity) ? 'call.languageAlert.asked' : 'call.languageAlert.ask')}
          </Button>
        </div>
      ))}
      {participants.length > 1 && (
        <Button size="sm" onClick={() => ask(participants.map(({ identity }) => identity))}>
          {t('call.languageAlert.askAll')}
        </Button>
      )}
    </section>
  );
}
