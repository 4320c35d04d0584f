import type { LinkPreview } from '../../../../bridge';
import { linkPreviewService } from '../../../conversations';
import { logger } from '../../../core/log';
import { MEETING_CHAT_PAGE_SIZE, type MeetingChatApiAdapter } from './apiAdapter';
import type {
  AttachResult,
  EditResult,
  HistoryRefusal,
  HistoryResult,
  MeetingChatChange,
  MeetingChatMessage,
  RemoveResult,
  SendResult,
} from './records';
import { sendInTurn } from './uploads';

export interface MeetingChatListeners {
  /** Always all of them, oldest first, in a new list. */
  onMessages(messages: MeetingChatMessage[]): void;
  onUnavailable?(reason: HistoryRefusal): void;
}

export interface MeetingChatHandle {
  /** Nothing is heard of it any more. */
  close(): void;
  send(
    text: string,
    replyToId?: string | null,
    linkPreview?: LinkPreview | null,
  ): Promise<SendResult>;
  /** Also after it was closed. Fewer answers than files when the person has signed out. */
  attach(files: readonly File[]): Promise<AttachResult[]>;
  edit(id: string, text: string): Promise<EditResult>;
  remove(id: string): Promise<RemoveResult>;
  cargarMasAntiguos(): Promise<{ hayMas: boolean }>;
}

/** The messages of one meeting: what was written, and what is being written now. */
export function openChat(
  adapter: MeetingChatApiAdapter,
  meetingId: string,
  { onMessages, onUnavailable }: MeetingChatListeners,
): MeetingChatHandle {
  const messages = new Map<string, MeetingChatMessage>();
  /** The last one of each message: a page that is still under way doesn't know of it. */
  const changes = new Map<string, MeetingChatChange>();
  let isClosed = false;
  let isReady = false;
  let isReading = false;
  let hayMas = true;
  let pagesRead = 0;
  /** Those before them have moved up by so many places. */
  let removed = 0;
  /** What was there before a break of which not everything has been read yet. */
  let beforeBreak: ReadonlySet<string> | undefined;

  const publish = () => {
    if (!isClosed) onMessages([...messages.values()].sort(byTime));
  };
  /** Answers whether any of them is new. */
  const add = (added: readonly MeetingChatMessage[]): boolean => {
    const count = messages.size;
    for (const message of added) {
      const change = changes.get(message.id);
      if (messages.has(message.id) || change?.tipo === 'quitado') continue;
      messages.set(message.id, change ? corrected(message, change.texto) : message);
    }
    return messages.size > count;
  };
  const apply = (change: MeetingChatChange) => {
    const { id } = change;
    if (isClosed || changes.get(id)?.tipo === 'quitado') return;
    changes.set(id, change);
    const message = messages.get(id);
    if (!message) return;
    if (change.tipo === 'corregido') messages.set(id, corrected(message, change.texto));
    else {
      messages.delete(id);
      removed += 1;
    }
    publish();
  };
  const readPage = (offset: number) =>
    adapter.history(meetingId, { limit: MEETING_CHAT_PAGE_SIZE, offset });

  const readNewest = async () => {
    const page = await readPage(0);
    if (isClosed) return;
    isReady = true;
    if (!page.ok) return onUnavailable?.(page.reason);
    add(page.value);
    pagesRead = 1;
    hayMas = page.rows >= MEETING_CHAT_PAGE_SIZE;
    publish();
  };
  /** After a break, back to the first page that holds something known. */
  const catchUp = async () => {
    beforeBreak ??= new Set(messages.keys());
    const known = beforeBreak;
    // Of a chat that was empty all is news; of one that was never read, the newest will do.
    const isFirstLook = known.size === 0 && (!isReady || hayMas);
    for (let offset = 0; ; offset += MEETING_CHAT_PAGE_SIZE) {
      const asked = new Map(messages);
      const page = await readPage(offset);
      if (isClosed || !page.ok) return;
      for (const change of findChanges(page, offset, asked, known)) {
        // Of what has changed since, the page doesn't know.
        if (messages.get(change.id) === asked.get(change.id)) apply(change);
      }
      if (add(page.value)) publish();
      const isConnected = isFirstLook || page.value.some(({ id }) => known.has(id));
      if (isConnected || page.rows < MEETING_CHAT_PAGE_SIZE) break;
    }
    beforeBreak = undefined;
  };

  const unsubscribe = adapter.subscribe(
    meetingId,
    (message) => {
      if (add([message])) publish();
    },
    apply,
    () => void catchUp(),
  );
  readNewest().catch((error) => {
    logger.messaging.error('[ChatReunión] No se pudo leer la conversación:', error);
    if (!isClosed) onUnavailable?.('rejected');
  });

  return {
    close() {
      isClosed = true;
      unsubscribe();
      messages.clear();
    },
    send: (text, replyToId, linkPreview) =>
      adapter.send({ meetingId, text, replyToId, linkPreview }),
    attach: (files) => sendInTurn(files, (file) => adapter.attach(meetingId, file)),
    async edit(id, text) {
      const result = await adapter.edit(meetingId, id, text);
      if (result.ok) apply({ tipo: 'corregido', id, texto: text.trim() });
      return result;
    },
    async remove(id) {
      const message = messages.get(id);
      if (!message) return adapter.remove(meetingId, id);
      apply({ tipo: 'quitado', id });
      const result = await adapter.remove(meetingId, id);
      if (!result.ok && !isClosed) {
        changes.delete(id);
        messages.set(id, message);
        removed -= 1;
        publish();
      }
      return result;
    },
    async cargarMasAntiguos() {
      if (isClosed || !isReady) return { hayMas: !isClosed };
      if (isReading || !hayMas) return { hayMas };
      isReading = true;
      try {
        let hasNews = false;
        // What was written since the chat opened has moved the older messages to later pages.
        while (hayMas && !hasNews) {
          const page = await readPage(Math.max(0, pagesRead * MEETING_CHAT_PAGE_SIZE - removed));
          if (isClosed) return { hayMas: false };
          if (!page.ok) break;
          pagesRead += 1;
          hayMas = page.rows >= MEETING_CHAT_PAGE_SIZE;
          hasNews = add(page.value);
        }
        if (hasNews) publish();
        return { hayMas };
      } finally {
        isReading = false;
      }
    },
  };
}

