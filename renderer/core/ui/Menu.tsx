import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { moveFocus } from './arrowKeys';
import { classNames } from './classNames';
import { IconButton, type IconButtonProps } from './IconButton';
import { useFocusReturn } from './useFocusReturn';
import { useTopLayer } from './useTopLayer';
import './Menu.css';

export interface MenuEntry {
  label: string;
  icon?: ReactNode;
  onSelect: () => void;
  /** Stands last. */
  destructive?: boolean;
  disabled?: boolean;
}

export interface MenuPanelProps {
  label: string;
  className?: string;
  children: ReactNode;
  /** What opened it: the menu stands below, or above where there is more room. */
  anchor: Pick<Element, 'getBoundingClientRect'>;
  /** Which edge of the anchor it keeps to. */
  align?: 'start' | 'end';
  onClose: () => void;
}

export interface MenuProps extends Omit<MenuPanelProps, 'children' | 'className'> {
  entries: readonly MenuEntry[];
}

/** Open as long as it is there. Every choice and every click beside it closes it. */
export function Menu({ entries, ...panel }: MenuProps) {
  return (
    <MenuPanel {...panel}>
      {entries.map(({ label: name, icon, onSelect, destructive, disabled }) => (
        <button
          key={name}
          type="button"
          role="menuitem"
          tabIndex={-1}
          disabled={disabled}
          className={classNames('menu-entry', destructive && 'menu-entry-destructive')}
          onClick={() => {
            panel.onClose();
            onSelect();
          }}
        >
          {icon}
          <span>{name}</span>
        </button>
      ))}
    </MenuPanel>
  );
}

/** The frame of a menu, for entries of another kind: buttons, among which the arrows lead. */
export function MenuPanel(props: MenuPanelProps) {
  const { label, className, children, anchor, align = 'end', onClose } = props;
  const layer = useTopLayer<HTMLDivElement>();
  const menu = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const element = menu.current;
    if (!element) return;
    const { left, top } = placeMenu(anchor.getBoundingClientRect(), element, align);
    Object.assign(element.style, { left: `${left}px`, top: `${top}px` });
  }, [anchor, align]);

  useFocusReturn(menu);
  useLayoutEffect(() => entriesOf(menu.current)[0]?.focus(), []);

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Escape' || event.key === 'Tab') {
      event.preventDefault();
      onClose();
    } else {
      moveFocus(event, entriesOf(menu.current));
    }
    event.stopPropagation();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does what a click on the layer does.
    <div
      ref={layer}
      popover="manual"
      className="menu-layer"
      aria-live="off"
      onKeyDown={onKeyDown}
      onClick={(event) => {
        event.stopPropagation();
        if (event.target === event.currentTarget) onClose();
      }}
    >
      <div ref={menu} role="menu" aria-label={label} className={classNames('menu', className)}>
        {children}
      </div>
    </div>
  );
}

export interface MenuButtonProps
  extends Omit<IconButtonProps, 'onClick'>,
    Pick<MenuProps, 'entries' | 'align'> {}

/** An icon that opens a menu. */
export function MenuButton({ entries, align, label, ...rest }: MenuButtonProps) {
  const [anchor, setAnchor] = useState<Element | null>(null);
  return (
    <>
      <IconButton
        {...rest}
        label={label}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        onClick={(event) => {
          event.stopPropagation();
          setAnchor(event.currentTarget);
        }}
      />
      {anchor && (
        <Menu
          label={label}
          entries={entries}
          anchor={anchor}
          align={align}
          onClose={() => setAnchor(null)}
        />
      )}
    </>
  );
}

const GAP = 4;
const MARGIN = 8;

function placeMenu(
  anchor: DOMRect,
  { offsetWidth: width, offsetHeight: height }: HTMLElement,
  align: 'start' | 'end',
): { left: number; top: number } {
  const left = align === 'start' ? anchor.left : anchor.right - width;
  const below = anchor.bottom + GAP;
  const above = anchor.top - GAP - height;
  const fitsBelow = below + height + MARGIN <= innerHeight;
  return {
    left: clamp(left, innerWidth - width - MARGIN),
    top: clamp(fitsBelow || above < MARGIN ? below : above, innerHeight - height - MARGIN),
  };
}

/** Inside the window; in one that is too small, the menu's beginning counts. */
function clamp(position: number, last: number): number {
  return Math.max(MARGIN, Math.min(position, last));
}

function entriesOf(menu: HTMLElement | null): HTMLElement[] {
  return Array.from(menu?.querySelectorAll<HTMLElement>('button:not([disabled])') ?? []);
}
