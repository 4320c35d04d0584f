import { Phone } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { phoneNumberInText, useCountryNames } from '../../core/phoneNumbers';
import { AnswerButton, Button, classNames, useChangingPlace } from '../../core/ui';
import { type DestinationVerdict, PhoneErrorText } from '../api';
import { CallerIdVerification } from '../callerId';
import { CallSettings } from './CallSettings';
import { CallSetupChecklist } from './CallSetupChecklist';
import { Dialler } from './Dialler';
import { PhoneCallView } from './PhoneCallView';
import { type CallPanel, useCallPanel } from './useCallPanel';
import './CallAPhonePanel.css';

interface CallAPhonePanelProps {
  /** A call is under way, or no longer. */
  onBusyChange?: (isBusy: boolean) => void;
  onGetANumber?: () => void;
}

/** Calls any telephone, in two languages. */
export function CallAPhonePanel({ onBusyChange, onGetANumber }: CallAPhonePanelProps) {
  const { t } = useTranslation();
  const panel = useCallPanel(onBusyChange);
  const [isVerifying, setIsVerifying] = useState(false);
  const { setup, failure, isOpen, isBusy, problem } = panel;
  const card = useChangingPlace<HTMLDivElement>(isBusy);
  const verify = () => setIsVerifying(true);
  const codeStep = setup?.steps.find(({ id }) => id === 'phone_code');
  return (
    <div className="call-a-phone">
      {failure === 'not_found' && <PhoneCallUnavailable notForYou />}
      {setup && !isOpen && setup.steps.length > 0 && (
        <CallSetupChecklist setup={setup} onConfirmPhone={verify} onGetANumber={onGetANumber} />
      )}
      {setup && !isOpen && setup.steps.length === 0 && <PhoneCallUnavailable unavailable />}
      {failure && failure !== 'not_found' && (
        <div className="call-setup-failure">
          <PhoneErrorText code={failure} />
          <Button
            variant="outline"
            size="sm"
            isLoading={panel.isLoading}
            onClick={panel.refreshNow}
          >
            {t('phoneNumbers.retry')}
          </Button>
        </div>
      )}
      {isOpen && !isBusy && !isVerifying && codeStep && (
        <CallerIdOffer isDone={codeStep.state === 'done'} onVerify={verify} />
      )}
      {isVerifying && (
        <CallerIdVerification
          refused={problem === 'caller_id_not_verified'}
          onChanged={() => {
            setIsVerifying(false);
            panel.refreshNow();
          }}
          onCancel={() => setIsVerifying(false)}
        />
      )}
      {!isOpen && (
        <p className="call-card-lock" role="status">
          {t(`phoneNumbers.setup.${setup || failure ? 'dialerLocked' : 'checking'}`)}
        </p>
      )}
      <div
        ref={card}
        className={classNames('call-card', isBusy && 'stage')}
        inert={!isOpen}
        aria-hidden={!isOpen || undefined}
      >
        {isBusy ? (
          <PhoneCallView panel={panel} />
        ) : (
          <DialCard panel={panel} isVerifying={isVerifying} onGetANumber={onGetANumber} />
        )}
      </div>
    </div>
  );
}

interface DialCardProps {
  panel: CallPanel;
  /** The form for it says itself that the person's number is to be verified. */
  isVerifying: boolean;
  onGetANumber?: () => void;
}

function DialCard({ panel, isVerifying, onGetANumber }: DialCardProps) {
  const { t } = useTranslation();
  const { problem, check, destination, isOpen, isCorrected } = panel;
  const isTold = isVerifying && problem === 'caller_id_not_verified';
  return (
    <>
      <Dialler
        country={panel.country}
        dialed={panel.dialed}
        invalid={panel.isInvalid}
        disabled={!isOpen}
        onCountry={panel.changeCountry}
        onDialed={panel.changeDialed}
        onSubmit={panel.call}
      />
      <div className="call-card-side">
        <CallSettings panel={panel} />
        {destination && isOpen && (
          <div className="call-card-destination" aria-live="polite">
            {check.checking && t('phoneNumbers.call.checking')}
            {check.destination && (
              <Verdict verdict={check.destination} onGetANumber={onGetANumber} />
            )}
          </div>
        )}
        <AnswerButton
          label={t('phoneNumbers.call.call')}
          variant="success"
          disabled={!panel.canCall}
          onClick={panel.call}
        >
          <Phone size={24} />
        </AnswerButton>
        {panel.isSameLanguage && <p role="status">{t('phoneNumbers.call.sameLanguage')}</p>}
        {!isTold && !isCorrected && <PhoneErrorText code={problem} />}
      </div>
    </>
  );
}

const DESTINATION_WHY_CODES = [
  'bad_number',
  'unknown_destination',
  'special_rate_number',
  'country_not_offered',
  'number_required',
  'caller_number_not_usable',
  'no_own_number_for_country',
] as const;

interface VerdictProps {
  verdict: DestinationVerdict;
  onGetANumber?: () => void;
}

/** Whether the number can be called, and what the other person will see. */
function Verdict({ verdict, onGetANumber }: VerdictProps) {
  const { t } = useTranslation();
  const names = useCountryNames();
  const { allowed, theySee, why, country, number } = verdict;
  if (allowed) {
    if (!theySee) return null;
    if (theySee === 'own_number' && number) {
      const shown = phoneNumberInText(number);
      return <p>{t('phoneNumbers.call.theySeeYourNumber', { number: shown })}</p>;
    }
    return <p>{t(`phoneNumbers.call.theySee.${theySee}`)}</p>;
  }
  const code = DESTINATION_WHY_CODES.find((known) => known === why);
  const isTold = code && (code !== 'country_not_offered' || country);
  return (
    <div className="call-card-refusal">
      <p>
        {isTold
          ? t(`phoneNumbers.call.why.${code}`, { country: country ? names(country) : '' })
          : t('phoneNumbers.call.notAllowed')}
      </p>
      {why === 'number_required' && onGetANumber && (
        <Button variant="outline" size="sm" onClick={onGetANumber}>
          {t('phoneNumbers.setup.step.number.action')}
        </Button>
      )}
    </div>
  );
}

function CallerIdOffer({ isDone, onVerify }: { isDone: boolean; onVerify: () => void }) {
  const { t } = useTranslation();
  if (isDone) {
    return (
      <div className="caller-id-offer">
        <p>{t('phoneNumbers.verify.offerDone')}</p>
        <Button variant="link" size="sm" onClick={onVerify}>
          {t('phoneNumbers.verify.change')}
        </Button>
      </div>
    );
  }
  return (
    <div className="caller-id-offer">
      <p>
        <b>{t('phoneNumbers.setup.step.phone_code.title')}</b>{' '}
        {t('phoneNumbers.setup.step.phone_code.why')}
      </p>
      <Button variant="outline" size="sm" onClick={onVerify}>
        {t('phoneNumbers.setup.step.phone_code.action')}
      </Button>
    </div>
  );
}

interface PhoneCallUnavailableProps {
  unavailable?: boolean;
  notForYou?: boolean;
}

export function PhoneCallUnavailable({ unavailable, notForYou }: PhoneCallUnavailableProps) {
  const { t } = useTranslation();
  const title = notForYou ? 'notForYouTitle' : unavailable ? 'unavailableTitle' : 'soonTitle';
  return (
    <section className="card call-unavailable">
      <h2>{t(`phoneNumbers.setup.${title}`)}</h2>
      <p>{t(`phoneNumbers.setup.${notForYou ? 'notForYou' : 'meanwhile'}`)}</p>
    </section>
  );
}
