import type { ReactNode } from 'react';
import { AppConfigProvider } from '../../core/configuration';
import {
  DialogHost,
  ErrorBoundary,
  type ErrorBoundaryProps,
  TextFieldMenu,
  ThemeProvider,
} from '../../core/ui';

interface WindowProvidersProps extends Pick<ErrorBoundaryProps, 'onError'> {
  children: ReactNode;
}

/** What the screens of every window rely on. */
export function WindowProviders({ onError, children }: WindowProvidersProps) {
  return (
    <ErrorBoundary onError={onError}>
      <ThemeProvider>
        <AppConfigProvider>{children}</AppConfigProvider>
        <DialogHost />
        <TextFieldMenu />
      </ThemeProvider>
    </ErrorBoundary>
  );
}
