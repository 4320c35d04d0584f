import { Forward, Info, Trash2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { classNames, type MenuEntry } from '../../core/ui';
import { OptionsButton } from '../items';
import type { ChatItemActions, ConversationItem, ImageGroupGridProps } from '../types';
import { ImageMessage } from './ImageMessage';
import './ImageGroupGrid.css';

const MAX_TILES = 4;
/** In pixels, like the next. */
const TILE_SIZE = 116;
const MENU_HEIGHT = 150;

/** Pictures that somebody sent one after the other. */
export function ImageGroupGrid({ items, ...actions }: ImageGroupGridProps) {
  const hidden = items.length - MAX_TILES;
  return (
    <div className={classNames('image-group', items[0]?.isMine && 'image-group-own')}>
      {items.slice(0, MAX_TILES).map((item, index) => (
        <ImageGroupTile
          key={item.id}
          {...actions}
          item={item}
          plusN={index === MAX_TILES - 1 ? hidden : 0}
        />
      ))}
    </div>
  );
}

export interface ImageGroupTileProps extends Omit<ChatItemActions, 'onTranslate'> {
  item: ConversationItem;
  /** How many more there are. */
  plusN: number;
}

export function ImageGroupTile({ item, plusN, onForward, onInfo, onDelete }: ImageGroupTileProps) {
  const { t } = useTranslation();
  const entries: MenuEntry[] = [];
  if (onForward) {
    const label = t('chat.contextMenu.forward');
    entries.push({ label, icon: <Forward size={16} />, onSelect: () => onForward(item) });
  }
  if (onInfo && item.isMine) {
    const label = t('chat.contextMenu.info');
    entries.push({ label, icon: <Info size={16} />, onSelect: () => onInfo(item) });
  }
  if (onDelete) {
    const label = t('call.chat.remove');
    const icon = <Trash2 size={16} />;
    entries.push({ label, icon, onSelect: () => onDelete(item), destructive: true });
  }
  return (
    <div className="image-group-tile">
      <ImageMessage message={item.raw} isLocal={item.isMine} square maxWidth={TILE_SIZE} />
      {plusN > 0 && <span className="media-veil image-group-more">+{plusN}</span>}
      {entries.length > 0 && <OptionsButton entries={() => entries} menuHeight={MENU_HEIGHT} />}
    </div>
  );
}
