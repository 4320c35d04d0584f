/*
 * Shows the dialog in which a call to one person is prepared: languages, voice, devices, then
 * confirming or calling off. CallSetupModal is the gate, and OpenModal is mounted only once it is
 * visible and both languages are there. The choices live with the parent: a change goes up through
 * a callback and comes back as a prop, so onConfirm carries no values. The only state here is
 * whether a LanguageField has its picker open, and that is gone when the dialog closes.
 */
import { ArrowRight, ChevronDown, Phone, Video } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Language } from '../../core/constants';
import { Badge, Button, Dialog, Segments } from '../../core/ui';
import type { VoiceFingerprint } from '../../rooms';
import { DeviceFields } from './DeviceFields';
import { FingerprintField } from './FingerprintField';
import { LanguagePicker } from './LanguagePicker';
import './callSetup.css';

export interface CallSetupModalProps {
  visible: boolean;
  /** Who is called. */
  username: string;
  /** Nothing is shown before both languages are known. */
  callerLanguage?: Language;
  calleeLanguage?: Language;
  /**
   * The segments offer 'male' and 'female', and a choice goes up as one of these two strings.
   */
  callerVoiceGender: string;
  languages: readonly Language[];
  /** The owner is placing the call. */
  isInitiatingCall: boolean;
  /**
   * Left out, it counts as an audio call. Here it only picks the title and the icon of the
   * confirming button.
   */
  isVideoCall?: boolean;
  /**
   * Undefined and null both reach FingerprintField as null, which stands for no selection.
   */
  selectedVoiceFingerprint?: VoiceFingerprint | null;
  /**
   * Null until something is chosen; DeviceFields then proposes one as soon as a device is listed.
   */
  selectedInputDeviceId: string | null;
  selectedOutputDeviceId: string | null;
  /** Devices are offered when both are given. */
  onInputDeviceChange?(deviceId: string): void;
  onOutputDeviceChange?(deviceId: string): void;
  onCallerLanguageChange(language: Language): void;
  onCalleeLanguageChange(language: Language): void;
  onCallerVoiceGenderChange(gender: string): void;
  /** Fingerprints are offered when it is given. */
  onVoiceFingerprintChange?(fingerprint: VoiceFingerprint | null): void;
  onConfirm(): void;
  /** Also calls off what is being placed. */
  onCancel(): void;
}

/** Before a call with one person: who speaks what, and with which devices. */
export function CallSetupModal(props: CallSetupModalProps) {
  const { visible, callerLanguage, calleeLanguage } = props;
  // Returning early is fine here because this component calls no hooks; those of OpenModal run
  // only while it is mounted.
  if (!visible || !callerLanguage || !calleeLanguage) return null;
  // The languages come after the spread so that the checked, defined values replace the optional
  // ones for the compiler.
  return <OpenModal {...props} callerLanguage={callerLanguage} calleeLanguage={calleeLanguage} />;
}

function OpenModal(
  props: CallSetupModalProps & { callerLanguage: Language; calleeLanguage: Language },
) {
  const { username, callerLanguage, calleeLanguage, languages, isVideoCall, onCancel } = props;
  const { isInitiatingCall, onInputDeviceChange, onOutputDeviceChange } = props;
  const { t } = useTranslation();
  // Compared by code, not by object: Spanish with Spanish gives the direct badge, Spanish with
  // French the translation badge. Nothing else in the dialog depends on it.
  const isTranslated = callerLanguage.code !== calleeLanguage.code;
  // Also names the confirming button, which shows nothing but an icon, so assistive technology and
  // the tooltip say who is called.
  const title = t(isVideoCall ? 'call.videoCallTo' : 'call.callTo', { name: username });

  return (
    <Dialog
      title={title}
      className="call-setup"
      onClose={onCancel}
      actions={
        <>
          <Badge variant={isTranslated ? 'translation' : 'direct'}>
            {t(isTranslated ? 'call.translationEnabled' : 'call.translationDisabled')}
          </Badge>
          <Button variant="outline" onClick={onCancel}>
            {t('common.cancel')}
          </Button>
          <Button
            variant="primary"
            className="call-setup-confirm"
            aria-label={title}
            title={title}
            isLoading={isInitiatingCall}
            onClick={props.onConfirm}
          >
            {isVideoCall ? <Video size={18} /> : <Phone size={18} />}
          </Button>
        </>
      }
    >
      {props.onVoiceFingerprintChange && (
        <FingerprintField
          selectedFingerprint={props.selectedVoiceFingerprint ?? null}
          onChange={props.onVoiceFingerprintChange}
          onLeave={onCancel}
        />
      )}
      {onInputDeviceChange && onOutputDeviceChange && (
        <DeviceFields
          inputDeviceId={props.selectedInputDeviceId}
          outputDeviceId={props.selectedOutputDeviceId}
          onInputDeviceChange={onInputDeviceChange}
          onOutputDeviceChange={onOutputDeviceChange}
        />
      )}
      <div className="call-setup-languages">
        <LanguageField
          label={t('main.callLanguage.yourLanguage')}
          language={callerLanguage}
          languages={languages}
          onChange={props.onCallerLanguageChange}
        >
          <Segments
            label={t('call.panelSettings.voice')}
            value={props.callerVoiceGender}
            onChange={props.onCallerVoiceGenderChange}
            options={[
              { value: 'male', label: '♂️' },
              { value: 'female', label: '♀️' },
            ]}
          />
        </LanguageField>
        <ArrowRight size={16} className="call-setup-arrow" />
        <LanguageField
          label={t('main.callLanguage.theirLanguage')}
          language={calleeLanguage}
          languages={languages}
          onChange={props.onCalleeLanguageChange}
        />
      </div>
    </Dialog>
  );
}

function LanguageField(props: {
  label: string;
  language: Language;
  languages: readonly Language[];
  onChange(language: Language): void;
  /**
   * Stands beside the label. The caller's field puts the voice choice there, the other field
   * leaves it empty.
   */
  children?: React.ReactNode;
}) {
  const { label, language, languages, onChange, children } = props;
  const { t } = useTranslation();
  // Each field has its own flag, so opening one picker leaves the other closed.
  const [isPickerOpen, setIsPickerOpen] = useState(false);
  return (
    <div className="call-setup-field">
      <div className="call-setup-heading">
        <span>{label}</span>
        {children}
      </div>
      <button
        type="button"
        className="call-setup-choice"
        aria-label={t('common.labelAndValue', { label, value: language.name })}
        onClick={() => setIsPickerOpen(true)}
      >
        <bdi>{language.name}</bdi>
        <ChevronDown size={16} />
      </button>
      <LanguagePicker
        visible={isPickerOpen}
        onClose={() => setIsPickerOpen(false)}
        languages={languages}
        selectedLanguage={language}
        onSelect={onChange}
        title={label}
      />
    </div>
  );
}
