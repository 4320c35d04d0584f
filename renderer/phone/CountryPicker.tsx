import { Check, ChevronDown } from 'lucide-react';
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { callingCodeOf, flagEmoji, searchCountries, useCountryNames } from '../core/phoneNumbers';
import { classNames } from '../core/ui';
import './CountryPicker.css';

interface CountryPickerProps {
  country: string;
  onChange: (country: string) => void;
  disabled?: boolean;
  /** The only ones that may be chosen. */
  only?: readonly string[];
}

/** Whose calling code a number is dialled with. */
export function CountryPicker({ country, onChange, disabled, only }: CountryPickerProps) {
  const { t } = useTranslation();
  const names = useCountryNames();
  const [isOpen, setIsOpen] = useState(false);
  const [search, setSearch] = useState('');
  const [active, setActive] = useState(0);
  const place = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const listId = useId();
  const find = (query: string) =>
    searchCountries(query, names).filter((code) => !only || only.includes(code));
  const found = isOpen ? find(search) : [];

  useEffect(() => {
    if (!isOpen) return;
    const closeBeside = ({ target }: MouseEvent) => {
      if (!place.current?.contains(target as Node)) setIsOpen(false);
    };
    document.addEventListener('mousedown', closeBeside);
    return () => document.removeEventListener('mousedown', closeBeside);
  }, [isOpen]);

  const close = () => {
    setIsOpen(false);
    setSearch('');
    button.current?.focus();
  };
  const pick = (code: string | undefined) => {
    if (!code) return;
    onChange(code);
    close();
  };
  const toggle = () => {
    setActive(Math.max(0, find(search).indexOf(country)));
    setIsOpen(!isOpen);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const keys: Record<string, () => void> = {
      Escape: close,
      Enter: () => pick(found[active]),
      ArrowDown: () => setActive(Math.min(active + 1, found.length - 1)),
      ArrowUp: () => setActive(Math.max(active - 1, 0)),
    };
    const act = keys[event.key];
    if (!act) return;
    event.preventDefault();
    event.stopPropagation();
    act();
  };

  return (
    <div ref={place} className="country-picker">
      <button
        ref={button}
        type="button"
        className="country-picker-button"
        aria-label={t('phoneNumbers.call.prefix')}
        aria-description={`${names(country)} +${callingCodeOf(country)}`}
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        disabled={disabled}
        onClick={toggle}
      >
        <span aria-hidden>{flagEmoji(country)}</span>
        <span dir="ltr">+{callingCodeOf(country)}</span>
        <ChevronDown size={12} />
      </button>
      {isOpen && (
        <div className="country-picker-panel">
          <input
            // biome-ignore lint/a11y/noAutofocus: whoever opens the list goes on with the keyboard.
            autoFocus
            role="combobox"
            className="input"
            dir="auto"
            aria-label={t('phoneNumbers.call.searchCountry')}
            aria-expanded
            aria-controls={listId}
            aria-activedescendant={found[active] && `${listId}-${found[active]}`}
            placeholder={t('phoneNumbers.call.searchCountry')}
            value={search}
            onChange={(event) => {
              setSearch(event.target.value);
              setActive(0);
            }}
            onKeyDown={onKeyDown}
          />
          <div id={listId} role="listbox" aria-label={t('phoneNumbers.call.prefix')}>
            {found.map((code, index) => (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the search field has the keys.
              // biome-ignore lint/a11y/useFocusableInteractive: the same.
              <div
                key={code}
                id={`${listId}-${code}`}
                ref={index === active ? keepInView : undefined}
                role="option"
                aria-selected={code === country}
                className={classNames('menu-entry', index === active && 'country-picker-active')}
                onMouseMove={() => setActive(index)}
                onClick={() => pick(code)}
              >
                <span aria-hidden>{flagEmoji(code)}</span>
                <span>{names(code)}</span>
                <span dir="ltr">+{callingCodeOf(code)}</span>
                {code === country && <Check size={14} />}
              </div>
            ))}
            {found.length === 0 && <p>{t('phoneNumbers.call.noCountry')}</p>}
          </div>
        </div>
      )}
    </div>
  );
}

function keepInView(entry: HTMLElement | null): void {
  entry?.scrollIntoView({ block: 'nearest' });
}
