import { Circle, CircleAlert, CircleCheck, Clock, type LucideIcon } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Badge, type BadgeLook, Button } from '../../core/ui';
import type { PhoneCallSetup, PhoneCallSetupStep } from '../api';
import './CallSetupChecklist.css';

interface CallSetupChecklistProps {
  setup: PhoneCallSetup;
  onConfirmPhone: () => void;
  onGetANumber?: () => void;
}

type State = PhoneCallSetupStep['state'];

const SETUP_STEP_IDS = ['number', 'phone_code', 'identity'] as const;
const LOOKS: Record<State, { Icon: LucideIcon; variant: BadgeLook['variant'] }> = {
  todo: { Icon: Circle, variant: 'info' },
  in_review: { Icon: Clock, variant: 'warning' },
  done: { Icon: CircleCheck, variant: 'success' },
  rejected: { Icon: CircleAlert, variant: 'danger' },
};

/** What the account still has to do before it can call telephones. */
export function CallSetupChecklist(props: CallSetupChecklistProps) {
  const { t } = useTranslation();
  const { steps } = props.setup;
  const needed = steps.filter(({ optional }) => !optional);
  const total = needed.length;
  const done = needed.filter(({ state }) => state === 'done').length;
  return (
    <section className="card call-setup-list">
      <header>
        <h2>{t('phoneNumbers.setup.title')}</h2>
        <p>{t('phoneNumbers.setup.locked')}</p>
        {total > 0 && (
          <div className="call-setup-progress">
            <span>{t('phoneNumbers.setup.progress', { done, total })}</span>
            <progress value={done} max={total} aria-label={t('phoneNumbers.setup.title')} />
          </div>
        )}
      </header>
      <ul>
        {steps.map((step) => (
          <Step key={step.id} step={step} action={actionOf(step)} />
        ))}
      </ul>
    </section>
  );

  function actionOf({ id, state }: PhoneCallSetupStep): (() => void) | undefined {
    if (state !== 'todo' && state !== 'rejected') return undefined;
    return { number: props.onGetANumber, phone_code: props.onConfirmPhone }[id];
  }
}

function Step({ step, action }: { step: PhoneCallSetupStep; action?: () => void }) {
  const { t } = useTranslation();
  const { state } = step;
  const { Icon, variant } = LOOKS[state];
  const text = SETUP_STEP_IDS.find((id) => id === step.id) ?? 'generic';
  const isExtra = step.optional && state !== 'done';
  const wait = step.typicalWait === 'minutes' ? 'waitMinutes' : 'waitDays';
  return (
    <li data-state={state}>
      <Icon size={20} aria-hidden />
      <div>
        <h3>
          {t(`phoneNumbers.setup.step.${text}.title`)}
          <Badge variant={isExtra ? 'default' : variant}>
            {t(`phoneNumbers.setup.state.${isExtra ? 'optional' : state}`)}
          </Badge>
        </h3>
        <p>{t(`phoneNumbers.setup.step.${text}.why`)}</p>
        {state === 'in_review' && step.typicalWait && <p>{t(`phoneNumbers.setup.${wait}`)}</p>}
      </div>
      {action && (text === 'number' || text === 'phone_code') && (
        <Button variant="primary" size="sm" onClick={action}>
          {t(`phoneNumbers.setup.step.${text}.action`)}
        </Button>
      )}
    </li>
  );
}
