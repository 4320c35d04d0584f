import { useTranslation } from 'react-i18next';
import { classNames, Logo, Skeleton } from '../../core/ui';
import { readSidebarCollapsed } from '../frame';
import './StartupSkeleton.css';

const TABS = ['64%', '72%', '48%', '66%', '70%'];
const ROWS = ['52%', '38%', '60%', '44%', '56%', '48%'];

/** The frame in grey shapes, until there is something to show in it. */
export function StartupSkeleton() {
  const { t } = useTranslation();
  const isCollapsed = readSidebarCollapsed();
  return (
    <div className="app-frame" role="status" aria-busy="true" aria-label={t('common.loading')}>
      <div className="app-frame-title-bar" />
      <div className={classNames('sidebar', isCollapsed && 'sidebar-collapsed')}>
        <Person pictureSize={isCollapsed ? 32 : 48} nameWidth="52%" />
        <div className="startup-tabs">
          {TABS.map((width) => (
            <SkeletonBlock key={width} width={width} />
          ))}
        </div>
        {!isCollapsed &&
          ROWS.map((width) => <Person key={width} pictureSize={32} nameWidth={width} />)}
      </div>
      <div className="app-frame-sheet startup-pane">
        <Logo size={72} className="startup-logo" />
        <SkeletonBlock width={120} />
      </div>
    </div>
  );
}

function Person({ pictureSize, nameWidth }: { pictureSize: number; nameWidth: string }) {
  return (
    <div className="startup-person">
      <SkeletonBlock width={pictureSize} height={pictureSize} />
      <div>
        <SkeletonBlock width={nameWidth} />
        <SkeletonBlock width="86%" />
      </div>
    </div>
  );
}

function SkeletonBlock(size: { width: number | string; height?: number }) {
  return <Skeleton style={{ height: 10, ...size }} />;
}
