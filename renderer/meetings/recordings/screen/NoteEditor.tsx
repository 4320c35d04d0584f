import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button, Input } from '../../../core/ui';

const MAX_LENGTH = 200;

interface NoteEditorProps {
  note: string;
  onSave(text: string): void;
  onClose(): void;
}

/** One line on what the meeting was about. */
export function NoteEditor({ note, onSave, onClose }: NoteEditorProps) {
  const { t } = useTranslation();
  const [text, setText] = useState(note);
  const save = (event: FormEvent) => {
    event.preventDefault();
    onSave(text);
  };
  return (
    <form className="recording-row-note-editor" onSubmit={save}>
      <Input
        autoFocus
        aria-label={t('actas.list.notePlaceholder')}
        placeholder={t('actas.list.notePlaceholder')}
        maxLength={MAX_LENGTH}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => event.key === 'Escape' && onClose()}
      />
      <Button type="submit" variant="outline" size="sm">
        {t('common.save')}
      </Button>
      <Button variant="ghost" size="sm" onClick={onClose}>
        {t('actas.confirm.cancel')}
      </Button>
    </form>
  );
}
