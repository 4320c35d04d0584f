import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import type { Language } from '../core/constants';
import { showNotice } from '../core/notices';

export interface CallSetupModalProps {
  visible: boolean;
  /** Who is called. */
  username: string;
  callerLanguage?: Language;
  calleeLanguage?: Language;
  callerVoiceGender: string;
  languages: readonly Language[];
  isInitiatingCall: boolean;
  isVideoCall?: boolean;
  selectedInputDeviceId: string | null;
  selectedOutputDeviceId: string | null;
  onInputDeviceChange?(deviceId: string): void;
  onOutputDeviceChange?(deviceId: string): void;
  onCallerLanguageChange(language: Language): void;
  onCalleeLanguageChange(language: Language): void;
  onCallerVoiceGenderChange(gender: string): void;
  onConfirm(): void;
  onCancel(): void;
}

export interface GroupCallSetupModalProps {
  visible: boolean;
  groupName: string;
  onConfirm(
    inputDeviceId: string | null,
    outputDeviceId: string | null,
    translationEnabled: boolean,
  ): void;
  onCancel(): void;
}

/** Before a call with one person. */
export function CallSetupModal({ visible, onCancel }: CallSetupModalProps) {
  useRefusal(visible, onCancel);
  return null;
}

/** Before a call with a group. */
export function GroupCallSetupModal({ visible, onCancel }: GroupCallSetupModalProps) {
  useRefusal(visible, onCancel);
  return null;
}

/** No call can be placed from this window yet. */
function useRefusal(visible: boolean, onCancel: () => void): void {
  const { t } = useTranslation();
  const refuse = useEffectEvent(() => {
    showNotice(t('phoneNumbers.errors.not_found'));
    onCancel();
  });
  useEffect(() => {
    if (visible) refuse();
  }, [visible]);
}
