import type { MessageRow } from '../../../bridge';
import { wait } from '../../core/helpers';
import { logger } from '../../core/log';
import { messagingSocketService } from '../../core/sockets';
import { serviceNow } from '../../core/times';
import { MessagesDatabase } from '../../store';
import { messagesService, type Target, UploadRefused } from '../messages';
import type { FileToSend, GetState, MessagesActions, SetState } from './messagesState';
import type { RunningUpload } from './runningUploads';
import { tellSendFailure } from './sendFailure';

/** After an upload that broke off: the window may learn only later that its own line is gone, too. */
const PAUSES_MS = [2000, 30_000];
/** So long a run of files waits where the service asks for patience, and so often for each of them. */
const LONGEST_PATIENCE_SECONDS = 60;
const MOST_WAITS = 20;

interface Announced {
  row: MessageRow;
  file: FileToSend;
}

const database = MessagesDatabase.getInstance();

/**
 * Each file has its message from the moment on in which it was chosen, and keeps it, marked, when it doesn't go.
 * Quitting and signing out end everything here: without its place among the `uploads`, a message that lacks its
 * file gets the mark, too.
 */
export function createFileSending(
  set: SetState,
  get: GetState,
  show: (row: MessageRow) => void,
): Pick<MessagesActions, 'sendFileMessage' | 'sendFiles'> {
  const isWanted = ({ id }: MessageRow) => get().uploads.some(({ messageId }) => messageId === id);
  const change = ({ id }: MessageRow, news: Partial<RunningUpload>) =>
    set(({ uploads }) => ({
      uploads: uploads.map((upload) => (upload.messageId === id ? { ...upload, ...news } : upload)),
    }));
  const end = ({ id }: MessageRow) =>
    set(({ uploads }) => ({ uploads: uploads.filter(({ messageId }) => messageId !== id) }));

  /** Answers those whose message could be stored. */
  async function announce(target: Target, files: FileToSend[]): Promise<Announced[]> {
    const all = files.map((file) => ({ file, row: messagesService.newFileMessage(target, file) }));
    const begun = all.map(({ row: { id, conversation_id } }) => ({
      messageId: id,
      conversationId: conversation_id,
      percent: 0,
    }));
    set(({ uploads }) => ({ uploads: [...uploads, ...begun] }));
    const stored: Announced[] = [];
    for (const one of all) {
      if (!isWanted(one.row)) break;
      try {
        await database.insertMessage(one.row);
        if (isWanted(one.row)) show(one.row);
        stored.push(one);
      } catch (error) {
        tellFailure(one.row, error);
        end(one.row);
      }
    }
    return stored;
  }

  /** Waits for a line, and for one that broke, unless the person waits for the answer. */
  async function send({ row, file }: Announced, isPatient: boolean): Promise<MessageRow | null> {
    let address: string | undefined;
    try {
      if (isPatient) await messagingSocketService.whenConnected();
      if (!isWanted(row) || (await database.isGone(row.id))) return null;
      /** In percent: what the preparation has filled of the bar. */
      let prepared = 0;
      const content = await file.open((percent) => {
        prepared = 50;
        change(row, { percent: Math.min(100, Math.max(0, percent)) / 2 });
      });
      if (!isWanted(row)) return null;
      if (!content) return await giveUp(row, file);
      address = URL.createObjectURL(content);
      change(row, { address, percent: prepared });
      const { name, size, type } = content;
      const picked = { name, size, type, uri: address, file: content, duration: file.duration };
      const showProgress = ({ percentage }: { percentage: number }) =>
        change(row, { percent: Math.round(prepared + (percentage * (100 - prepared)) / 100) });

      const pauses = createPauses();
      while (isWanted(row)) {
        try {
          const sent = await messagesService.sendFileMessage(row, picked, showProgress);
          if (sent && isWanted(row)) {
            end(row);
            show(sent);
            goOnAfter(sent);
          }
          return sent;
        } catch (error) {
          const pauseMs = isPatient ? pauses.after(error) : undefined;
          if (pauseMs === undefined) throw error;
          await wait(pauseMs);
          await messagingSocketService.whenConnected();
          if (await database.isGone(row.id)) return null;
        }
      }
      return null;
    } catch (error) {
      tellFailure(row, error);
      return await giveUp(row, file);
    } finally {
      end(row);
      if (address) URL.revokeObjectURL(address);
    }
  }

  function goOnAfter({ conversation_id, sent_at }: MessageRow): void {
    set(({ uploads }) => ({
      uploads: uploads.map((upload) =>
        upload.conversationId === conversation_id ? { ...upload, after: sent_at + 1 } : upload,
      ),
    }));
  }

  function tellFailure(row: MessageRow, error: unknown): void {
    logger.messaging.error('Error enviando archivo:', error);
    if (!isWanted(row)) return;
    set({ error: 'Error al enviar archivo' });
    tellSendFailure(error, 'file');
  }

  async function giveUp(row: MessageRow, { isKept }: FileToSend): Promise<null> {
    if (!isWanted(row)) return null;
    if (isKept) {
      await get().deleteMessageForMe(row.id);
      return null;
    }
    // Among those that went, not above them all, where nobody would see its mark.
    const marks = { send_status: 'failed', sent_at: serviceNow() } as const;
    const failed = { ...row, ...marks };
    await get().updateMessage(row.id, marks);
    const isGone = await database.isGone(row.id);
    if (!isWanted(row)) return null;
    end(row);
    // It may have stood further up than what is loaded.
    if (!isGone) show(failed);
    goOnAfter(failed);
    return null;
  }

  return {
    async sendFiles(target, files) {
      for (const announced of await announce(target, files)) await send(announced, true);
    },
    async sendFileMessage(target, file) {
      const [announced] = await announce(target, [file]);
      return announced ? send(announced, false) : null;
    },
  };
}

/** How long to wait before the same file goes again; undefined where that is pointless. */
function createPauses() {
  const afterBreaks = [...PAUSES_MS];
  let waits = 0;
  return {
    after(error: unknown): number | undefined {
      if (!(error instanceof UploadRefused)) return undefined;
      if (error.isBreak) return afterBreaks.shift();
      const { waitSeconds = Infinity } = error;
      waits += 1;
      const isShort = waitSeconds <= LONGEST_PATIENCE_SECONDS && waits <= MOST_WAITS;
      return isShort ? waitSeconds * 1000 : undefined;
    },
  };
}
