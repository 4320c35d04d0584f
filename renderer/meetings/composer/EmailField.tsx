import { X } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button, IconButton, Input } from '../../core/ui';
import { OptionalLabel } from './OptionalLabel';

interface EmailFieldProps {
  emails: string[];
  onChange(emails: string[]): void;
}

/** People without an account. */
export function EmailField({ emails, onChange }: EmailFieldProps) {
  const { t } = useTranslation();
  const [text, setText] = useState('');
  const add = () => {
    const email = text.trim().toLowerCase();
    if (email.includes('@') && !emails.includes(email)) onChange([...emails, email]);
    setText('');
  };
  const addOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    add();
  };
  return (
    <div className="composer-emails">
      <div>
        <Input
          label={<OptionalLabel>{t('meetings.composer.externalGuests')}</OptionalLabel>}
          help={emails.length === 0 && t('meetings.composer.externalGuestsHint')}
          inputMode="email"
          autoComplete="off"
          placeholder="ana@mail.example"
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={addOnEnter}
          // Who has typed an address and goes on to the next field counts on it.
          onBlur={() => /\S@\S/.test(text) && add()}
        />
        <Button variant="outline" onClick={add}>
          {t('common.add')}
        </Button>
      </div>
      {emails.length > 0 && (
        <>
          <ul>
            {emails.map((email) => (
              <li key={email}>
                <span dir="auto">{email}</span>
                <IconButton
                  label={t('common.remove')}
                  aria-description={email}
                  onClick={() => onChange(emails.filter((one) => one !== email))}
                >
                  <X size={14} />
                </IconButton>
              </li>
            ))}
          </ul>
          <p>{t('meetings.composer.emailsNoNotice')}</p>
        </>
      )}
    </div>
  );
}
