/*
 * Draws the card in which a person proves that a telephone number is theirs. All state lives in
 * useCallerId; the card picks from it what to show: a spinner until a status or failure comes, the
 * verified number, or the number step with the code step below it once a code was asked for. The
 * parts share the one form object, so an edit in the first step can take away the second. Submits
 * pass through Step to the hook's send and confirm, whose results come back as state.
 */
import type { FormEvent, ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { phoneNumberInText } from '../../core/phoneNumbers';
import { Button, Input, Segments, Spinner } from '../../core/ui';
import { PhoneErrorText } from '../api';
import { CountryPicker } from '../CountryPicker';
import { useCallerId } from './useCallerId';
import './CallerIdVerification.css';

interface CallerIdVerificationProps {
  /** The last call was refused because of it. */
  refused?: boolean;
  /** The number was verified or taken away. */
  onChanged: () => void;
  onCancel?: () => void;
}

/**
 * Taken from the hook itself, so a field added to what it returns is at once known to the steps
 * here.
 */
type CallerIdForm = ReturnType<typeof useCallerId>;

/**
 * The order is that of the choices on screen, and each word is also the end of a translation key,
 * so a new channel needs its text too.
 */
const CHANNELS = ['sms', 'call'] as const;

/** Lets those who are called see the person's own number. */
export function CallerIdVerification(props: CallerIdVerificationProps) {
  const { refused, onChanged, onCancel } = props;
  const { t } = useTranslation();
  const form = useCallerId(onChanged);
  const { status, failure, isChanging } = form;
  // Someone who is changing their number counts as not verified here, which brings the steps back
  // although the status still holds the old number.
  const isVerified = status?.number?.state === 'verified' && !isChanging;
  // False both before the status has come and when it lists no countries; the message about the
  // missing offer therefore also asks for a status.
  const isOffered = status !== null && status.countries.length > 0;
  // May be missing or null, since the hook also sets failures that carry only an error. The check
  // on its type below still shows a wait of 0 seconds.
  const wait = failure?.retryAfter;
  // In the middle of a change, going back leads to the verified number and not out of the card.
  // Otherwise it is up to the parent, and without its onCancel there is no button.
  const onBack = isChanging ? () => form.setIsChanging(false) : onCancel;
  return (
    <section className="card caller-id">
      <header>
        <h2>{t('phoneNumbers.verify.title')}</h2>
        <p>{t(`phoneNumbers.${refused ? 'errors.caller_id_not_verified' : 'verify.why'}`)}</p>
      </header>
      {!status && !failure && <Spinner />}
      {status && !isOffered && <p>{t('phoneNumbers.errors.caller_id_not_offered')}</p>}
      {isVerified && <VerifiedNumber form={form} onCancel={onCancel} />}
      {isOffered && !isVerified && (
        <>
          <NumberStep form={form} onBack={onBack} />
          {form.asked && <CodeStep form={form} />}
        </>
      )}
      <PhoneErrorText code={failure?.error} />
      {typeof wait === 'number' && <p>{t('phoneNumbers.waitSeconds', { count: wait })}</p>}
      {/* Without a form, too, somebody has to get out of here. */}
      {!isOffered && !isVerified && onBack && (
        <div className="caller-id-actions">
          <Button variant="ghost" onClick={onBack}>
            {t('phoneNumbers.back')}
          </Button>
        </div>
      )}
    </section>
  );
}

/**
 * Change only flips isChanging and sends nothing; remove asks the service and calls onChanged once
 * that succeeded. A request under way locks all the buttons.
 */
function VerifiedNumber({ form, onCancel }: { form: CallerIdForm; onCancel?: () => void }) {
  const { t } = useTranslation();
  const { isBusy } = form;
  const number = phoneNumberInText(form.status?.number?.phone);
  return (
    <>
      <p>{t('phoneNumbers.verify.verifiedAs', { number })}</p>
      <div className="caller-id-actions">
        <Button variant="outline" disabled={isBusy} onClick={() => form.setIsChanging(true)}>
          {t('phoneNumbers.verify.change')}
        </Button>
        <Button variant="outline" disabled={isBusy} onClick={form.remove}>
          {t('phoneNumbers.verify.remove')}
        </Button>
        {onCancel && (
          <Button variant="ghost" disabled={isBusy} onClick={onCancel}>
            {t('phoneNumbers.back')}
          </Button>
        )}
      </div>
    </>
  );
}

/**
 * While a request runs, the country and the channel are locked but the number can still be typed.
 * That is why send compares the number again when its answer comes. Editing the country or the
 * number clears asked, which hides the code step and turns "send again" back into "send code".
 */
function NumberStep({ form, onBack }: { form: CallerIdForm; onBack?: () => void }) {
  const { t } = useTranslation();
  // Before a code was asked for, a busy form can only be sending, so this step's button shows the
  // loading. Afterwards it is merely disabled, and the confirm button shows it for either request.
  const { isBusy, asked, phone } = form;
  return (
    <Step number={1} title={t('phoneNumbers.verify.myPhone')} onSubmit={form.send}>
      <div className="caller-id-phone">
        <CountryPicker
          country={form.country}
          onChange={form.changeCountry}
          disabled={isBusy}
          only={form.status?.countries}
        />
        <Input
          autoFocus
          type="tel"
          dir="ltr"
          aria-label={t('phoneNumbers.verify.myPhone')}
          placeholder={t('phoneNumbers.call.dialHint')}
          value={phone}
          error={form.isBadPhone ? t('phoneNumbers.phoneFormat') : null}
          onChange={(event) => form.changePhone(event.target.value)}
        />
      </div>
      <fieldset disabled={isBusy}>
        <Segments
          label={t('phoneNumbers.verify.howTitle')}
          options={CHANNELS.map((value) => ({
            value,
            label: t(`phoneNumbers.verify.channel.${value}`),
          }))}
          value={form.channel}
          onChange={form.setChannel}
        />
      </fieldset>
      <div className="caller-id-actions">
        <Button
          type="submit"
          variant={asked ? 'outline' : 'primary'}
          disabled={!phone.trim() || (isBusy && asked !== null)}
          isLoading={isBusy && !asked}
        >
          {t(`phoneNumbers.verify.${asked ? 'sendAgain' : 'sendCode'}`)}
        </Button>
        {onBack && (
          <Button variant="ghost" disabled={isBusy} onClick={onBack}>
            {t('phoneNumbers.back')}
          </Button>
        )}
      </div>
    </Step>
  );
}

/**
 * The channel is null when the service said that a code went out moments ago without telling how.
 * The sentence about how it was sent is then left out, but the code can be entered all the same.
 */
function CodeStep({ form }: { form: CallerIdForm }) {
  const { t } = useTranslation();
  const channel = form.asked?.channel;
  return (
    <Step number={2} title={t('phoneNumbers.verify.code')} onSubmit={form.confirm}>
      {channel && (
        <p>{t(`phoneNumbers.verify.${channel === 'call' ? 'sentByCall' : 'sentBySms'}`)}</p>
      )}
      <div className="caller-id-actions">
        <Input
          autoFocus
          dir="ltr"
          inputMode="numeric"
          autoComplete="one-time-code"
          aria-label={t('phoneNumbers.verify.code')}
          value={form.code}
          onChange={(event) => form.setCode(event.target.value)}
        />
        <Button
          type="submit"
          variant="primary"
          disabled={!form.code.trim()}
          isLoading={form.isBusy}
        >
          {t('phoneNumbers.verify.confirm')}
        </Button>
      </div>
    </Step>
  );
}

interface StepProps {
  number: number;
  title: string;
  onSubmit: () => Promise<void>;
  children: ReactNode;
}

function Step({ number, title, onSubmit, children }: StepProps) {
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew, losing what
    // was typed.
    event.preventDefault();
    void onSubmit();
  };
  return (
    <form className="caller-id-step" onSubmit={submit}>
      <h3>
        <span>{number}</span>
        {title}
      </h3>
      {children}
    </form>
  );
}
