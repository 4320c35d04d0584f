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

  const closeOn = useEffectEvent((event: Event) => {
    const opener = panel.current?.parentElement;
    if (event instanceof KeyboardEvent) {
      if (event.key === 'Escape') onClose();
    } else if (!opener?.contains(event.target as Node)) onClose();
  });
  useEffect(() => {
    const close = (event: Event) => closeOn(event);
    document.addEventListener('pointerdown', close);
    document.addEventListener('keydown', close);
    return () => {
      document.removeEventListener('pointerdown', close);
      document.removeEventListener('keydown', close);
    };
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
