/*
 * Takes the addresses of guests and shows those added as a list with remove buttons. It keeps no
 * state: the list and the half-typed text are both part of the form, so that a save can count in
 * an address that nobody has added yet. Changes go up as a partial form through onChange.
 */
import { X } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { Button, IconButton, Input } from '../../core/ui';
import { type MeetingForm, withTypedEmail } from './meetingForm';
import { OptionalLabel } from './OptionalLabel';

interface EmailFieldProps {
  form: MeetingForm;
  onChange(changes: Partial<MeetingForm>): void;
}

/** People without an account. */
export function EmailField({ form, onChange }: EmailFieldProps) {
  const { t } = useTranslation();
  const { emails, typedEmail } = form;
  // The list plus what the box holds right now, without duplicates. The hint and the notice go by
  // this, so they can switch while the person types, before anything is added.
  const all = withTypedEmail(form);
  const add = () => onChange({ emails: all, typedEmail: '' });
  const addOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    // Enter would submit the whole meeting form otherwise.
    event.preventDefault();
    add();
  };
  return (
    <div className="composer-emails">
      <div>
        <Input
          label={<OptionalLabel>{t('meetings.composer.externalGuests')}</OptionalLabel>}
          help={all.length === 0 && t('meetings.composer.externalGuestsHint')}
          inputMode="email"
          autoComplete="off"
          placeholder="ana@mail.example"
          value={typedEmail}
          onChange={(event) => onChange({ typedEmail: event.target.value })}
          onKeyDown={addOnEnter}
        />
        <Button variant="outline" onClick={add}>
          {t('common.add')}
        </Button>
      </div>
      {emails.length > 0 && (
        <ul>
          {emails.map((email) => (
            <li key={email}>
              <span dir="auto">{email}</span>
              <IconButton
                label={t('common.remove')}
                aria-description={email}
                onClick={() => onChange({ emails: emails.filter((one) => one !== email) })}
              >
                <X size={14} />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
      {all.length > 0 && <p>{t('meetings.composer.emailsNoNotice')}</p>}
    </div>
  );
}
