/*
 * Turns the offered languages into entries of a PickerDialog, which reports the choice through
 * onSelect and then closes.
 */
import type { Language } from '../../core/constants';
import { PickerDialog } from './PickerDialog';

export interface LanguagePickerProps {
  visible: boolean;
  onClose(): void;
  languages: readonly Language[];
  selectedLanguage: Language;
  onSelect(language: Language): void;
  title: string;
}

export function LanguagePicker(props: LanguagePickerProps) {
  const { visible, languages, selectedLanguage, onSelect, title, onClose } = props;
  if (!visible) return null;
  // The code serves as key and marks the current entry, so codes have to be unique in the list.
  const entries = languages.map((language) => ({
    key: language.code,
    label: <bdi>{language.name}</bdi>,
    isChosen: language.code === selectedLanguage.code,
    onChoose: () => onSelect(language),
  }));
  return <PickerDialog title={title} entries={entries} onClose={onClose} />;
}
