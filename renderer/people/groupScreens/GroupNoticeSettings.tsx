import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { GroupRow } from '../../../bridge';
import { logger } from '../../core/log';
import { Card, SettingRow, Switch, showAlert } from '../../core/ui';
import { GroupsDB } from '../../store';

const SETTINGS = [
  {
    column: 'show_member_left',
    label: 'groupDetails.memberLeft',
    description: 'groupDetails.memberLeftDescription',
  },
  {
    column: 'show_member_removed',
    label: 'groupDetails.memberRemoved',
    description: 'groupDetails.memberRemovedDescription',
  },
  {
    column: 'show_member_added',
    label: 'groupDetails.memberAdded',
    description: 'groupDetails.memberAddedDescription',
  },
] as const;

type Column = (typeof SETTINGS)[number]['column'];

/** Which changes among the members the chat mentions on this computer. */
export function GroupNoticeSettings({ group }: { group: GroupRow }) {
  const { t } = useTranslation();
  const [isShown, toggle] = useGroupNoticeToggles(group);
  return (
    <Card heading={t('groupDetails.settings')}>
      {SETTINGS.map(({ column, label, description }) => (
        <SettingRow
          key={column}
          label={t(label)}
          description={t(description)}
          control={
            <Switch
              label={t(label)}
              checked={isShown[column]}
              onChange={(isOn) => toggle(column, isOn)}
            />
          }
        />
      ))}
    </Card>
  );
}

/** Shows each change at once, and takes it back when it can't be stored. */
function useGroupNoticeToggles(group: GroupRow) {
  const { t } = useTranslation();
  const [isShown, setIsShown] = useState<Record<Column, boolean>>({
    show_member_left: group.show_member_left !== 0,
    show_member_removed: group.show_member_removed !== 0,
    show_member_added: group.show_member_added !== 0,
  });

  async function toggle(column: Column, isOn: boolean): Promise<void> {
    const show = (value: boolean) => setIsShown((shown) => ({ ...shown, [column]: value }));
    show(isOn);
    try {
      await GroupsDB.getInstance().updateGroup(group.id, { [column]: isOn ? 1 : 0 });
      logger.messaging.log(`[GroupDetails] ${column} actualizado a`, isOn);
    } catch (error) {
      logger.messaging.error('[GroupDetails] Error actualizando configuracion:', error);
      show(!isOn);
      showAlert(t('groupDetails.errorUpdatingSettings'));
    }
  }

  return [isShown, toggle] as const;
}
