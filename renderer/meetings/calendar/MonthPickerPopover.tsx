import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MeetingRecord } from '../../core/meetings';
import { useFocusReturn } from '../../core/ui';
import { MonthPicker } from './MonthPicker';

interface MonthPickerPopoverProps {
  selectedDate: number;
  meetings: MeetingRecord[];
  onSelectDate(day: number): void;
  onClose(): void;
}

/** Under the button that opens it; a press on that one closes it, too. */
export function MonthPickerPopover(props: MonthPickerPopoverProps) {
  const { selectedDate, meetings, onSelectDate, onClose } = props;
  const { t } = useTranslation();
  const [visibleMonth, setVisibleMonth] = useState(selectedDate);
  const panel = useRef<HTMLDivElement>(null);
  useFocusReturn(panel);
  useLayoutEffect(
    () => panel.current?.querySelector<HTMLElement>('[aria-pressed=true]')?.focus(),
    [],
  );
  const closeOnEscape = useEffectEvent(({ key }: KeyboardEvent) => key === 'Escape' && onClose());
  const closeAside = useEffectEvent((event: MouseEvent) => {
    const opener = panel.current?.parentElement;
    if (opener?.contains(event.target as Node)) return;
    // The press does nothing else. Enter, on a button elsewhere, is no press and has no `detail`.
    if (event.type === 'pointerdown' || event.detail > 0) event.stopPropagation();
    if (event.type !== 'pointerdown') onClose();
  });
  useEffect(() => {
    const opened = new AbortController();
    const options = { capture: true, signal: opened.signal };
    document.addEventListener('keydown', (event) => closeOnEscape(event), options);
    for (const press of ['pointerdown', 'click', 'contextmenu'] as const) {
      document.addEventListener(press, (event) => closeAside(event), options);
    }
    return () => opened.abort();
  }, []);

  return (
    <div
      ref={panel}
      role="dialog"
      aria-label={t('meetings.calendar.pickDay')}
      className="month-popover"
    >
      <MonthPicker
        visibleMonth={visibleMonth}
        selectedDate={selectedDate}
        meetings={meetings}
        onSelectDate={(day) => {
          onSelectDate(day);
          onClose();
        }}
        onChangeMonth={setVisibleMonth}
      />
    </div>
  );
}
