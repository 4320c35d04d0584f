import { Save, X } from 'lucide-react';
import { useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MessageRow } from '../../../bridge';
import { fetchServerFile } from '../../conversations';
import { logger } from '../../core/log';
import { FullScreenLayer, IconButton, Picture, wheelSteps } from '../../core/ui';
import { useLoadedFile } from './useLoadedFile';
import './ImageViewer.css';

const ZOOM_STEP = 0.1;
const MAX_ZOOM = 4;
const ZOOM_KEYS: Record<string, number> = { '+': ZOOM_STEP, '-': -ZOOM_STEP };

export interface ImageViewerProps {
  message: MessageRow;
  /** What the chat shows of it. */
  picture: string;
  /** 1 fits the window. */
  zoom: number;
  onZoom(zoom: number): void;
  isSaving: boolean;
  onSave(): void;
  onClose(): void;
}

/** A picture in the whole window. */
export function ImageViewer(props: ImageViewerProps) {
  const { message, picture, zoom, onZoom, isSaving, onSave, onClose } = props;
  const { t } = useTranslation();
  const fullSize = useFullSizePicture(message);
  const [refused, setRefused] = useState<string>();
  const changeZoom = (step: number) => onZoom(steppedZoom(zoom, step));

  return (
    <FullScreenLayer
      label={t('chat.messageTypes.image')}
      className="image-viewer"
      onClose={onClose}
      onClick={({ target, currentTarget }) => target === currentTarget && onClose()}
      onWheel={(event) => changeZoom(ZOOM_STEP * wheelSteps(event))}
      onKeyDown={({ key }) => changeZoom(ZOOM_KEYS[key] ?? 0)}
      onPointerMove={({ currentTarget, clientX, clientY }) => {
        // Of a picture larger than the window, the pointer chooses the part that shows.
        currentTarget.style.setProperty('--x', `${(clientX / innerWidth) * 100}%`);
        currentTarget.style.setProperty('--y', `${(clientY / innerHeight) * 100}%`);
      }}
    >
      <div className="full-screen-bar">
        {zoom !== 1 && <output className="image-viewer-zoom">{Math.round(zoom * 100)}%</output>}
        <IconButton
          label={t('common.save')}
          className="full-screen-button"
          isLoading={isSaving}
          onClick={onSave}
        >
          <Save size={18} />
        </IconButton>
        <IconButton label={t('common.close')} className="full-screen-button" onClick={onClose}>
          <X size={18} />
        </IconButton>
      </div>
      <Picture
        src={fullSize && fullSize !== refused ? fullSize : picture}
        alt=""
        style={{ scale: zoom }}
        onError={() => setRefused(fullSize ?? undefined)}
      />
    </FullScreenLayer>
  );
}

/** Where the chat shows a small copy only. */
function useFullSizePicture({ thumbnail_url, file_url, group_id }: MessageRow) {
  const load = useCallback(async () => {
    if (!thumbnail_url || !file_url || file_url === thumbnail_url) return undefined;
    const copy = await fetchServerFile(file_url, group_id);
    if (copy.ok) return copy.file;
    const cause = copy.reason === 'failed' ? copy.cause : copy.reason;
    logger.messaging.warn('🖼️ [ImageMessage] Could not load the full-size image:', cause);
    return undefined;
  }, [thumbnail_url, file_url, group_id]);
  return useLoadedFile(load);
}

/** Rounded, for a tenth has no exact number. */
export function steppedZoom(zoom: number, step: number): number {
  return Math.min(MAX_ZOOM, Math.max(1, Math.round((zoom + step) * 10_000) / 10_000));
}
