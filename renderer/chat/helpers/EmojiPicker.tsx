import { Smile } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton, moveFocus } from '../../core/ui';
import { EMOJI_CATEGORIES } from './emojis';
import { addRecentEmoji, readRecentEmojis } from './recentEmojis';
import './EmojiPicker.css';

export interface EmojiPickerProps {
  alElegir: (emoji: string) => void;
  disabled?: boolean;
}

/** A button that opens the emojis beside a text field, which keeps the focus meanwhile. */
export function EmojiPicker({ alElegir, disabled = false }: EmojiPickerProps) {
  const { t } = useTranslation();
  const [isOpen, setOpen] = useState(false);
  const [category, setCategory] = useState<(typeof EMOJI_CATEGORIES)[number]>(EMOJI_CATEGORIES[0]);
  /** As they were when it was opened: what the next quick press is for must stay in its place. */
  const [recent, setRecent] = useState<string[]>([]);
  const picker = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const isShown = isOpen && !disabled;

  useEffect(() => {
    if (!isShown) return;
    const closeOutside = ({ target }: Event) => {
      if (!picker.current?.contains(target as Node)) setOpen(false);
    };
    const closeWithEscape = (event: globalThis.KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      if (picker.current?.contains(document.activeElement)) button.current?.focus();
      setOpen(false);
    };
    document.addEventListener('mousedown', closeOutside, true);
    document.addEventListener('keydown', closeWithEscape, true);
    return () => {
      document.removeEventListener('mousedown', closeOutside, true);
      document.removeEventListener('keydown', closeWithEscape, true);
    };
  }, [isShown]);

  const choose = (emoji: string) => {
    alElegir(emoji);
    addRecentEmoji(emoji);
  };

  return (
    <div ref={picker} className="emoji-picker">
      <IconButton
        ref={button}
        label={t('emoji.open')}
        aria-expanded={isShown}
        disabled={disabled}
        onMouseDown={keepFocus}
        onClick={() => {
          setRecent(readRecentEmojis());
          setOpen(!isOpen);
        }}
      >
        <Smile size={18} />
      </IconButton>
      {isShown && (
        <div
          ref={liftAbove}
          popover={CAN_STAND_BESIDE ? 'manual' : undefined}
          role="dialog"
          aria-label={t('emoji.open')}
          className="emoji-panel"
          data-steps
        >
          {recent.length > 0 && (
            <>
              <h3 className="emoji-title">{t('emoji.recent')}</h3>
              <EmojiGrid emojis={recent} onChoose={choose} />
            </>
          )}
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrows lead from tab to tab. */}
          <div
            className="emoji-tabs"
            onKeyDown={(event) => moveFocus(event, membersOf(event.currentTarget))}
          >
            {EMOJI_CATEGORIES.map((entry) => (
              <button
                key={entry.key}
                type="button"
                className="emoji-tab"
                title={t(entry.key)}
                aria-label={t(entry.key)}
                aria-pressed={entry === category}
                tabIndex={entry === category ? 0 : -1}
                {...onPress(() => setCategory(entry))}
              >
                {entry.tab}
              </button>
            ))}
          </div>
          <EmojiGrid key={category.key} emojis={category.emojis} onChoose={choose} />
        </div>
      )}
    </div>
  );
}

const COLUMNS = 8;

function EmojiGrid(props: { emojis: readonly string[]; onChoose: (emoji: string) => void }) {
  const move = (event: KeyboardEvent<HTMLElement>) => {
    const members = membersOf(event.currentTarget);
    const rows = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!rows) return moveFocus(event, members);
    event.preventDefault();
    members[members.indexOf(document.activeElement as HTMLElement) + rows * COLUMNS]?.focus();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrows lead from emoji to emoji.
    <div className="emoji-grid" onKeyDown={move}>
      {props.emojis.map((emoji, at) => (
        <button
          key={emoji}
          type="button"
          className="emoji"
          tabIndex={at === 0 ? 0 : -1}
          {...onPress(() => props.onChoose(emoji))}
        >
          {emoji}
        </button>
      ))}
    </div>
  );
}

/** The mouse acts as it goes down, and leaves the focus in the text field; a key comes as a click. */
function onPress(act: () => void) {
  return {
    onMouseDown(event: MouseEvent) {
      keepFocus(event);
      if (event.button === 0) act();
    },
    onClick(event: MouseEvent) {
      if (event.detail === 0) act();
    },
  };
}

function keepFocus(event: MouseEvent): void {
  event.preventDefault();
}

/** Elsewhere a lifted panel would stand above the window. */
const CAN_STAND_BESIDE = globalThis.CSS?.supports?.('position-area: top') ?? false;

/** Above all that would cut it off, beside the button. A browser that can't draws it in its place. */
function liftAbove(panel: HTMLElement | null): void {
  if (!CAN_STAND_BESIDE || !panel?.parentElement) return;
  panel.showPopover?.({ source: panel.parentElement });
}

function membersOf(group: HTMLElement): HTMLElement[] {
  return [...group.children] as HTMLElement[];
}
