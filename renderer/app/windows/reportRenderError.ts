import type { ErrorInfo } from 'react';

/** Hands over what an error boundary has caught, which the engine does not see. */
export function reportRenderError(thrown: unknown, info: ErrorInfo): void {
  const componentStack = info.componentStack || 'sin pila de componentes';
  try {
    const error = thrown instanceof Error ? thrown : new Error(String(thrown));
    reportError(Object.assign(error, { contexts: { react: { componentStack } } }));
  } catch {
    // An error may be frozen. The boundary has logged it.
  }
}
