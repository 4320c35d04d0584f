import { AppWindow, Monitor } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { ScreenSource } from '../../../../bridge';
import { Button, Dialog, Spinner } from '../../../core/ui';
import './ScreenSharePicker.css';

interface ScreenSharePickerProps {
  /** Screens first. */
  sources: readonly ScreenSource[];
  loading: boolean;
  onPick(sourceId: string): void;
  onCancel(): void;
}

/** Lets the person choose a screen or a window for the others to see. */
export function ScreenSharePicker({ sources, loading, onPick, onCancel }: ScreenSharePickerProps) {
  const { t } = useTranslation();
  const ofKind = (kind: ScreenSource['kind']) => sources.filter((source) => source.kind === kind);
  return (
    <Dialog
      title={t('call.screenShare.title')}
      className="screen-share-picker"
      onClose={onCancel}
      actions={
        <Button variant="outline" onClick={onCancel}>
          {t('common.cancel')}
        </Button>
      }
    >
      {loading ? (
        <p className="screen-share-wait" role="status">
          <Spinner label="" />
          {t('call.screenShare.loading')}
        </p>
      ) : (
        sources.length === 0 && t('call.screenShare.empty')
      )}
      <Sources title={t('call.screenShare.screens')} sources={ofKind('screen')} onPick={onPick} />
      <Sources title={t('call.screenShare.windows')} sources={ofKind('window')} onPick={onPick} />
    </Dialog>
  );
}

interface SourcesProps {
  title: string;
  sources: readonly ScreenSource[];
  onPick(sourceId: string): void;
}

function Sources({ title, sources, onPick }: SourcesProps) {
  if (sources.length === 0) return null;
  return (
    <section>
      <h3 className="screen-share-title">{title}</h3>
      <div className="screen-share-sources">
        {sources.map(({ id, name, kind, thumbnail, appIcon }) => (
          <button
            key={id}
            type="button"
            className="screen-share-source"
            title={name || title}
            onClick={() => onPick(id)}
          >
            <img src={thumbnail} alt="" draggable={false} />
            <span>
              {appIcon ? <img src={appIcon} alt="" /> : <SymbolOf kind={kind} />}
              <span className="screen-share-name" dir="auto">
                {name || title}
              </span>
            </span>
          </button>
        ))}
      </div>
    </section>
  );
}

function SymbolOf({ kind }: Pick<ScreenSource, 'kind'>) {
  return kind === 'screen' ? <Monitor size={16} /> : <AppWindow size={16} />;
}
