import { Ban, Bug, EyeOff, Laptop } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { Card, SettingRow, Switch } from '../../core/ui';
import { blocksService } from '../../people';

export function PrivacyCard() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const [isHidden, setIsHidden] = useHiddenMode();
  const areReportsSent = useErrorReportDestination();
  return (
    <Card heading={t('account.privacy')}>
      <SettingRow
        icon={<EyeOff size={18} />}
        label={t('bloqueos.hiddenTitle')}
        description={t('bloqueos.hiddenBody')}
        control={
          <Switch
            label={t('bloqueos.hiddenTitle')}
            checked={isHidden === true}
            disabled={isHidden === undefined}
            onChange={setIsHidden}
          />
        }
      />
      <SettingRow
        icon={<Laptop size={18} />}
        label={t('sesiones.title')}
        onClick={() => navigate('/account/sessions')}
      />
      <SettingRow
        icon={<Ban size={18} />}
        label={t('bloqueos.title')}
        onClick={() => navigate('/account/blocked')}
      />
      {areReportsSent && (
        <SettingRow
          icon={<Bug size={18} />}
          label={t('account.errorReports.title')}
          description={t('account.errorReports.description')}
        />
      )}
    </Card>
  );
}

/** Shows each change at once, and in the end what the service says. Undefined: not known. */
function useHiddenMode(): [boolean | undefined, (hidden: boolean) => Promise<void>] {
  const [isHidden, setIsHidden] = useState<boolean>();
  const wanted = useRef<boolean>(undefined);
  const isSaving = useRef(false);

  useEffect(() => {
    blocksService.estoyOculto().then((answer) => {
      if (wanted.current === undefined) setIsHidden(answer);
    });
  }, []);

  async function change(hidden: boolean): Promise<void> {
    wanted.current = hidden;
    setIsHidden(hidden);
    // Two requests at once could reach the service in the other order.
    if (isSaving.current) return;
    isSaving.current = true;
    let asked: boolean;
    let answer = isHidden;
    do {
      asked = wanted.current;
      // The service may have taken a change whose answer got lost.
      answer =
        (await blocksService.ponerOculto(asked)) ?? (await blocksService.estoyOculto()) ?? answer;
    } while (asked !== wanted.current);
    isSaving.current = false;
    setIsHidden(answer);
  }

  return [isHidden, change];
}

function useErrorReportDestination(): boolean {
  const [exists, setExists] = useState(false);
  useEffect(() => {
    if (!hasDesktop()) return;
    desktopApi.informesDeError.estado().then(
      ({ hayDondeMandarlos }) => setExists(hayDondeMandarlos),
      () => {},
    );
  }, []);
  return exists;
}
