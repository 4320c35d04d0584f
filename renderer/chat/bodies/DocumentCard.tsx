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
          <span className="document-name" dir="auto" title={name}>
            {name}
          </span>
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
