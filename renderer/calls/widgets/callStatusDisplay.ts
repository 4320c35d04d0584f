import type { CallPhase } from '../oneToOne/callStore';

export type Tone = 'secondary' | 'info' | 'success' | 'warning' | 'danger';

export const callStatusDisplay = {
  idle: { key: null, tone: 'secondary', isBusy: false },
  initiating: { key: 'call.initiating', tone: 'info', isBusy: true },
  ringing: { key: 'call.ringing', tone: 'info', isBusy: true },
  connecting: { key: 'call.connecting', tone: 'info', isBusy: true },
  connected: { key: 'call.connected', tone: 'success', isBusy: false },
  ending: { key: 'call.ending', tone: 'warning', isBusy: true },
  ended: { key: 'call.callEnded', tone: 'secondary', isBusy: false },
  error: { key: 'common.error', tone: 'danger', isBusy: false },
} as const satisfies Record<CallPhase, { key: string | null; tone: Tone; isBusy: boolean }>;
