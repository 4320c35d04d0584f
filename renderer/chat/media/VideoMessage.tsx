import { CircleAlert, Download, Play, Save, Video, VideoOff } from 'lucide-react';
import { memo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { fileService } from '../../conversations';
import { logger } from '../../core/log';
import { nonEmptyText } from '../../core/net';
import { formatClock } from '../../core/times';
import { IconButton, Picture } from '../../core/ui';
import { formatPositive, parseMessageMetadata } from '../helpers';
import type { VideoMessageProps } from '../types';
import { MediaNotice } from './MediaNotice';
import { MediaProgress } from './MediaProgress';
import { isSameMedia } from './sameMedia';
import { useFileOpening } from './useFileOpening';
import { useMessageFile } from './useMessageFile';
import {
  useAvailabilityCheck,
  useIsVideoHere,
  usePlayableVideo,
  usePoster,
} from './useMessageVideo';
import { VideoPlayer } from './VideoPlayer';
import './media.css';
import './VideoMessage.css';

/** In pixels. */
const SIZE = { width: 250, height: 187.5 };

/** A video in a chat. A press fetches it, or plays it in the whole window. */
export const VideoMessage = memo(
  VideoView,
  isSameMedia([
    'id',
    'file_id',
    'file_local_path',
    'file_status',
    'file_download_progress',
    'thumbnail_local_path',
    'metadata',
  ]),
);

function VideoView({ message, isLocal, onContextMenu, downloadUrl }: VideoMessageProps) {
  const { t } = useTranslation();
  const metadata = parseMessageMetadata(message.metadata);
  const fileName = nonEmptyText(metadata?.filename) ?? 'video.mp4';
  const file = useMessageFile(message, { kind: 'video', fileName, downloadUrl });
  const poster = usePoster(message);
  const isOnDisk = useIsVideoHere(file);
  const [isWanted, setIsWanted] = useState(false);
  const [isPlaying, setIsPlaying] = useState(false);
  const video = usePlayableVideo(message, file, isWanted);
  const { open, problem } = useFileOpening(file, fileName);
  useAvailabilityCheck(message, file);
  const { status, progress } = file;

  const notice = { style: SIZE, onContextMenu };
  if (file.isUnavailable) {
    return (
      <MediaNotice {...notice} icon={<VideoOff size={24} />}>
        {t('chat.videoUnavailable')}
      </MediaNotice>
    );
  }
  if (status === 'failed') {
    return (
      <MediaNotice {...notice} icon={<CircleAlert size={24} />} onRetry={file.download}>
        {t('chat.downloadError')}
      </MediaNotice>
    );
  }

  const isUploading = status === 'uploading';
  const isUnreadable = isWanted && video === null;
  const isHere = !isUploading && (status === 'downloaded' || isLocal) && isOnDisk && !isUnreadable;
  const isOnItsWay = isUploading || (!isHere && (progress !== null || status === 'downloading'));
  const press = () => {
    if (!isHere) {
      setIsWanted(false);
      void file.download();
      return;
    }
    logger.messaging.log('Opening video player');
    setIsWanted(true);
    setIsPlaying(true);
  };
  return (
    <div className="video-message">
      <button
        type="button"
        className="media-frame"
        aria-label={t(isHere ? 'common.videoPlay' : 'chat.download')}
        style={SIZE}
        disabled={isOnItsWay}
        onClick={press}
        onContextMenu={onContextMenu}
      >
        {poster ? <Picture src={poster} alt="" /> : <Video size={28} />}
        {isOnItsWay ? (
          <MediaProgress
            isUploading={isUploading}
            percent={progress ?? message.file_download_progress}
            ringSize={52}
          />
        ) : (
          <>
            <span className="video-message-mark">
              {isHere ? <Play size={22} /> : <Download size={22} />}
            </span>
            <Duration seconds={metadata?.duration} />
          </>
        )}
      </button>
      {!isOnItsWay && (
        <div className="video-message-caption">
          <p dir="auto">{fileName}</p>
          <p>
            {problem ??
              [
                formatPositive(metadata?.file_size, fileService.formatFileSize),
                !isHere && t('documentMessage.tapToDownload'),
              ]
                .filter(Boolean)
                .join(' • ')}
          </p>
        </div>
      )}
      {isHere && (
        <>
          <IconButton
            label={t('chat.download')}
            className="video-message-save full-screen-button"
            isLoading={file.isSaving}
            onClick={file.save}
          >
            <Save size={16} />
          </IconButton>
          {video && (
            <VideoPlayer
              visible={isPlaying}
              videoUri={video}
              onClose={() => setIsPlaying(false)}
              onUnplayable={() => {
                setIsPlaying(false);
                void open();
              }}
            />
          )}
        </>
      )}
    </div>
  );
}

function Duration({ seconds }: { seconds: unknown }) {
  const clock = formatPositive(seconds, formatClock);
  if (!clock) return null;
  return (
    <span className="video-message-duration">
      <Video size={12} />
      {clock}
    </span>
  );
}
