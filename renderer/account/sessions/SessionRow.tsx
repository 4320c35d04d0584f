/*
 * Shows one session as a settings row with an icon, a title, details and a button that leaves the
 * closing to the parent. Title and details are lists that may have gaps; Parts drops the gaps and
 * joins the rest with dots.
 */
import { Globe, Laptop, MonitorSmartphone, Smartphone } from 'lucide-react';
import { Fragment, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { cachedDateTimeFormat } from '../../core/times';
import { Button, SettingRow } from '../../core/ui';
import type { SessionEntry } from './sessionsApi';

const ICONS = {
  escritorio: Laptop,
  android: Smartphone,
  iphone: Smartphone,
  web: Globe,
  otro: MonitorSmartphone,
};

export function SessionRow({ session, onClose }: { session: SessionEntry; onClose: () => void }) {
  const { t, i18n } = useTranslation();
  // The close buttons of all rows read the same, so this id ties each to the title of its device.
  const id = useId();
  const { clase, nombre, ip, creada, esLaDeAhora } = session;
  const Icon = ICONS[clase];
  const kind = t(`sesiones.device.${clase}`);
  const title = [nombre ?? kind, esLaDeAhora && t('sesiones.current')];
  // The kind moves here when a name has taken its place in the title: Pixel above, Android below.
  const details = [nombre && kind, ip, formatTime(creada, i18n.language)];
  return (
    <SettingRow
      icon={<Icon size={18} />}
      label={
        <span id={id}>
          <Parts>{title}</Parts>
        </span>
      }
      description={<Parts>{details}</Parts>}
    >
      {!esLaDeAhora && (
        <Button variant="outline" size="sm" aria-describedby={id} onClick={onClose}>
          {t('sesiones.close')}
        </Button>
      )}
    </SettingRow>
  );
}

/** Those that are present, in the same order in every language. */
function Parts({ children }: { children: (string | false | undefined)[] }) {
  // Filtering comes before numbering, so the first part shown never gets a leading dot.
  return children.filter(Boolean).map((part, place) => (
    <Fragment key={String(part)}>
      {place > 0 && ' · '}
      <bdi>{part}</bdi>
    </Fragment>
  ));
}

/** Nothing for what does not read as a time. */
function formatTime(text: string | undefined, language: string): string | undefined {
  const time = new Date(text ?? '');
  // format would throw a RangeError for an invalid date.
  if (Number.isNaN(time.getTime())) return undefined;
  return cachedDateTimeFormat(language, { dateStyle: 'medium', timeStyle: 'short' }).format(time);
}
