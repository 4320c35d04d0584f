import { useTranslation } from 'react-i18next';
import { classNames } from './classNames';
import './Spinner.css';

export interface SpinnerProps {
  /** In pixels. */
  size?: number;
  /** What is awaited; an empty text where words beside it already say so. */
  label?: string;
  className?: string;
}

/** A thin open ring in the colour of the text around it. */
export function Spinner({ size = 16, label, className }: SpinnerProps) {
  const { t } = useTranslation();
  const name = label ?? t('common.loading');
  return (
    <div
      className={classNames('spinner', className)}
      style={{ width: size, height: size }}
      {...(name ? { role: 'status', 'aria-label': name } : { 'aria-hidden': true })}
    />
  );
}
