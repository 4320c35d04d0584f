import { summariseForLog } from './summariseForLog';

type Level = 'debug' | 'info' | 'warn' | 'error';

interface LoggerSetting {
  enabled: boolean;
  /** Nothing below it is printed. */
  level: Level;
}

type Print = (message: string, ...details: unknown[]) => void;

/** `log` is `info` by another name. */
export type Logger = Record<Level | 'log', Print>;

const RANKS: Record<Level, number> = { debug: 0, info: 1, warn: 2, error: 3 };
const DEFAULT_SETTING: LoggerSetting = { enabled: true, level: 'warn' };
const MAX_SUMMARY_LENGTH = 300;

silenceChatter();

/** One for each area of the application. They print to the page's console and nowhere else. */
export const logger = {
  auth: createLogger('AUTH'),
  socket: createLogger('SOCKET'),
  livekit: createLogger('LIVEKIT'),
  call: createLogger('CALL'),
  video: createLogger('VIDEO'),
  group: createLogger('GROUP'),
  translation: createLogger('TRANSLATION'),
  audio: createLogger('AUDIO'),
  network: createLogger('NETWORK'),
  contacts: createLogger('CONTACTS'),
  messages: createLogger('MESSAGES'),
  messaging: createLogger('MESSAGING'),
  diagnostics: createLogger('DIAGNOSTICS'),
  general: createLogger('APP'),
};

export function createLogger(tag: string, setting: LoggerSetting = DEFAULT_SETTING): Logger {
  const printAt =
    (level: Level): Print =>
    (message, ...details) => {
      if (!setting.enabled || RANKS[level] < RANKS[setting.level]) return;
      const time = new Date().toISOString().slice(11, 23);
      const line = `[${time}] [${tag}] [${level.toUpperCase()}] ${message}`;
      const summary = RANKS[level] >= RANKS.warn ? summariseAll(details) : '';
      console[level](line, ...details, ...(summary ? [summary] : []));
    };
  const info = printAt('info');
  return {
    debug: printAt('debug'),
    log: info,
    info,
    warn: printAt('warn'),
    error: printAt('error'),
  };
}

/** The shape of records, so that a line tells something where the console shows only "Object". */
function summariseAll(details: unknown[]): string {
  return details
    .filter((detail) => typeof detail === 'object' && detail !== null && !(detail instanceof Error))
    .map((detail) => summariseForLog(detail, 2))
    .join(' ')
    .slice(0, MAX_SUMMARY_LENGTH);
}

/** Also for the libraries in the window: only warnings and errors are ever printed. */
function silenceChatter(): void {
  const silence = () => {};
  console.log = silence;
  console.debug = silence;
  console.info = silence;
}
