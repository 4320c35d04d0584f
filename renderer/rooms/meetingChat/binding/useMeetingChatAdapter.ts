/*
 * Turns the state and actions of a meeting's chat into the ChatAdapter that the common chat view
 * takes. Messages pass through createMeetingItems, which puts in the translations held here, while
 * rights are worked out from role, permissions and the service's clock. The actions wrap those of
 * the chat and add notices for failures. An action that shows a notice takes an account watch
 * before it waits, so that its outcome isn't shown to somebody else.
 */
import i18next from 'i18next';
import { useMemo, useState } from 'react';
import {
  CHAT_CAPABILITIES,
  type ChatAdapter,
  type ChatItem,
  checkAttachments,
  summarizeAttachRefusal,
  translateTextMessage,
  translationRefusalText,
} from '../../../chat';
import { readMeetingConversations } from '../../../conversations';
import type { MeetingRole } from '../../../core/meetings';
import { showErrorNotice } from '../../../core/notices';
import { serviceNow } from '../../../core/times';
import { watchAccount } from '../../../store';
import { createMeetingItems } from './meetingItems';
import { canDeleteMeetingMessage, canEditMeetingMessage } from './messageRights';
import { type MeetingChat, useMeetingChat } from './useMeetingChat';

export type MeetingChatAdapter = ChatAdapter & Required<Pick<ChatAdapter, 'attach' | 'paginacion'>>;

/** What somebody writes in, as far as it is known. */
export type LanguageOf = (userId: string) => Promise<string | undefined>;

/** The chat of a meeting for the view that shows every chat. */
export function useMeetingChatAdapter(
  chat: MeetingChat,
  meetingId: string | undefined,
  myId: string,
  role?: MeetingRole,
  languageOf?: LanguageOf,
): MeetingChatAdapter {
  const { messages, permissions, typing, hayMasAntiguos, trayendoAntiguos } = chat;
  const { send, edit, remove, attach, alEscribir, cargarMasAntiguos } = chat;
  // Where nobody has said what the person may do, both rights count as given, and a refusal shows
  // only in the answer to an action.
  const canWrite = permissions?.canWrite ?? true;
  const canAttach = permissions?.canAttach ?? true;
  // Outside the room no role is passed, so it comes from the stored list of conversations. It is
  // read again only when the role, person or meeting changes.
  const myRole = useMemo(
    () => role ?? readMeetingConversations(myId).find(({ id }) => id === meetingId)?.myRole,
    [role, myId, meetingId],
  );

  // Kept by message id. An entry for a message that was corrected since may remain, because update
  // compares the raw message and passes over it.
  const [translated, setTranslated] = useState<ReadonlyMap<string, ChatItem>>(new Map());
  const list = useMemo(() => createMeetingItems(myId), [myId]);
  const items = useMemo(() => list.update(messages, translated), [list, messages, translated]);
  const typingNames = useMemo(() => typing.map(({ nombre }) => nombre), [typing]);

  const actions = useMemo(() => {
    const me = { id: myId, rol: myRole, puedeEscribir: canWrite };
    return {
      capabilities: { ...CHAT_CAPABILITIES, attach: canAttach },
      // The time is taken at each call, not when the actions are made, so the right to edit runs
      // out without a new render.
      canEdit: (item) => canEditMeetingMessage(item, me, serviceNow()),
      canDelete: ({ author }) => canDeleteMeetingMessage(author.id, me),
      async send(text, { replyToId, linkPreview }) {
        const isSameAccount = watchAccount();
        const result = await send(text, replyToId, linkPreview);
        // Only this refusal gets a notice here; the others reach the caller in the result alone.
        if (!result.ok && result.reason === 'not-allowed' && isSameAccount()) {
          showErrorNotice(i18next.t('call.chat.notAllowed'));
        }
        return result;
      },
      edit,
      async remove(id) {
        const isSameAccount = watchAccount();
        const result = await remove(id);
        if (!result.ok && isSameAccount()) showErrorNotice(i18next.t('chat.errors.deleteFailed'));
        return result;
      },
      async translate(item, language) {
        if (!item.text) return { ok: false, reason: 'empty' };
        const isSameAccount = watchAccount();
        const row = { text: item.text, detected_language: null };
        // Without languageOf, or when it knows nothing, this is undefined and the translation may
        // be refused for want of a source language.
        const idiomaDeQuienEscribe = await languageOf?.(item.author.id);
        const result = await translateTextMessage(row, language, idiomaDeQuienEscribe);
        // Checked before anything is shown or stored, for the account may have changed during
        // either wait.
        if (!isSameAccount()) return { ok: false, reason: 'left' };
        if (!result.ok) {
          showErrorNotice(translationRefusalText(result, i18next.t));
          return { ok: false, reason: result.motivo };
        }
        const translation = { text: result.texto, toLang: language };
        // A new Map is needed for items to be computed again. The spread keeps raw, by which the
        // translation is matched to its message.
        setTranslated((before) => new Map(before).set(item.id, { ...item, translation }));
        return { ok: true };
      },
      // Accepted files go even if others are refused. With 21 files, 20 are sent and the result is
      // still a refusal, 'over-count'. When none is accepted, the chat isn't called.
      async attach(files) {
        const check = checkAttachments(files);
        const results = check.accepted.length > 0 ? await attach(check.accepted) : [];
        const refusal = summarizeAttachRefusal(check, results);
        return refusal.kind === 'none' ? { ok: true } : { ok: false, reason: refusal.reason };
      },
    } satisfies Partial<ChatAdapter>;
  }, [myId, myRole, canWrite, canAttach, send, edit, remove, attach, languageOf]);

  const paginacion = useMemo(
    () => ({ hayMas: hayMasAntiguos, trayendo: trayendoAntiguos, cargarMas: cargarMasAntiguos }),
    [hayMasAntiguos, trayendoAntiguos, cargarMasAntiguos],
  );
  return useMemo(
    () => ({
      ...actions,
      myId,
      items,
      typingNames,
      onTyping: alEscribir,
      canWrite,
      getById: list.getById,
      paginacion,
    }),
    [actions, myId, items, typingNames, alEscribir, canWrite, list, paginacion],
  );
}

/** The chat of a meeting outside its room. */
export function useOpenMeetingChat(meetingId: string, myId: string, languageOf: LanguageOf) {
  // The panel counts as open throughout, and no entry permissions are given.
  const chat = useMeetingChat(meetingId, myId, true);
  const { isUploading, unavailable } = chat;
  const adapter = useMeetingChatAdapter(chat, meetingId, myId, undefined, languageOf);
  return { adapter, isUploading, unavailable };
}
