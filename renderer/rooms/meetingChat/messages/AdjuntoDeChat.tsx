import { Save } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  attachmentExpiry,
  attachmentKindIcon,
  DocumentCard,
  formatBytes,
  ImageMessage,
  VideoMessage,
} from '../../../chat';
import { fileService } from '../../../conversations';
import { whileWanted } from '../../../core/answers';
import { serviceNow } from '../../../core/times';
import { IconButton, Spinner } from '../../../core/ui';
import {
  cachedMeetingFileInfo,
  getMeetingFileInfo,
  type MeetingChatAttachment,
  type MeetingChatMessage,
  type MeetingFileInfo,
} from '../service';
import { MeetingVoiceNote } from './MeetingVoiceNote';
import { meetingMessageToRecord } from './meetingMessageToRecord';
import { useMeetingFile } from './useMeetingFile';
import './AdjuntoDeChat.css';

interface AdjuntoDeChatProps {
  message: MeetingChatMessage & { attachment: MeetingChatAttachment };
  esMia?: boolean;
}

/** A file that somebody shared in a meeting. */
export function AdjuntoDeChat({ message, esMia = false }: AdjuntoDeChatProps) {
  const { t } = useTranslation();
  const info = useFileInfo(message.attachment.fileId);
  const attachment = {
    ...message.attachment,
    name: info?.name || message.attachment.name || t('call.chat.file'),
    mimeType: info?.mimeType || message.attachment.mimeType,
    size: info?.size || message.attachment.size,
  };
  const { name, mimeType, size, url } = attachment;
  const file = useMeetingFile(message.id, attachment, name);
  const expiresAt = info?.expiresAt ?? attachment.expiresAt;
  const expiry = attachmentExpiry(expiresAt, serviceNow(), info?.expired);
  const Icon = attachmentKindIcon(mimeType);

  if (expiry.estado === 'caducado') {
    return (
      <div className="meeting-file-gone">
        <DocumentCard
          icon={<Icon size={20} />}
          name={name}
          details={t('call.chat.fileGone')}
          isMissing
        />
      </div>
    );
  }
  const saveButton = (
    <IconButton
      label={t('common.save')}
      className="document-save"
      isLoading={file.isSaving}
      onClick={file.save}
    >
      <Save size={18} />
    </IconButton>
  );
  const kind = fileService.getFileType(mimeType);
  if (kind === 'image' || kind === 'video') {
    const View = kind === 'image' ? ImageMessage : VideoMessage;
    const record = meetingMessageToRecord({ ...message, attachment }, esMia);
    return <View message={record} isLocal={esMia} downloadUrl={url} />;
  }
  if (kind === 'audio') {
    return (
      <div className="meeting-file-audio">
        <MeetingVoiceNote descargar={file.download} esMia={esMia} />
        {saveButton}
      </div>
    );
  }
  return (
    <DocumentCard
      icon={file.isOpening ? <Spinner size={20} label="" /> : <Icon size={20} />}
      name={name}
      details={
        expiry.estado === 'caduca-pronto' ? (
          <span className="document-warning">
            {t('call.chat.fileExpires', { count: expiry.dias })}
          </span>
        ) : (
          formatBytes(size)
        )
      }
      onPress={file.open}
    >
      {saveButton}
    </DocumentCard>
  );
}

/** What the service says of a file, as soon as it is known. */
function useFileInfo(fileId: string): MeetingFileInfo | undefined {
  const [info, setInfo] = useState(() => cachedMeetingFileInfo(fileId));
  const isKnown = info?.id === fileId;
  useEffect(() => {
    if (isKnown) return;
    return whileWanted(getMeetingFileInfo(fileId), setInfo);
  }, [fileId, isKnown]);
  return isKnown ? info : undefined;
}
