import { MessageSquare } from 'lucide-react';
import { type DragEvent, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  ChatView,
  checkAttachments,
  filesFromDataTransfer,
  hasDraggedFiles,
  summarizeAttachRefusal,
} from '../../../chat';
import { showErrorNotice } from '../../../core/notices';
import { classNames, SidePanel, useIsShown } from '../../../core/ui';
import { watchAccount } from '../../../store';
import type { MeetingChat, MeetingChatAdapter } from '../binding';
import { type AttachNotice, AttachRefusalNotice, UploadingNotice } from './AttachNotice';
import { attachRefusalText } from './attachRefusalText';
import { MeetingImageGroup } from './MeetingImageGroup';
import { renderMeetingBody, renderMeetingReply } from './meetingChatDrawing';
import './MeetingChatPanel.css';

/** Why nobody can write in the chat now. */
export const CLOSED_CHAT_KEYS = {
  'not-allowed': 'call.chat.notAllowed',
  rejected: 'call.chat.notYet',
} as const;

interface MeetingChatPanelProps {
  meetingId: string;
  chat: MeetingChat;
  adapter: MeetingChatAdapter;
  onClose(): void;
}

/** The chat of a meeting beside its pictures. */
export function MeetingChatPanel({ meetingId, chat, adapter, onClose }: MeetingChatPanelProps) {
  const { t } = useTranslation();
  const [refusal, setRefusal] = useState<AttachNotice>({ kind: 'none' });
  const [isDraggedOver, setDraggedOver] = useState(false);
  const isShown = useIsShown();
  const { getById, capabilities, paginacion } = adapter;
  const canAttach = capabilities.attach;
  const renderReplyPreview = useMemo(() => renderMeetingReply({ getById }), [getById]);

  const attach = async (files: File[]) => {
    if (!canAttach || files.length === 0) return;
    const isSameAccount = watchAccount();
    const check = checkAttachments(files);
    const results = check.accepted.length > 0 ? await chat.attach(check.accepted) : [];
    const notice = summarizeAttachRefusal(check, results);
    setRefusal(notice);
    // Large files take their time, and the person may look at something else by now.
    if (notice.kind === 'attach' && !isShown() && isSameAccount()) {
      showErrorNotice(attachRefusalText(t, notice.reason));
    }
  };
  const drop = (event: DragEvent) => {
    setDraggedOver(false);
    // The composer may have taken them.
    if (!event.defaultPrevented) void attach(filesFromDataTransfer(event.dataTransfer));
    event.preventDefault();
  };

  return (
    <SidePanel
      icon={<MessageSquare size={18} />}
      title={t('call.chat.title')}
      onClose={onClose}
      className={classNames('meeting-chat-panel', isDraggedOver && 'meeting-chat-panel-drop')}
      onDragOver={(event) => {
        if (!canAttach || !hasDraggedFiles(event.dataTransfer)) return;
        event.preventDefault();
        setDraggedOver(true);
      }}
      onDragLeave={() => setDraggedOver(false)}
      onDrop={drop}
    >
      <ChatView
        adapter={adapter}
        draftOf={`meeting_${meetingId}`}
        renderBody={renderMeetingBody}
        renderReplyPreview={renderReplyPreview}
        onLoadMore={paginacion.cargarMas}
        hasMore={paginacion.hayMas}
        loadingMore={paginacion.trayendo}
        onDropFiles={attach}
        groupImages
        renderImageGroup={(items) => <MeetingImageGroup items={items} adapter={adapter} />}
        closed={chat.unavailable ? t(CLOSED_CHAT_KEYS[chat.unavailable]) : undefined}
        notice={
          <>
            {refusal.kind === 'attach' && (
              <AttachRefusalNotice
                notice={refusal}
                onDismiss={() => setRefusal({ kind: 'none' })}
              />
            )}
            {chat.isUploading && <UploadingNotice />}
          </>
        }
      />
    </SidePanel>
  );
}
