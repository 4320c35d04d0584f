import { Delete } from 'lucide-react';
import { type ChangeEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  appendDialKey,
  caretForDialCount,
  dialCountBefore,
  dialPadKeys,
  groupDigits,
  holdsMoreThanNumber,
  normalizeDialInput,
} from '../../core/phoneNumbers';
import { Button, IconButton } from '../../core/ui';
import { CountryPicker } from '../CountryPicker';
import './Dialler.css';

export interface DiallerProps {
  country: string;
  /** Digits, or a "+" and digits. */
  dialed: string;
  onCountry: (country: string) => void;
  onDialed: (dialed: string) => void;
  onSubmit: () => void;
  disabled?: boolean;
  invalid?: boolean;
}

const KEYS = dialPadKeys.filter(([key]) => /\d/.test(key));
const HINT_ID = 'dialler-hint';

/** A field for the digits of a telephone number, with the keys of a telephone. */
export function Dialler(props: DiallerProps) {
  const { country, dialed, onCountry, onDialed, onSubmit, disabled, invalid } = props;
  const { t } = useTranslation();
  const field = useRef<HTMLInputElement>(null);
  const [isRefused, setIsRefused] = useState(false);
  const isInvalid = invalid || isRefused;
  const isTouched = useRef(false);
  const touch = () => {
    isTouched.current = true;
  };

  // Who comes here wants to dial, but may be writing elsewhere by the time that it is possible.
  useEffect(() => {
    const isWriting = document.activeElement?.matches('input, textarea, select');
    if (!disabled && !isWriting) field.current?.focus();
  }, [disabled]);

  const take = (after: { dialed: string; country: string }) => {
    if (after.country !== country) onCountry(after.country);
    onDialed(after.dialed);
  };

  const edit = ({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) => {
    const { value, selectionStart } = target;
    const count = dialCountBefore(value, selectionStart ?? value.length);
    const { inputType = '' } = nativeEvent as InputEvent;
    // Who types a letter sees that nothing comes of it.
    const isNoNumber = inputType !== 'insertText' && holdsMoreThanNumber(value);
    setIsRefused(isNoNumber);
    if (isNoNumber) {
      target.value = groupDigits(dialed);
      return;
    }
    const isForward = /^delete.*Forward$/.test(inputType);
    const after = normalizeDialInput(value, dialed, country, count, isForward);
    // Whatever went before the caret moves it: a calling code, or the digit beside a deleted blank.
    const kept = dialCountBefore(value, value.length) - after.dialed.length;
    const caret = isForward && after.country === country ? count : Math.max(0, count - kept);
    const shown = groupDigits(after.dialed);
    // At once: a caret that is put back only after the next drawing has jumped to the end before.
    target.value = shown;
    const place = caretForDialCount(shown, caret);
    target.setSelectionRange(place, place);
    take(after);
  };

  const press = (digits: string) => {
    take(normalizeDialInput(groupDigits(digits), dialed, country));
    field.current?.focus();
  };

  return (
    // biome-ignore lint/a11y: hears of what is pressed inside.
    <div className="dialler" onInput={touch} onClick={touch}>
      <div className="dialler-field" data-invalid={isInvalid || undefined}>
        <CountryPicker country={country} onChange={onCountry} disabled={disabled} />
        <input
          ref={field}
          type="tel"
          dir="ltr"
          autoComplete="off"
          aria-label={t('phoneNumbers.call.to')}
          aria-invalid={isInvalid || undefined}
          aria-describedby={isInvalid ? HINT_ID : undefined}
          placeholder={t('phoneNumbers.call.dialHint')}
          disabled={disabled}
          value={groupDigits(dialed)}
          onChange={edit}
          // After a call the number is still here, and the key may have been meant for hanging up.
          onKeyDown={({ key }) => key === 'Enter' && isTouched.current && onSubmit()}
        />
        <IconButton
          data-steps
          label={t('phoneNumbers.call.delete')}
          disabled={disabled || dialed === ''}
          onClick={() => {
            onDialed(dialed.slice(0, -1));
            field.current?.focus();
          }}
        >
          <Delete size={20} />
        </IconButton>
      </div>
      {isInvalid && (
        <p id={HINT_ID} className="dialler-hint" role="alert">
          {t('phoneNumbers.phoneFormat')}
        </p>
      )}
      <fieldset className="dialler-keys" data-steps aria-label={t('phoneNumbers.call.keypad')}>
        {KEYS.map(([key, letters]) => (
          <Button
            key={key}
            variant="ghost"
            aria-label={key}
            disabled={disabled}
            onClick={() => press(appendDialKey(dialed, key))}
          >
            <span>{key}</span>
            {key !== '0' && <small>{letters}</small>}
          </Button>
        ))}
      </fieldset>
    </div>
  );
}
