import type { ReactNode } from 'react';
import { classNames } from '../../core/ui';
import type { DocumentMessageProps } from '../types';
import './DocumentCard.css';

export interface DocumentCardProps {
  name: string;
  icon: ReactNode;
  details: ReactNode;
  onPress?: () => void;
  /** After the text, inside what is pressed. */
  mark?: ReactNode;
  isMissing?: boolean;
  /** Further controls. */
  children?: ReactNode;
  onContextMenu?: DocumentMessageProps['onContextMenu'];
}

/** Shorter ones have room. */
const LONG_NAME = 16;
const ENDING = /\.[^.\s]{1,8}$/;

/** A file in a chat: what it is, and what a press does with it. */
export function DocumentCard(props: DocumentCardProps) {
  const { name, icon, details, onPress, mark, isMissing, children, onContextMenu } = props;
  const Face = onPress ? 'button' : 'div';
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a menu that also has its own button.
    <div
      className={classNames('document', isMissing && 'document-missing')}
      onContextMenu={onContextMenu}
    >
      <Face className="document-face" {...(onPress && { type: 'button', onClick: onPress })}>
        <span className="document-icon">{icon}</span>
        <span className="document-words">
          <FileName name={name} />
          <span className="document-details" dir="auto">
            {details}
          </span>
        </span>
        {mark}
      </Face>
      {children}
    </div>
  );
}

/** A long one is cut before its ending, which says what the file is. */
function FileName({ name }: { name: string }) {
  const ending = name.length > LONG_NAME ? name.match(ENDING)?.[0] : undefined;
  if (!ending) {
    return (
      <span className="document-name" dir="auto" title={name}>
        {name}
      </span>
    );
  }
  return (
    <span role="img" aria-label={name} className="document-long-name" dir="auto" title={name}>
      <span className="document-name">{name.slice(0, -ending.length)}</span>
      <span className="document-name">{ending}</span>
    </span>
  );
}
