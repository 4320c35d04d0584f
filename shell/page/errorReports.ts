import type { PageReport } from '../desktopShell';
import type { Connection } from './connection';

/** Hands over what nobody on the page catches, from its first script on. */
export function reportUncaughtErrors(connection: Connection): void {
  const report = (kind: PageReport['kind'], thrown: unknown, message: string) => {
    // A report that can't be handed over must not become the next error.
    connection.askShell('report', describe(kind, thrown, message)).catch(() => {});
  };
  addEventListener('error', (event) => {
    // Files that don't load raise the same event, at their element.
    if (event.target === window) report('error', event.error, event.message);
  });
  addEventListener('unhandledrejection', ({ reason }) => {
    report('unhandled-rejection', reason, String(reason));
  });
}

function describe(kind: PageReport['kind'], thrown: unknown, message: string): PageReport {
  const address = location.href;
  if (!(thrown instanceof Error)) return { kind, name: 'Error', message, stack: '', address };
  const { name, stack = '' } = thrown;
  const { contexts } = thrown as { contexts?: PageReport['contexts'] };
  return { kind, name, message: thrown.message, stack, address, contexts };
}
