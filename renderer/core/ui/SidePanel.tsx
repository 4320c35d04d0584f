import { X } from 'lucide-react';
import { type ComponentProps, type KeyboardEvent, type ReactNode, useId, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { classNames } from './classNames';
import { IconButton } from './IconButton';
import { useFocusReturn } from './useFocusReturn';
import './SidePanel.css';

export interface SidePanelProps
  extends Pick<ComponentProps<'section'>, 'onDragOver' | 'onDragLeave' | 'onDrop'> {
  icon?: ReactNode;
  title: ReactNode;
  subtitle?: ReactNode;
  onClose: () => void;
  children: ReactNode;
  /** Keeps the lower half while the rest scrolls above it. */
  lower?: ReactNode;
  className?: string;
}

/** Stands beside the open screen, or beside a call. */
export function SidePanel(props: SidePanelProps) {
  const { icon, title, subtitle, onClose, children, lower, className, ...drags } = props;
  const { t } = useTranslation();
  const id = useId();
  const panel = useRef<HTMLElement>(null);
  useFocusReturn(panel);
  const closeOnEscape = (event: KeyboardEvent) => {
    if (event.key === 'Escape') onClose();
  };
  return (
    <section
      {...drags}
      ref={panel}
      className={classNames('side-panel', className)}
      aria-labelledby={id}
      onKeyDown={closeOnEscape}
    >
      <header className="side-panel-header">
        {icon}
        <div className="side-panel-words">
          <h2 id={id}>{title}</h2>
          {subtitle && <p>{subtitle}</p>}
        </div>
        <IconButton label={t('common.close')} onClick={onClose}>
          <X size={18} />
        </IconButton>
      </header>
      <div className="side-panel-body">{children}</div>
      {lower && <div className="side-panel-lower">{lower}</div>}
    </section>
  );
}
