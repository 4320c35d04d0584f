import { useTranslation } from 'react-i18next';
import { PhoneNumberText } from '../../../core/phoneNumbers';
import { Button, Spinner } from '../../../core/ui';
import { PhoneErrorText } from '../../api';
import { BackButton } from '../BackButton';
import { OwnNumbersView } from '../OwnNumbersView';
import { RequirementsForm } from './RequirementsForm';
import { fieldsToCorrect, panelOnlyFields } from './requirementRules';
import { useCorrection } from './useCorrection';

interface CorrectRequirementsScreenProps {
  numberId: number;
  onBack: () => void;
}

/** Answers once more what was refused, or what is still missing for a number. */
export function CorrectRequirementsScreen(props: CorrectRequirementsScreenProps) {
  return <Screen key={props.numberId} {...props} />;
}

function Screen({ numberId, onBack }: CorrectRequirementsScreenProps) {
  const correction = useCorrection(numberId);
  return (
    <OwnNumbersView>
      <BackButton onClick={onBack} />
      <Correction {...correction} />
      <PhoneErrorText code={correction.error} />
    </OwnNumbersView>
  );
}

function Correction(correction: ReturnType<typeof useCorrection>) {
  const { t } = useTranslation();
  const { loaded, error, values, sending } = correction;
  if (sending === 'done') return <p role="status">{t('phoneNumbers.status.documents_review')}</p>;
  if (!loaded) return error ? null : <Spinner size={24} className="own-numbers-spinner" />;
  const { number, fields, status } = loaded;
  if (status !== 'declined' && status !== 'awaiting_documents') {
    return <p>{t('phoneNumbers.errors.not_correctable')}</p>;
  }
  const isHeldBack = correction.isUploading || fieldsToCorrect(fields, values, status).length > 0;
  return (
    <>
      <header>
        <h2>{t('phoneNumbers.correct.title')}</h2>
        <p>
          {number.number ? (
            <PhoneNumberText e164={number.number} flag={false} />
          ) : (
            t('phoneNumbers.list.notAssigned')
          )}
        </p>
        <p>{t('phoneNumbers.correct.onlyWhatChanges')}</p>
      </header>
      <RequirementsForm
        fields={fields}
        values={values}
        onChange={correction.setAnswer}
        area=""
        country={number.country}
        missing={correction.missing}
        onUploading={correction.setFieldUploading}
      />
      {panelOnlyFields(fields).length > 0 && <p>{t('phoneNumbers.req.panelBlocks')}</p>}
      <Button
        variant="primary"
        className="own-numbers-next"
        disabled={isHeldBack}
        isLoading={sending === 'now'}
        onClick={correction.send}
      >
        {t('phoneNumbers.correct.send')}
      </Button>
    </>
  );
}
