import type { ParseKeys } from 'i18next';
import { CircleCheck, CircleX, Download, type LucideIcon, X } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type {
  DownloadProgress,
  ReleaseInfo,
  UpdateFailureReason,
  UpdateStatus,
} from '../../../bridge';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { formatFileSize, wait } from '../../core/helpers';
import { logger } from '../../core/log';
import { Button, type ButtonLook, IconButton } from '../../core/ui';
import './UpdateNotification.css';

const VERSION_RETRY_MS = 2000;

type ShownStatus = Exclude<UpdateStatus['status'], 'checking' | 'not-available'>;

interface Look {
  Icon: LucideIcon;
  title: ParseKeys;
  action?: { label: ParseKeys; look: ButtonLook['variant']; run: () => Promise<unknown> };
  canWait?: boolean;
}

const REASONS: Record<UpdateFailureReason, ParseKeys> = {
  offline: 'auth.errors.connection',
  'disk-full': 'errors.diskFull',
  damaged: 'updates.damaged',
  unusable: 'updates.unusable',
};

const LOOKS: Record<ShownStatus, Look> = {
  available: {
    Icon: Download,
    title: 'updates.available',
    action: {
      label: 'updates.download',
      look: 'primary',
      run: () => desktopApi.updater.downloadUpdate(),
    },
    canWait: true,
  },
  downloading: { Icon: Download, title: 'updates.downloading' },
  downloaded: {
    Icon: CircleCheck,
    title: 'updates.ready',
    action: {
      label: 'updates.restartNow',
      look: 'primary',
      run: () => desktopApi.updater.installUpdate(),
    },
    canWait: true,
  },
  error: {
    Icon: CircleX,
    title: 'updates.error',
    action: {
      label: 'updates.retry',
      look: 'outline',
      run: () => desktopApi.updater.checkForUpdates(),
    },
  },
};

/** Tells of a new version of the application, and lets the person decide when to take it. */
export function UpdateNotification() {
  const { t } = useTranslation();
  const titleId = useId();
  const [status, setStatus] = useState<UpdateStatus>();
  const [isDismissed, setIsDismissed] = useState(false);
  /** Nobody has to hear of a check that found no way to the service, and comes again by itself. */
  const [isExpected, setIsExpected] = useState(false);
  const version = useRunningVersion();

  useEffect(() => {
    if (!hasDesktop()) return;
    return desktopApi.updater.onUpdateStatus((latest) => {
      logger.general.info('[UpdateNotification] Status:', latest);
      setStatus(latest);
      if (latest.status === 'available' || latest.status === 'downloaded') {
        setIsDismissed(false);
        setIsExpected(true);
      } else if (latest.status === 'not-available') setIsExpected(false);
    });
  }, []);

  if (!status || isDismissed) return null;
  if (status.status === 'checking' || status.status === 'not-available') return null;
  if (status.status === 'error' && !isExpected) return null;
  const { Icon, title, action, canWait } = LOOKS[status.status];
  const dismiss = () => setIsDismissed(true);
  return (
    <section className="update-card" aria-labelledby={titleId}>
      <header className={`update-heading update-${status.status}`}>
        <Icon size={20} />
        <h2 id={titleId}>{t(title)}</h2>
        <IconButton label={t('common.close')} onClick={dismiss}>
          <X size={16} />
        </IconButton>
      </header>
      {'info' in status && status.info && <Release info={status.info} running={version} />}
      {'progress' in status && status.progress && <Progress {...status.progress} />}
      {'reason' in status && status.reason && (
        <p className="update-failure">{t(REASONS[status.reason])}</p>
      )}
      {(action || canWait) && (
        <div className="update-actions">
          {action && (
            <Button size="sm" variant={action.look} onClick={() => void action.run()}>
              {t(action.label)}
            </Button>
          )}
          {canWait && (
            <Button size="sm" variant="ghost" onClick={dismiss}>
              {t('updates.later')}
            </Button>
          )}
        </div>
      )}
    </section>
  );
}

function Release({ info, running }: { info: ReleaseInfo; running: string }) {
  const { t } = useTranslation();
  const { version, releaseNotes: notes } = info;
  return (
    <>
      <p className="update-version">
        {t('updates.version', { version })}
        {running && ` ${t('updates.current', { current: running })}`}
      </p>
      {typeof notes === 'string' && notes && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to scroll it.
        <div className="update-notes" tabIndex={0}>
          {notes}
        </div>
      )}
    </>
  );
}

function Progress({ percent, transferred, total, bytesPerSecond }: DownloadProgress) {
  const { t } = useTranslation();
  const percentText = `${percent.toFixed(0)}%`;
  return (
    <div className="update-progress">
      <progress aria-label={t('updates.downloading')} value={percent} max={100} />
      <span>{percentText}</span>
      <span>{`${formatBytes(transferred)} / ${formatBytes(total)}`}</span>
      <span>{`${formatBytes(bytesPerSecond)}/s`}</span>
    </div>
  );
}

/** Empty until it is known. */
function useRunningVersion(): string {
  const [version, setVersion] = useState('');
  useEffect(() => {
    if (!hasDesktop()) return;
    const ask = () => desktopApi.updater.getVersion();
    const askAgain = () => wait(VERSION_RETRY_MS).then(ask);
    ask()
      .catch(askAgain)
      .then(setVersion, () => {});
  }, []);
  return version;
}

export function formatBytes(bytes: number): string {
  return formatFileSize(bytes, { decimals: 1, keepsZeros: true });
}
