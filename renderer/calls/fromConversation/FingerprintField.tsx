/*
 * Lets the person pick a recorded voice for the call, or leads to recording one when there is
 * none. The list comes from VoiceFingerprintStore, while the selection belongs to the parent and
 * changes through onChange. Which of the two is shown follows the length of the list, so the field
 * switches by itself when the store changes.
 */
import { ChevronDown, Info, Plus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { Button, IconButton } from '../../core/ui';
import { type VoiceFingerprint, VoiceFingerprintStore } from '../../rooms';
import { VoiceFingerprintPicker } from './VoiceFingerprintPicker';

/** With which of the person's recorded voices the call begins. */
export function FingerprintField(props: {
  /**
   * Null means that no recorded voice is selected; the button then says so.
   */
  selectedFingerprint: VoiceFingerprint | null;
  /**
   * Gets null when the person picks the entry for no selection.
   */
  onChange(fingerprint: VoiceFingerprint | null): void;
  /** Before the person goes to record the first one. */
  onLeave(): void;
}) {
  const { selectedFingerprint, onChange, onLeave } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  const fingerprints = VoiceFingerprintStore((state) => state.fingerprints);
  const [isPickerOpen, setIsPickerOpen] = useState(false);
  const [isExplained, setIsExplained] = useState(false);

  const createFirst = () => {
    // Goes first, so the setup is called off before the route changes; in CallSetupModal this is
    // the dialog's onCancel.
    onLeave();
    // The router state carries the wish to open the enrollment along to the account page.
    navigate('/account', { state: { openFingerprintEnrollment: true } });
  };
  return (
    <div className="call-setup-field">
      <span>{t('voiceFingerprint.title')}</span>
      {fingerprints.length > 0 ? (
        <button type="button" className="call-setup-choice" onClick={() => setIsPickerOpen(true)}>
          <bdi>{selectedFingerprint?.name ?? t('voiceFingerprint.selection.noSelection')}</bdi>
          <ChevronDown size={16} />
        </button>
      ) : (
        <div className="call-setup-creation">
          <Button variant="outline" onClick={createFirst}>
            <Plus size={16} />
            {t('voiceFingerprint.createNew')}
          </Button>
          <IconButton
            label={t('voiceFingerprint.whatIsIt')}
            aria-expanded={isExplained}
            onClick={() => setIsExplained(!isExplained)}
          >
            <Info size={16} />
          </IconButton>
        </div>
      )}
      {isExplained && (
        <div className="call-setup-note">
          <p>{t('voiceFingerprint.description')}</p>
          <Button size="sm" onClick={() => setIsExplained(false)}>
            {t('common.understood')}
          </Button>
        </div>
      )}
      <VoiceFingerprintPicker
        visible={isPickerOpen}
        onClose={() => setIsPickerOpen(false)}
        fingerprints={fingerprints}
        selectedFingerprint={selectedFingerprint}
        onSelect={onChange}
      />
    </div>
  );
}
