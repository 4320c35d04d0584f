import {
  captureConsoleIntegration,
  consoleIntegration,
  createStackParser,
  createTransport,
  type Event,
  eventFiltersIntegration,
  initAndBind,
  linkedErrorsIntegration,
} from '@sentry/core';
import {
  nodeStackLineParser,
  ServerRuntimeClient,
  type ServerRuntimeClientOptions,
} from '@sentry/core/server';
import type { PageReport } from '../../shell/desktopShell';

export interface ReportClientOptions {
  dsn: string;
  release: string;
  environment: string;
  /** The last step before sending; null drops the report. */
  filter: (report: Event) => Event | null;
}

export interface ReportClient {
  isEnabled(): boolean;
  addPageReport(report: PageReport): void;
}

/** From now on every error line of the console becomes a report. */
export function startReportClient(options: ReportClientOptions): ReportClient {
  const stackParser = createStackParser(nodeStackLineParser());

  /** Here and not in `beforeSend`, which the client's reports of its own failures would bypass. */
  class FilteringClient extends ServerRuntimeClient {
    override sendEvent(event: Event): void {
      const filtered = options.filter(event);
      if (filtered) super.sendEvent(filtered);
    }
  }

  const client = initAndBind(FilteringClient, {
    dsn: options.dsn,
    enabled: true,
    release: options.release,
    environment: options.environment,
    platform: 'node',
    stackParser,
    transport: sendWithFetch,
    // The pages' router announces the changes of its next version over and over.
    ignoreErrors: [/Future Flag Warning/i],
    tracesSampleRate: 0,
    traceLifecycle: 'static',
    sendClientReports: false,
    integrations: [
      eventFiltersIntegration(),
      linkedErrorsIntegration(),
      // In this order a report does not hold its own line once more among the lines before it.
      captureConsoleIntegration({ levels: ['error'] }),
      consoleIntegration({ levels: ['warn', 'error'] }),
    ],
  });

  return {
    isEnabled: () => client.getOptions().enabled !== false,
    addPageReport({ kind, name, message, stack, address, contexts }) {
      client.captureEvent({
        level: 'error',
        platform: 'javascript',
        request: { url: address },
        contexts,
        exception: {
          values: [
            {
              type: name,
              value: message,
              stacktrace: { frames: stackParser(stack) },
              mechanism: { type: kind, handled: false },
            },
          ],
        },
      });
    },
  };
}

function sendWithFetch(
  options: Parameters<ServerRuntimeClientOptions['transport']>[0],
): ReturnType<ServerRuntimeClientOptions['transport']> {
  return createTransport(options, async ({ body }) => {
    const { url, headers } = options;
    const { fetch } = await import('../outside');
    const response = await fetch(url, { method: 'POST', headers, body });
    await response.arrayBuffer();
    return {
      statusCode: response.status,
      headers: {
        'x-sentry-rate-limits': response.headers.get('x-sentry-rate-limits'),
        'retry-after': response.headers.get('retry-after'),
      },
    };
  });
}