/** What was corrected or deleted during a break, as far as a page reaches. */
function findChanges(
  { value, rows }: HistoryResult & { ok: true },
  offset: number,
  held: ReadonlyMap<string, MeetingChatMessage>,
  known: ReadonlySet<string>,
): MeetingChatChange[] {
  const listed = new Set(value.map(({ id }) => id));
  const from = rows < MEETING_CHAT_PAGE_SIZE ? -Infinity : (value[0]?.sentAt ?? Infinity);
  const to = offset === 0 ? Infinity : (value.at(-1)?.sentAt ?? -Infinity);
  const isMissing = ({ id, sentAt }: MeetingChatMessage) =>
    known.has(id) && !listed.has(id) && sentAt > from && sentAt < to;
  const isCorrected = ({ id, text }: MeetingChatMessage) => (held.get(id)?.text ?? text) !== text;
  return [
    ...value
      .filter(isCorrected)
      .map(({ id, text: texto }) => ({ tipo: 'corregido', id, texto }) as const),
    ...[...held.values()].filter(isMissing).map(({ id }) => ({ tipo: 'quitado', id }) as const),
  ];
}

function corrected(message: MeetingChatMessage, text: string): MeetingChatMessage {
  const isSameLink = linkPreviewService.haveSameLink(text, message.text);
  const linkPreview = isSameLink
    ? message.linkPreview
    : (linkPreviewService.addressCard(text) ?? undefined);
  return { ...message, text, linkPreview, edited: true };
}

function byTime(one: MeetingChatMessage, other: MeetingChatMessage): number {
  return one.sentAt - other.sentAt || (one.id < other.id ? -1 : 1);
}
