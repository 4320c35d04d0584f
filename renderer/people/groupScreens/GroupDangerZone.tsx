import { LogOut, Trash2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Card, SettingRow } from '../../core/ui';
import './GroupDangerZone.css';

interface GroupDangerZoneProps {
  isAdmin: boolean;
  onLeave: () => void;
  onDelete: () => void;
}

export function GroupDangerZone({ isAdmin, onLeave, onDelete }: GroupDangerZoneProps) {
  const { t } = useTranslation();
  return (
    <Card className="group-danger">
      <SettingRow
        icon={<LogOut size={18} />}
        label={t('groupDetails.leaveGroup')}
        onClick={onLeave}
      />
      {isAdmin && (
        <SettingRow
          icon={<Trash2 size={18} />}
          label={t('groupDetails.deleteGroup')}
          onClick={onDelete}
        />
      )}
    </Card>
  );
}
