import { ChevronDown, ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import './SettingRow.css';

export interface SettingRowProps {
  icon?: ReactNode;
  label: ReactNode;
  description?: ReactNode;
  /** One switch or list, which the row names. */
  control?: ReactNode;
  /** Anything else at the row's end, such as several buttons or the present value. */
  children?: ReactNode;
  /** Makes the whole row a button. */
  onClick?: () => void;
  /** Of a row that opens something below itself, in place of one that leads elsewhere. */
  isOpen?: boolean;
  disabled?: boolean;
}

/** One setting, in a `Card` or in a panel. */
export function SettingRow(props: SettingRowProps) {
  const { icon, label, description, control, children, onClick, isOpen, disabled } = props;
  const content = (
    <>
      {icon}
      <span className="setting-row-words">
        {label}
        {description && <span className="setting-row-description">{description}</span>}
      </span>
      {control}
      {children && <span className="setting-row-value">{children}</span>}
    </>
  );
  if (control) {
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is among the content.
    return <label className="setting-row">{content}</label>;
  }
  if (!onClick) return <div className="setting-row">{content}</div>;
  return (
    <button
      type="button"
      className="setting-row"
      aria-expanded={isOpen}
      onClick={onClick}
      disabled={disabled}
    >
      {content}
      {isOpen === undefined ? <ChevronRight size={16} /> : <ChevronDown size={16} />}
    </button>
  );
}
