import { type FormEvent, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { GroupRow } from '../../../bridge';
import { Button, Dialog, Input, TextArea } from '../../core/ui';
import './EditGroupInfoModal.css';

interface EditGroupInfoModalProps {
  group: GroupRow;
  /** Answers whether the group is so now. */
  onSave: (name: string, description: string) => Promise<boolean>;
  onClose: () => void;
}

export function EditGroupInfoModal({ group, onSave, onClose }: EditGroupInfoModalProps) {
  const { t } = useTranslation();
  const formId = useId();
  // What nobody touches here stays as it is, also when somebody else changes it meanwhile.
  const [typedName, setName] = useState<string>();
  const [typedDescription, setDescription] = useState<string>();
  const name = typedName ?? group.name;
  const description = typedDescription ?? group.description ?? '';
  const [isSaving, setIsSaving] = useState(false);

  async function save(event: FormEvent) {
    event.preventDefault();
    setIsSaving(true);
    const isSaved = await onSave(name, description);
    setIsSaving(false);
    if (isSaved) onClose();
  }

  return (
    <Dialog
      title={t('groupDetails.editInfo')}
      onClose={onClose}
      actions={
        <>
          <Button variant="outline" onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button type="submit" form={formId} variant="primary" isLoading={isSaving}>
            {t('common.save')}
          </Button>
        </>
      }
    >
      <form id={formId} className="edit-group" onSubmit={save}>
        <Input
          label={t('groupDetails.groupName')}
          placeholder={t('groupDetails.groupNamePlaceholder')}
          maxLength={50}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
        <TextArea
          label={t('groupDetails.description')}
          placeholder={t('groupDetails.descriptionPlaceholder')}
          maxLength={200}
          rows={4}
          value={description}
          onChange={(event) => setDescription(event.target.value)}
        />
      </form>
    </Dialog>
  );
}
