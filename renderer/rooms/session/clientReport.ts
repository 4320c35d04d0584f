import { getRequestToken, requestService } from '../../core/net';

export type ReportStage = 'livekit_connect' | 'microphone' | 'camera' | 'lobby_socket';

const REPORT_TIMEOUT_MS = 10_000;
const MAX_ERROR_LENGTH = 64;

const reported = new Set<ReportStage>();

/**
 * Tells the service once at which stage a person couldn't take part, so that its people see what keeps
 * others out. Nobody waits for it.
 */
export function sendClientReport(
  meetingId: string | undefined,
  stage: ReportStage,
  error = 'Error',
  token?: string,
): void {
  if (!meetingId || reported.has(stage)) return;
  reported.add(stage);
  post(meetingId, { stage, error: error.slice(0, MAX_ERROR_LENGTH) }, token).catch(() => {});
}

async function post(meetingId: string, report: object, givenToken?: string): Promise<void> {
  const token = givenToken ?? (await getRequestToken());
  if (!token) return;
  await requestService(`/scheduled-meetings/${encodeURIComponent(meetingId)}/client-report`, {
    method: 'POST',
    keepalive: true,
    token,
    body: report,
    timeoutMs: REPORT_TIMEOUT_MS,
  });
}
