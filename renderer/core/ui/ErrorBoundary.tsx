import { Component, type ErrorInfo, type ReactNode } from 'react';
import { desktopApi, hasDesktop } from '../desktop';
import { logger } from '../log';
import { ErrorScreen } from './ErrorScreen';

export interface ErrorBoundaryProps {
  /** In place of the usual error screen. */
  fallback?: ReactNode;
  onError?: (error: unknown, info: ErrorInfo) => void;
  children?: ReactNode;
}

interface ErrorBoundaryState {
  /** Boxed: anything can be thrown, also nothing. */
  failure: { error: unknown } | null;
  componentStack: string;
}

/** Keeps a failing screen from taking the window down. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { failure: null, componentStack: '' };

  static getDerivedStateFromError(error: unknown): Partial<ErrorBoundaryState> {
    return { failure: { error } };
  }

  override componentDidCatch(error: unknown, info: ErrorInfo): void {
    logger.general.error('[ErrorBoundary] Uncaught error:', error);
    logger.general.error('[ErrorBoundary] Component stack:', info.componentStack);
    this.setState({ componentStack: info.componentStack ?? '' });
    this.props.onError?.(error, info);
  }

  override render(): ReactNode {
    const { failure, componentStack } = this.state;
    if (!failure) return this.props.children;
    return (
      this.props.fallback ?? (
        <ErrorScreen
          error={failure.error}
          componentStack={componentStack}
          onReload={reloadWindow}
          onReset={() => this.setState({ failure: null, componentStack: '' })}
        />
      )
    );
  }
}

function reloadWindow(): void {
  if (hasDesktop()) void desktopApi.windowAction('reload');
  else location.reload();
}
