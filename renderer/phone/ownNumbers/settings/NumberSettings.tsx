/*
 * Lays out the screen of one number around the state that useNumberSettings keeps. The hook's
 * whole result goes to the form for answering, and its release function goes to the form for
 * giving the number back. A spinner shows until there is a number or an error; a number that has
 * been read stays visible next to a later error.
 */
import { useTranslation } from 'react-i18next';
import { Button, Card, Spinner } from '../../../core/ui';
import { PhoneErrorText } from '../../api';
import { BackButton } from '../BackButton';
import { normalizeNumberStatus } from '../numberStatus';
import { OwnNumbersView } from '../OwnNumbersView';
import { AnswerForm } from './AnswerForm';
import { NumberProgress } from './NumberProgress';
import { NumberTitle } from './NumberTitle';
import { ReleaseForm } from './ReleaseForm';
import { useNumberSettings } from './useNumberSettings';
import './settings.css';

interface NumberSettingsProps {
  numberId: number;
  onBack: () => void;
  onCorrect: (numberId: number) => void;
}

/** Everything about one number: how it stands, who answers it, and giving it back. */
export function NumberSettings(props: NumberSettingsProps) {
  // With the id as key, React builds a new Settings when the id changes. Otherwise the edits, the
  // error or the released flag of number 7 would carry over to number 8.
  return <Settings key={props.numberId} {...props} />;
}

function Settings({ numberId, onBack, onCorrect }: NumberSettingsProps) {
  const { t } = useTranslation();
  const form = useNumberSettings(numberId);
  const { number, edits, error } = form;
  // This has to come first: the hook still holds the number after a release, so the view below
  // would go on showing it with its forms.
  if (form.isReleased) {
    return (
      <OwnNumbersView role="status">
        <p>{t('phoneNumbers.release.done')}</p>
        <Button variant="primary" className="own-numbers-retry" onClick={onBack}>
          {t('phoneNumbers.get.toMyNumbers')}
        </Button>
      </OwnNumbersView>
    );
  }
  return (
    <OwnNumbersView>
      <BackButton onClick={onBack} />
      {!number && !error && <Spinner size={24} className="own-numbers-spinner" />}
      {number && (
        <Card>
          <div>
            <div className="my-number">
              <NumberTitle number={number} />
            </div>
            <NumberProgress number={number} onCorrect={() => onCorrect(numberId)} />
          </div>
        </Card>
      )}
      {number && edits && number.answerModes.length > 0 && (
        <AnswerForm number={number} edits={edits} form={form} />
      )}
      {number && normalizeNumberStatus(number.status) === 'active' && (
        <ReleaseForm
          number={number}
          isReleasing={form.busyWith === 'releasing'}
          onRelease={form.release}
        />
      )}
      <PhoneErrorText code={error} />
    </OwnNumbersView>
  );
}
