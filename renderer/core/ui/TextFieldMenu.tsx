import { ClipboardPaste, Copy, Scissors } from 'lucide-react';
import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { Menu, type MenuProps } from './Menu';

interface OpenMenu {
  field: HTMLElement;
  anchor: MenuProps['anchor'];
  canCopy: boolean;
  canChange: boolean;
}

/** Cuts, copies and pastes with the right mouse button, in every text field of the window. */
export function TextFieldMenu() {
  const { t } = useTranslation();
  const [menu, setMenu] = useState<OpenMenu | null>(null);

  useEffect(() => {
    const open = (event: MouseEvent) => {
      const [target] = event.composedPath();
      if (event.defaultPrevented || !isTextField(target)) return;
      event.preventDefault();
      const place = new DOMRect(event.clientX, event.clientY);
      setMenu({ ...stateOf(target), anchor: { getBoundingClientRect: () => place } });
    };
    document.addEventListener('contextmenu', open);
    return () => document.removeEventListener('contextmenu', open);
  }, []);

  if (!menu) return null;
  const { field, anchor, canCopy, canChange } = menu;
  const edit = (command: 'cut' | 'copy' | 'paste') => () => {
    // The menu has taken the focus; the field has kept what was selected in it.
    field.focus();
    document.execCommand(command);
  };
  return createPortal(
    <Menu
      label={t('common.options')}
      anchor={anchor}
      align="start"
      onClose={() => setMenu(null)}
      entries={[
        {
          label: t('common.cut'),
          icon: <Scissors size={16} />,
          onSelect: edit('cut'),
          disabled: !canCopy || !canChange,
        },
        {
          label: t('chat.copy'),
          icon: <Copy size={16} />,
          onSelect: edit('copy'),
          disabled: !canCopy,
        },
        {
          label: t('common.paste'),
          icon: <ClipboardPaste size={16} />,
          onSelect: edit('paste'),
          disabled: !canChange,
        },
      ]}
    />,
    // Beside an open dialog nothing can be pressed.
    field.closest('dialog') ?? document.body,
  );
}

type TextField = HTMLInputElement | HTMLTextAreaElement;

const WITHOUT_TEXT = ['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'submit'];

function isTextField(target: EventTarget | undefined): target is TextField {
  return (
    target instanceof HTMLTextAreaElement ||
    (target instanceof HTMLInputElement && !WITHOUT_TEXT.includes(target.type))
  );
}

function stateOf(field: TextField): Omit<OpenMenu, 'anchor'> {
  // Fields for addresses and numbers don't tell what is selected in them.
  const hasSelection = field.selectionStart === null || field.selectionStart !== field.selectionEnd;
  return {
    field,
    canCopy: hasSelection && field.type !== 'password',
    canChange: !field.readOnly && !field.disabled,
  };
}
