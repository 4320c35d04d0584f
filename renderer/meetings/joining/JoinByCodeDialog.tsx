import { type FormEvent, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { formatMeetingCode, parseInviteToken, parseMeetingCode } from '../../core/meetings';
import { Button, Dialog, Input } from '../../core/ui';
import { PasscodeField } from './PasscodeField';
import { useTrialJoin } from './useTrialJoin';
import './JoinByCodeDialog.css';

/** For who has been told nine digits, or was sent a link. */
export function JoinByCodeDialog({ onClose }: { onClose(): void }) {
  const { t } = useTranslation();
  const formId = useId();
  const [entry, setEntry] = useState('');
  const { join, isJoining, passcodeField, error, startAnew } = useTrialJoin({ onJoined: onClose });
  const joinCode = parseMeetingCode(entry.trim());

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (joinCode) void join(joinCode, parseInviteToken(entry.trim()));
  };
  return (
    <Dialog
      title={t('meetings.joinByCode.title')}
      onClose={onClose}
      actions={
        <>
          <Button variant="outline" onClick={onClose}>
            {t('common.close')}
          </Button>
          <Button
            type="submit"
            form={formId}
            variant="primary"
            disabled={!joinCode || passcodeField?.value === ''}
            isLoading={isJoining}
          >
            {t('meetings.actions.join')}
          </Button>
        </>
      }
    >
      <p>{t('meetings.joinByCode.subtitle')}</p>
      <form id={formId} className="join-by-code" onSubmit={submit}>
        <Input
          label={t('meetings.joinByCode.codeLabel')}
          className="meeting-code-input"
          value={entry}
          onChange={(event) => {
            setEntry(event.target.value);
            startAnew();
          }}
          help={
            joinCode && <span className="join-by-code-found">{formatMeetingCode(joinCode)}</span>
          }
          error={passcodeField ? null : error}
          placeholder="439 812 007"
          autoComplete="off"
          spellCheck={false}
          dir="ltr"
        />
        {passcodeField && <PasscodeField {...passcodeField} />}
      </form>
    </Dialog>
  );
}
