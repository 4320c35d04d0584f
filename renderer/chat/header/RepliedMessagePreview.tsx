import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MessageRow } from '../../../bridge';
import { isDarkColor, speakerColor } from '../../core/colors';
import { classNames, useTheme } from '../../core/ui';
import { MessagesDatabase } from '../../store';
import { type QuoteSummary, quoteEssentials, ReplyQuote } from '../previews';
import type { ChatItem, RepliedMessagePreviewProps } from '../types';
import './RepliedMessagePreview.css';

/** What a message answers, at the top of its bubble. A press leads there. */
export function RepliedMessagePreview(props: RepliedMessagePreviewProps) {
  const { repliedToId, loaded, contactUsername, onJump, isMine = false } = props;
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
        {name || (isOwn ? t('chat.you') : contactUsername)}
      </span>
      <ReplyQuote cita={cita} />
    </Box>
  );
}

/** Undefined until it has been read, null when it is gone. */
function useStoredMessage(id: string | undefined): MessageRow | null | undefined {
  const [found, setFound] = useState<{ id: string; row: MessageRow | null }>();
  useEffect(() => {
    if (!id) return;
    let isWanted = true;
    MessagesDatabase.getInstance()
      .getMessageById(id)
      .catch(() => null)
      .then((row) => {
        // A deleted one stays in the database for a while, with what it said.
        if (isWanted) setFound({ id, row: row?.deleted_at ? null : row });
      });
    return () => {
      isWanted = false;
    };
  }, [id]);
  return found?.id === id ? found?.row : undefined;
}

function summarise(quoted: ChatItem | MessageRow) {
  const { conMiniatura, ...essentials } = quoteEssentials(quoted);
  const cita: QuoteSummary & { hay: true } = { hay: true, autor: '', ...essentials };
  if ('author' in quoted) {
    const { author, isMine } = quoted;
    return { authorId: author.id, isOwn: isMine, name: author.name, cita };
  }
  return {
    authorId: quoted.sender_id,
    isOwn: quoted.is_local === 1,
    name: quoted.sender_username,
    cita: conMiniatura ? { ...cita, foto: quoted } : cita,
  };
}
