import { useTranslation } from 'react-i18next';
import { Spinner } from '../../core/ui';
import { ProgressRing } from './ProgressRing';

export interface MediaProgressProps {
  isUploading: boolean;
  percent: number | null | undefined;
  /** The diameter of its ring, in pixels. */
  ringSize: number;
}

/** Lies over a picture or video that is on its way. */
export function MediaProgress({ isUploading, percent, ringSize }: MediaProgressProps) {
  const { t } = useTranslation();
  return (
    <span className="media-veil">
      {isUploading ? (
        <ProgressRing progreso={percent ?? 0} tamano={ringSize} etiqueta={t('chat.uploading')} />
      ) : (
        <>
          <Spinner size={20} label="" />
          {percent ?? 0}%
        </>
      )}
    </span>
  );
}
