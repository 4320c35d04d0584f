/*
 * Collects a sender name, a free-text list of addresses and a consent mark, and sends the
 * invitations in one go. The addresses stay as raw text and are parsed anew on each render, so the
 * counter, the button and the sending work from the same list. A finished sending leaves a report
 * under the button and calls onSent, whatever the outcome was.
 */
import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { readAddresses } from '../../core/helpers';
import { authService } from '../../core/session';
import { Button, Card, Input, TextArea } from '../../core/ui';
import { ReferralConsent } from './ReferralConsent';
import { MAX_INVITE_EMAILS } from './referralsApi';
import { type SendingReport, sendReferralInvites } from './sendReferralInvites';
import './InvitationForm.css';

/** Writes to friends in the user's name. */
export function InvitationForm({ onSent }: { onSent: () => void }) {
  const { t } = useTranslation();
  // ownName is passed without being called, so React runs it for the first render and later typing
  // is not overwritten.
  const [name, setName] = useState(ownName);
  const [addresses, setAddresses] = useState('');
  const [hasConsented, setHasConsented] = useState(false);
  const [isSending, setIsSending] = useState(false);
  const [report, setReport] = useState<SendingReport>();
  const emails = readAddresses(addresses);
  // False for no address and for eleven. Surplus addresses are not cut off, so the counter can
  // show the real number.
  const isCountFine = emails.length > 0 && emails.length <= MAX_INVITE_EMAILS;

  async function send(event: FormEvent) {
    event.preventDefault();
    setReport(undefined);
    setIsSending(true);
    // A failed sending is expected back as a report. A rejection here would skip the lines below
    // and leave the form locked in its sending state.
    const outcome = await sendReferralInvites(emails, name);
    setReport(outcome);
    setIsSending(false);
    // After a partial success the box is emptied too, since the report names the addresses that
    // failed. If nothing was sent, the text stays for another try.
    if (outcome.isAnySent) setAddresses('');
    onSent();
  }

  return (
    <Card heading={t('referrals.inviteTitle')}>
      <form className="invitation-form" onSubmit={send}>
        <Input
          label={t('referrals.yourName')}
          placeholder={t('referrals.yourNamePlaceholder')}
          value={name}
          disabled={isSending}
          onChange={(event) => setName(event.target.value)}
        />
        <TextArea
          label={t('referrals.emails')}
          placeholder={t('referrals.emailsPlaceholder', { max: MAX_INVITE_EMAILS })}
          value={addresses}
          disabled={isSending}
          spellCheck={false}
          onChange={(event) => setAddresses(event.target.value)}
        />
        <ReferralConsent checked={hasConsented} onChange={setHasConsented} disabled={isSending} />
        <div>
          <div className="invitation-sending">
            <output className={emails.length > MAX_INVITE_EMAILS ? 'invitation-danger' : undefined}>
              {t('referrals.counted', { count: emails.length, max: MAX_INVITE_EMAILS })}
            </output>
            <Button
              type="submit"
              variant="primary"
              disabled={!isSending && !(hasConsented && isCountFine)}
              isLoading={isSending}
            >
              {t('referrals.send')}
            </Button>
          </div>
          <p role="status" className={report && `invitation-${report.tone}`}>
            {report?.text}
          </p>
        </div>
      </form>
    </Card>
  );
}

function ownName(): string {
  // With || an empty displayName also falls through to the username; ?? would keep it.
  const user = authService.getCurrentUser();
  return user?.displayName || user?.username || '';
}
