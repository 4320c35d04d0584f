/*
 * Draws a list of choices as buttons in a dialog and marks the current one. It knows nothing of
 * what is chosen: LanguagePicker and VoiceFingerprintPicker build the entries, and each entry
 * carries its own action.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button, Dialog } from '../../core/ui';
import './PickerDialog.css';

export interface PickerEntry {
  /**
   * React's key, so it must be unique among the entries.
   */
  key: string;
  label: ReactNode;
  isChosen: boolean;
  onChoose(): void;
}

/** One of a list, above the dialog that asks for it. Every choice closes it. */
export function PickerDialog(props: {
  title: string;
  entries: readonly PickerEntry[];
  onClose(): void;
}) {
  const { title, entries, onClose } = props;
  const { t } = useTranslation();
  return (
    <Dialog
      title={title}
      className="picker-dialog"
      onClose={onClose}
      actions={
        <Button variant="outline" onClick={onClose}>
          {t('common.close')}
        </Button>
      }
    >
      <ul>
        {entries.map(({ key, label, isChosen, onChoose }) => (
          <li key={key}>
            <button
              type="button"
              className="picker-entry"
              aria-pressed={isChosen}
              onClick={() => {
                // The choice is reported before the dialog closes, even when the entry was already
                // chosen.
                onChoose();
                onClose();
              }}
            >
              {label}
              {isChosen && <Check size={16} />}
            </button>
          </li>
        ))}
      </ul>
    </Dialog>
  );
}
