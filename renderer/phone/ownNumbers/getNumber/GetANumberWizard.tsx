/*
 * Frames the ordering of a number: back button and progress on top, then notices, the current
 * step, a spinner and the error. useGetANumber owns the state and the moves between steps, and
 * this code only maps that state to what is drawn. Each step gets the whole wizard object and acts
 * through it. While an order is being sent the back button is locked.
 */
import { useTranslation } from 'react-i18next';
import { Button, Spinner } from '../../../core/ui';
import { PhoneErrorText } from '../../api';
import { BackButton } from '../BackButton';
import { OwnNumbersView } from '../OwnNumbersView';
import { AreaStep, ConfirmStep, DoneStep, OfferStep, PickStep, RequirementsStep } from './steps';
import { type GetANumber, type GetANumberProps, useGetANumber } from './useGetANumber';
import { getANumberSteps } from './wizardState';
import './GetANumberWizard.css';

/** Leads to a number of another country, step by step, with one order at its end. */
export function GetANumberWizard(props: GetANumberProps) {
  const { t } = useTranslation();
  const wizard = useGetANumber(props);
  const { step, loading, error, notice, ordering } = wizard.state;
  return (
    <OwnNumbersView>
      <div className="number-wizard-head">
        <BackButton disabled={ordering} onClick={wizard.back} />
        <Progress wizard={wizard} />
      </div>
      {wizard.mayBeInProgress && (
        <div className="number-notice" role="status">
          <p>{t('phoneNumbers.get.notice.may_be_in_progress')}</p>
          <Button variant="outline" size="sm" onClick={props.onClose}>
            {t('phoneNumbers.get.toMyNumbers')}
          </Button>
        </div>
      )}
      {notice && (
        <p className="number-notice" role="status">
          {t(`phoneNumbers.get.notice.${notice}`)}
        </p>
      )}
      <Step wizard={wizard} onClose={props.onClose} />
      {loading && step !== 'confirm' && <Spinner size={24} className="own-numbers-spinner" />}
      <PhoneErrorText code={error} />
    </OwnNumbersView>
  );
}

/**
 * Every step name of the state needs its case here; one without would leave the middle of the
 * screen empty.
 */
function Step({ wizard, onClose }: { wizard: GetANumber; onClose: () => void }) {
  switch (wizard.state.step) {
    case 'offer':
      return <OfferStep wizard={wizard} />;
    case 'near':
      return <AreaStep wizard={wizard} />;
    case 'pick':
      return <PickStep wizard={wizard} />;
    case 'requirements':
      return <RequirementsStep wizard={wizard} />;
    case 'confirm':
      return <ConfirmStep wizard={wizard} />;
    case 'done':
      return <DoneStep wizard={wizard} onClose={onClose} />;
  }
}

function Progress({ wizard }: { wizard: GetANumber }) {
  const { t } = useTranslation();
  const { offer, step } = wizard.state;
  // The steps depend on the chosen offer, so before there is one the list is empty and no progress
  // is shown.
  const steps = offer ? getANumberSteps(offer) : [];
  // Counts from 1, and indexOf gives -1 for a step outside the list, which becomes 0 and hides the
  // progress. At the second of four steps the position is 2, so the bars with index 0 and 1 are
  // marked. The others get undefined and not false, because React would write data-done="false"
  // and a selector for the attribute would still match.
  const position = steps.indexOf(step) + 1;
  if (position === 0) return null;
  return (
    <>
      <span>{t('phoneNumbers.get.stepOf', { step: position, total: steps.length })}</span>
      <div className="number-progress" aria-hidden>
        {steps.map((one, index) => (
          <span key={one} data-done={index < position || undefined} />
        ))}
      </div>
    </>
  );
}
