import type { ComponentProps, ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from './Button';
import { classNames } from './classNames';
import './states.css';

export interface EmptyStateProps {
  /** 28 pixels in size. */
  icon: ReactNode;
  /** One line. */
  children: ReactNode;
  className?: string;
}

/** Stands where a list has nothing to show. */
export function EmptyState({ icon, children, className }: EmptyStateProps) {
  return (
    <div className={classNames('state-view', className)}>
      {icon}
      <p>{children}</p>
    </div>
  );
}

export interface FailedStateProps extends EmptyStateProps {
  onRetry: () => void;
  isRetrying?: boolean;
}

/** Stands where something could not be loaded, with the way out. */
export function FailedState({ icon, children, className, onRetry, isRetrying }: FailedStateProps) {
  const { t } = useTranslation();
  return (
    <div className={classNames('state-view', className)} role="alert">
      {icon}
      <p>{children}</p>
      <Button variant="outline" size="sm" onClick={onRetry} isLoading={isRetrying}>
        {t('common.retry')}
      </Button>
    </div>
  );
}

/** A grey shape of what will come; its `style` gives the size. */
export function Skeleton({ className, ...rest }: ComponentProps<'div'>) {
  return <div aria-hidden {...rest} className={classNames('skeleton', className)} />;
}
