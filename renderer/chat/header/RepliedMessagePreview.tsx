import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MessageRow } from '../../../bridge';
import { whileWanted } from '../../core/answers';
import { isDarkColor, speakerColor } from '../../core/colors';
import { classNames, useTheme } from '../../core/ui';
import { GroupsDB, MessagesDatabase } from '../../store';
import { type QuoteSummary, quoteEssentials, ReplyQuote } from '../previews';
import type { ChatItem, RepliedMessagePreviewProps } from '../types';
import './RepliedMessagePreview.css';

/** What a message answers, at the top of its bubble. A press leads there. */
export function RepliedMessagePreview(props: RepliedMessagePreviewProps) {
  const { repliedToId, loaded, contactName, onJump, isMine = false } = props;
  const { t } = useTranslation();
  const { colors } = useTheme().theme;
  const stored = useStoredMessage(loaded === undefined ? repliedToId : undefined);
  const quoted = loaded === undefined ? stored : loaded;

  if (quoted === undefined) return null;
  const className = classNames('replied-message', isMine && 'replied-message-own');
  if (quoted === null) {
    return (
      <div className={classNames(className, 'replied-message-gone')}>
        ↩ {t('chat.replyUnavailable')}
      </div>
    );
  }
  const { authorId, isOwn, name, cita } = summarise(quoted);
  const color = speakerColor(authorId, { sobreFondoOscuro: isDarkColor(colors.surface) });
  const Box = onJump ? 'button' : 'div';
  return (
    <Box
      {...(onJump && { type: 'button' })}
      className={className}
      style={isMine ? undefined : ({ '--speaker': color } as object)}
      onClick={onJump}
    >
      <span dir="auto" className="replied-message-author">
        {isOwn ? t('chat.you') : name || contactName}
      </span>
      <ReplyQuote cita={cita} />
    </Box>
  );
}

interface StoredMessage extends MessageRow {
  /** Of who wrote it; those of a direct conversation know each other's names. */
  author_name?: string | null;
}

/** Undefined until it has been read, null when it is gone. */
function useStoredMessage(id: string | undefined): StoredMessage | null | undefined {
  const [found, setFound] = useState<{ id: string; row: StoredMessage | null }>();
  useEffect(() => {
    if (!id) return;
    return whileWanted(readStored(id), (row) => setFound({ id, row }));
  }, [id]);
  return found?.id === id ? found?.row : undefined;
}

async function readStored(id: string): Promise<StoredMessage | null> {
  const row = await MessagesDatabase.getInstance().getMessageById(id);
  // A deleted one stays in the database for a while, with what it said.
  if (!row || row.deleted_at) return null;
  if (!row.group_id) return row;
  const author = await GroupsDB.getInstance().getCachedMember(row.group_id, row.sender_id);
  return { ...row, author_name: author?.display_name || row.sender_username };
}

function summarise(quoted: ChatItem | StoredMessage) {
  const { conMiniatura, ...essentials } = quoteEssentials(quoted);
  const cita: QuoteSummary & { hay: true } = { hay: true, autor: '', ...essentials };
  if ('author' in quoted) {
    const { author, isMine } = quoted;
    return { authorId: author.id, isOwn: isMine, name: author.name, cita };
  }
  return {
    authorId: quoted.sender_id,
    isOwn: quoted.is_local === 1,
    name: quoted.author_name,
    cita: conMiniatura ? { ...cita, foto: quoted } : cita,
  };
}
