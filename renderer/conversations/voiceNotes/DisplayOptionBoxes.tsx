import { useTranslation } from 'react-i18next';
import { Checkbox } from '../../core/ui';
import type { VoiceNoteDisplayOptions } from './displayOptions';

const OPTIONS = [
  'showOriginalAudio',
  'showOriginalTranscription',
  'showTranslatedAudio',
  'showTranslatedTranscription',
] as const;

export interface DisplayOptionBoxesProps {
  options: VoiceNoteDisplayOptions;
  onChange: (options: VoiceNoteDisplayOptions) => void;
}

export function DisplayOptionBoxes({ options, onChange }: DisplayOptionBoxesProps) {
  const { t } = useTranslation();
  return OPTIONS.map((option) => (
    <Checkbox
      key={option}
      checked={options[option]}
      onChange={(checked) => onChange({ ...options, [option]: checked })}
    >
      {t(`audioProcessing.${option}`)}
    </Checkbox>
  ));
}
