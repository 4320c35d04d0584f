import { Segments } from './Segments';
import './VoiceGenderPicker.css';

export type VoiceGender = 'male' | 'female';

export interface VoiceGenderPickerProps {
  label: string;
  hint: string;
  /** Absent until the person has chosen one. */
  value: VoiceGender | undefined;
  onChange: (id: VoiceGender) => void;
  maleLabel: string;
  femaleLabel: string;
}

/** With which kind of voice a person is translated. */
export function VoiceGenderPicker(props: VoiceGenderPickerProps) {
  const { label, hint, value, onChange, maleLabel, femaleLabel } = props;
  return (
    <div className="voice-gender-picker">
      <p>{label}</p>
      <Segments
        label={label}
        value={value}
        onChange={onChange}
        options={[
          { value: 'male', label: maleLabel },
          { value: 'female', label: femaleLabel },
        ]}
      />
      <p>{hint}</p>
    </div>
  );
}
