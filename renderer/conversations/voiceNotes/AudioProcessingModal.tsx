import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useOfferedLanguages } from '../../core/configuration';
import { AuthStore } from '../../core/session';
import { Button, Dialog, Select, SettingRow, type VoiceGender } from '../../core/ui';
import { getAutoTranslateTarget } from '../languages';
import { DisplayOptionBoxes } from './DisplayOptionBoxes';
import { SHOW_ALL, type VoiceNoteDisplayOptions } from './displayOptions';
import './AudioProcessingModal.css';

const UNKNOWN = 'unknown';

export interface AudioProcessingModalProps {
  visible: boolean;
  onClose: () => void;
  onProcess: (
    sourceLanguage: string,
    targetLanguage: string,
    gender: VoiceGender,
    displayOptions: VoiceNoteDisplayOptions,
  ) => void;
}

/** How a voice note is to be translated. It remembers the choices while it is closed. */
export function AudioProcessingModal({ visible, onClose, onProcess }: AudioProcessingModalProps) {
  const { t } = useTranslation();
  const languages = useOfferedLanguages().map(({ code, name }) => ({ value: code, label: name }));
  const [sourceLanguage, setSourceLanguage] = useState(UNKNOWN);
  const [targetLanguage, setTargetLanguage] = useState(() => getAutoTranslateTarget() ?? 'es');
  const [gender, setGender] = useState<VoiceGender>(() =>
    AuthStore.getState().user?.voiceGender === 'female' ? 'female' : 'male',
  );
  const [displayOptions, setDisplayOptions] = useState(SHOW_ALL);
  if (!visible) return null;

  const process = () => {
    onProcess(sourceLanguage, targetLanguage, gender, displayOptions);
    onClose();
  };
  return (
    <Dialog
      title={t('audioProcessing.title')}
      onClose={onClose}
      actions={
        <>
          <Button variant="outline" onClick={onClose}>
            {t('common.close')}
          </Button>
          <Button variant="primary" onClick={process}>
            {t('audioProcessing.processButton')}
          </Button>
        </>
      }
    >
      <fieldset className="audio-processing">
        <legend>{t('audioProcessing.settings')}</legend>
        <SettingRow
          label={t('audioProcessing.sourceLanguage')}
          control={
            <Select
              options={[
                { value: UNKNOWN, label: t('audioProcessing.unknownLanguage') },
                ...languages,
              ]}
              value={sourceLanguage}
              onChange={setSourceLanguage}
            />
          }
        />
        {sourceLanguage === UNKNOWN && (
          <p className="audio-processing-warning">{t('audioProcessing.warningShortAudio')}</p>
        )}
        <SettingRow
          label={t('audioProcessing.targetLanguage')}
          control={
            <Select
              options={withChosen(languages, targetLanguage)}
              value={targetLanguage}
              onChange={setTargetLanguage}
            />
          }
        />
        <SettingRow
          label={t('audioProcessing.gender')}
          control={
            <Select
              options={[
                { value: 'male', label: t('audioProcessing.male') },
                { value: 'female', label: t('audioProcessing.female') },
              ]}
              value={gender}
              onChange={setGender}
            />
          }
        />
      </fieldset>
      <fieldset className="audio-processing">
        <legend>{t('audioProcessing.displayOptions')}</legend>
        <DisplayOptionBoxes options={displayOptions} onChange={setDisplayOptions} />
      </fieldset>
    </Dialog>
  );
}

/** The profile may name a language that is not offered. */
function withChosen(options: { value: string; label: string }[], chosen: string) {
  const isListed = options.some(({ value }) => value === chosen);
  return isListed ? options : [...options, { value: chosen, label: chosen }];
}
