import { type ComponentProps, useLayoutEffect, useRef } from 'react';
import { moveFocus } from '../../core/ui';

/** A list whose buttons are one stop of the Tab key; the arrows lead from one to the next. */
export function ArrowList(props: ComponentProps<'ul'>) {
  const list = useRef<HTMLUListElement>(null);
  /** The button that had the focus last. */
  const latest = useRef<{ button?: HTMLElement; place: number }>({ place: 0 });
  const buttons = () => [...(list.current?.querySelectorAll('button') ?? [])];

  function keepOneStop(): void {
    const all = buttons();
    const { button, place } = latest.current;
    const stop = all.find((one) => one === button) ?? all[Math.min(place, all.length - 1)];
    for (const one of all) one.tabIndex = one === stop ? 0 : -1;
    // What somebody just used may be gone with what it did.
    if (button && button !== stop && document.activeElement === document.body) stop?.focus();
  }
  useLayoutEffect(keepOneStop);

  return (
    <ul
      {...props}
      ref={list}
      onFocus={() => {
        const all = buttons();
        const place = all.indexOf(document.activeElement as HTMLButtonElement);
        latest.current = { button: all[place], place };
        keepOneStop();
      }}
      onKeyDown={(event) => moveFocus(event, buttons())}
    />
  );
}
