import type { TFunction } from 'i18next';
import {
  Copy,
  Forward,
  Info,
  Languages,
  ListChecks,
  type LucideIcon,
  Pencil,
  Reply,
  Trash2,
} from 'lucide-react';
import { copyToClipboard } from '../../core/copyToClipboard';
import { asRecord } from '../../core/net';
import type { MenuEntry } from '../../core/ui';
import { focusComposer } from '../helpers/textField';
import type { ChatAdapter, ChatItem, ChatItemActions, ChatSelection } from '../types';

interface MessageMenuOptions extends ChatItemActions {
  item: ChatItem;
  adapter: ChatAdapter;
  onReply?(item: ChatItem): void;
  selection?: ChatSelection;
  startEdit(): void;
}

export function isUploading({ raw }: ChatItem): boolean {
  return asRecord(raw).file_status === 'uploading';
}

/** What one may do with a message now. */
export function messageMenu(options: MessageMenuOptions, t: TFunction): MenuEntry[] {
  const { item, adapter, selection, onReply, onTranslate, onForward, onInfo, onDelete } = options;
  const { capabilities, canEdit, canDelete, remove } = adapter;
  const entry = (Icon: LucideIcon, label: string, onSelect: () => unknown): MenuEntry => ({
    icon: <Icon size={16} />,
    label,
    onSelect,
  });

  const removal = capabilities.delete &&
    canDelete(item) && {
      ...entry(Trash2, t('call.chat.remove'), () => (onDelete ? onDelete(item) : remove(item.id))),
      destructive: true,
    };
  // A file on its way is no message yet that anything could refer to.
  if (isUploading(item)) return removal ? [removal] : [];

  const entries = [
    capabilities.reply && onReply && entry(Reply, t('chat.contextMenu.reply'), () => onReply(item)),
    capabilities.edit && canEdit(item) && entry(Pencil, t('call.chat.edit'), options.startEdit),
    capabilities.translate &&
      onTranslate &&
      item.text &&
      entry(Languages, t('chat.contextMenu.translate'), () => onTranslate(item)),
    item.text &&
      entry(Copy, t('chat.copy'), () => {
        void copyToClipboard(item.text);
        focusComposer();
      }),
    capabilities.forward &&
      onForward &&
      entry(Forward, t('chat.contextMenu.forward'), () => onForward(item)),
    capabilities.info &&
      item.isMine &&
      onInfo &&
      entry(Info, t('chat.contextMenu.info'), () => onInfo(item)),
    selection && entry(ListChecks, t('chat.contextMenu.select'), () => selection.onEnter(item)),
    removal,
  ];
  return entries.filter((shown) => typeof shown === 'object');
}
