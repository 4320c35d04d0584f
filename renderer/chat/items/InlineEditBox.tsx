import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../core/ui';
import { EmojiPicker } from '../helpers';
import { focusEnd, insertAtCaret } from '../helpers/textField';
import './InlineEditBox.css';

export interface InlineEditBoxProps {
  text: string;
  onChange: (text: string) => void;
  onSave: () => void;
  onCancel: () => void;
}

/** Takes a message's place while it is being corrected. */
export function InlineEditBox({ text, onChange, onSave, onCancel }: InlineEditBoxProps) {
  const { t } = useTranslation();
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => focusEnd(field.current), []);

  return (
    <div className="inline-edit">
      <textarea
        ref={field}
        className="inline-edit-field"
        dir="auto"
        rows={2}
        enterKeyHint="done"
        aria-label={t('call.chat.edit')}
        value={text}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => {
          if (event.key === 'Escape') onCancel();
          if (event.key !== 'Enter' || event.shiftKey) return;
          event.preventDefault();
          onSave();
        }}
      />
      <div className="inline-edit-actions">
        <EmojiPicker
          alElegir={(emoji) => {
            onChange(insertAtCaret(field.current, text, emoji));
            requestAnimationFrame(() => field.current?.focus());
          }}
        />
        <Button variant="ghost" size="sm" onClick={onCancel}>
          {t('common.cancel')}
        </Button>
        <Button variant="primary" size="sm" onClick={onSave}>
          {t('common.save')}
        </Button>
      </div>
    </div>
  );
}
