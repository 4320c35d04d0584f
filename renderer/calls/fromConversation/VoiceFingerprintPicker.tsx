/*
 * Turns the recorded voices into entries of a PickerDialog, with one in front that takes the
 * selection back. A choice leaves through onSelect as a fingerprint or as null.
 */
import { useTranslation } from 'react-i18next';
import { Badge } from '../../core/ui';
import type { VoiceFingerprint } from '../../rooms';
import { PickerDialog } from './PickerDialog';

export interface VoiceFingerprintPickerProps {
  visible: boolean;
  onClose(): void;
  fingerprints: readonly VoiceFingerprint[];
  selectedFingerprint: VoiceFingerprint | null;
  onSelect(fingerprint: VoiceFingerprint | null): void;
}

export function VoiceFingerprintPicker(props: VoiceFingerprintPickerProps) {
  const { visible, fingerprints, selectedFingerprint, onSelect, onClose } = props;
  const { t } = useTranslation();
  if (!visible) return null;
  // Marked only for a strict null, so an undefined selection has to be turned into null
  // beforehand, as CallSetupModal does.
  const none = {
    key: '',
    label: t('voiceFingerprint.selection.noSelection'),
    isChosen: selectedFingerprint === null,
    onChoose: () => onSelect(null),
  };
  // Matched by id, so another object for the same voice is still marked; without a selection none
  // of these is.
  const entries = fingerprints.map((fingerprint) => ({
    key: fingerprint.id,
    label: (
      <>
        <bdi>{fingerprint.name}</bdi>
        {fingerprint.isDefault && <Badge>{t('voiceFingerprint.default')}</Badge>}
      </>
    ),
    isChosen: fingerprint.id === selectedFingerprint?.id,
    onChoose: () => onSelect(fingerprint),
  }));
  return (
    <PickerDialog
      title={t('voiceFingerprint.selection.title')}
      entries={[none, ...entries]}
      onClose={onClose}
    />
  );
}
