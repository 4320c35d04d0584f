import { Forward, Info, Trash2 } from 'lucide-react';
import { type MouseEvent, type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import type { MenuEntry } from '../../core/ui';
import { isUploading, MessageBubble, OptionsButton, useItemBubble } from '../items';
import type {
  ChatItem,
  ChatItemActions,
  ChatItemStatus,
  ConversationItem,
  ImageGroupGridProps,
} from '../types';
import { ImageMessage } from './ImageMessage';
import './ImageGroupGrid.css';

const MAX_TILES = 4;
/** In pixels, like the next. */
const TILE_SIZE = 116;
const MENU_HEIGHT = 150;

/** From the one that wants most to be known. */
const STATUSES: ChatItemStatus[] = ['failed', 'sending', 'sent', 'delivered', 'read'];

/** Pictures that somebody sent one after the other. */
export function ImageGroupGrid({ items, ...actions }: ImageGroupGridProps) {
  const [isWhole, setIsWhole] = useState(false);
  const last = items.at(-1);
  const shown = isWhole ? items : items.slice(0, MAX_TILES);
  const hidden = items.length - shown.length;
  if (!last) return null;
  return (
    <RunBubble item={{ ...last, status: leastStatus(items) }}>
      {shown.map((item, index) => (
        <ImageGroupTile
          key={item.id}
          {...actions}
          item={item}
          plusN={index === shown.length - 1 ? hidden : 0}
          onMore={() => setIsWhole(true)}
        />
      ))}
    </RunBubble>
  );
}

function RunBubble({ item, children }: { item: ChatItem; children: ReactNode }) {
  return (
    <MessageBubble {...useItemBubble(item)}>
      <div className="image-group">{children}</div>
    </MessageBubble>
  );
}

function meetingFileAddress({ raw }: ConversationItem): string | undefined {
  return (raw.conversation_type === 'meeting' && raw.file_url) || undefined;
}

function leastStatus(items: ChatItem[]): ChatItemStatus | undefined {
  return STATUSES.find((status) => items.some((item) => item.status === status));
}

export interface ImageGroupTileProps extends Omit<ChatItemActions, 'onTranslate'> {
  item: ConversationItem;
  /** How many more there are. */
  plusN: number;
  /** Shows them. */
  onMore?(): void;
}

export function ImageGroupTile(props: ImageGroupTileProps) {
  const { item, plusN, onMore, onForward, onInfo, onDelete } = props;
  const { t } = useTranslation();
  const entries: MenuEntry[] = [];
  if (onForward && !isUploading(item)) {
    const label = t('chat.contextMenu.forward');
    entries.push({ label, icon: <Forward size={16} />, onSelect: () => onForward(item) });
  }
  if (onInfo && item.isMine && !isUploading(item)) {
    const label = t('chat.contextMenu.info');
    entries.push({ label, icon: <Info size={16} />, onSelect: () => onInfo(item) });
  }
  if (onDelete) {
    const label = t('call.chat.remove');
    const icon = <Trash2 size={16} />;
    entries.push({ label, icon, onSelect: () => onDelete(item), destructive: true });
  }
  const showMore = ({ currentTarget }: MouseEvent) => {
    const tile = currentTarget.parentElement;
    flushSync(() => onMore?.());
    // The button that was pressed is gone.
    tile?.querySelector('button')?.focus();
  };
  return (
    <div className="image-group-tile" data-reveals>
      <div inert={plusN > 0}>
        <ImageMessage
          message={item.raw}
          isLocal={item.isMine}
          downloadUrl={meetingFileAddress(item)}
          square
          maxWidth={TILE_SIZE}
        />
      </div>
      {plusN > 0 && (
        <button type="button" className="image-group-more" onClick={showMore}>
          +{plusN}
        </button>
      )}
      {entries.length > 0 && <OptionsButton entries={() => entries} menuHeight={MENU_HEIGHT} />}
    </div>
  );
}
