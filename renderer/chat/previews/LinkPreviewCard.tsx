import { X } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { linkPreviewService } from '../../conversations';
import { nonEmptyText } from '../../core/net';
import { breakable, classNames, IconButton, Picture } from '../../core/ui';
import type { LinkPreviewCardProps } from '../types';
import { openWebAddress } from './openWebAddress';
import {
  previewImageAddress,
  useOwnPreviewImage,
  useReceivedPreviewThumbnail,
} from './previewPictures';
import './LinkPreviewCard.css';

/** What the page behind a link says of itself. A press opens it in the browser. */
export function LinkPreviewCard(props: LinkPreviewCardProps) {
  const { preview, isLocal = false, inMessage = false, onRemove, groupId } = props;
  const { t } = useTranslation();
  // Whoever sent the message may have put anything in place of a text.
  const title = nonEmptyText(preview.title);
  const description = nonEmptyText(preview.description);
  // Nor may the card name another site than the one that it opens.
  const domain = linkPreviewService.extractDomain(preview.url ?? '');
  const image = previewImageAddress(preview.image, isLocal);
  const fileId = nonEmptyText(preview.thumbnail_file_id);
  const ownPicture = useOwnPreviewImage(image);
  const receivedPicture = useReceivedPreviewThumbnail(fileId, { saltar: Boolean(image), groupId });
  const picture = image ? ownPicture : receivedPicture;
  const [broken, setBroken] = useState<string>();
  // Its place is kept while it comes: the text must not move.
  const hasPicture =
    Boolean(image || fileId) && picture !== null && (!picture || picture !== broken);
  if (!nonEmptyText(preview.domain) && !title && !description && !hasPicture) return null;

  return (
    <div className={classNames('link-card', inMessage && 'link-card-in-message')}>
      <button
        type="button"
        className="link-card-page"
        title={preview.url}
        onClick={(event) => {
          event.stopPropagation();
          openWebAddress(preview.url);
        }}
      >
        {hasPicture && (
          <span className="link-card-picture">
            {picture && (
              <Picture
                src={picture}
                alt={title ?? preview.url ?? ''}
                onError={() => setBroken(picture)}
              />
            )}
          </span>
        )}
        <span className="link-card-words">
          {domain && (
            <span className="link-card-domain" dir="rtl">
              <bdi>{domain}</bdi>
            </span>
          )}
          {title && (
            <span className="link-card-title" dir="auto">
              {breakable(title)}
            </span>
          )}
          {description && (
            <span className="link-card-description" dir="auto">
              {breakable(description)}
            </span>
          )}
        </span>
      </button>
      {onRemove && (
        <IconButton label={t('common.remove')} className="link-card-remove" onClick={onRemove}>
          <X size={16} />
        </IconButton>
      )}
    </div>
  );
}
