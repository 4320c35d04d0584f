import { Headphones, Mic } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { Language } from '../../core/constants';
import { Segments, Select, type SelectProps, type VoiceGender } from '../../core/ui';
import type { AudioDevice } from '../../rooms';
import { deviceLabelWithIndex } from './personConfig';

interface FieldProps<Value> {
  value: Value;
  onChange(value: Value): void;
}

export interface DeviceSelectProps extends FieldProps<string | null> {
  type: 'input' | 'output';
  /** All of the kind. */
  devices: readonly AudioDevice[];
  /** Those that the other person leaves. */
  availableDevices: readonly AudioDevice[];
}

export function DeviceSelect(props: DeviceSelectProps) {
  const { type, value, onChange, devices, availableDevices } = props;
  const { t } = useTranslation();
  const isInput = type === 'input';
  return (
    <Field
      icon={isInput ? <Mic size={16} /> : <Headphones size={16} />}
      label={t(isInput ? 'localTranslation.microphone' : 'localTranslation.headset')}
      options={[
        { value: '', label: t('localTranslation.select') },
        ...availableDevices.map((device) => ({
          value: device.deviceId,
          label: deviceLabelWithIndex(device, devices),
        })),
      ]}
      value={value ?? ''}
      onChange={onChange}
    />
  );
}

export interface LocalLanguageSelectProps extends FieldProps<Language | null> {
  availableLanguages: readonly Language[];
  otherLanguage: Language | null;
}

export function LocalLanguageSelect(props: LocalLanguageSelectProps) {
  const { value, onChange, availableLanguages, otherLanguage } = props;
  const { t } = useTranslation();
  return (
    <Field
      label={t('localTranslation.language')}
      options={[
        ...(value ? [] : [{ value: '', label: t('localTranslation.select') }]),
        ...availableLanguages.map(({ code, name }) => ({
          value: code,
          label: name,
          disabled: code === otherLanguage?.code,
        })),
      ]}
      disabled={availableLanguages.length === 0}
      value={value?.code ?? ''}
      onChange={(chosen) =>
        onChange(availableLanguages.find(({ code }) => code === chosen) ?? null)
      }
    />
  );
}

export function VoiceGenderToggle({ value, onChange }: FieldProps<VoiceGender>) {
  const { t } = useTranslation();
  const face = (sign: string, label: string) => (
    <span role="img" aria-label={label} title={label}>
      {sign}
    </span>
  );
  return (
    <div className="in-person-voice">
      <span aria-hidden dir="auto">
        {t('localTranslation.voice')}
      </span>
      <Segments
        label={t('localTranslation.voice')}
        value={value}
        onChange={onChange}
        options={[
          { value: 'male', label: face('👨', t('localTranslation.maleVoice')) },
          { value: 'female', label: face('👩', t('localTranslation.femaleVoice')) },
        ]}
      />
    </div>
  );
}

function Field({ icon, label, ...select }: SelectProps<string> & { icon?: ReactNode }) {
  return (
    <div className="in-person-field">
      <span aria-hidden>
        {icon}
        {label}
      </span>
      <Select label={label} {...select} />
    </div>
  );
}
