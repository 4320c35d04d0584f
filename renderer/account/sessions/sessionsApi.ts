/*
 * Reads the account's sessions from the service and closes them, one or several at a time. Reading
 * goes through readSessions, which turns an answer of unknown shape into sorted entries; the
 * closing methods all end in isAccepted. Failures are logged here and come out as undefined or
 * false, so callers check the result and need no catch.
 */
import { logger, urlTemplate } from '../../core/log';
import {
  answerFields,
  asList,
  asRecord,
  readText,
  requestService,
  type ServiceRequest,
  safeJsonParse,
} from '../../core/net';
import { type DeviceClass, deviceClassOf } from './deviceClass';

/** One device on which the account is signed in. */
export interface SessionEntry {
  id: string;
  clase: DeviceClass;
  /** What its owner calls the device. */
  nombre?: string;
  ip?: string;
  /** When it signed in, as the service tells it. */
  creada?: string;
  esLaDeAhora: boolean;
}

/** Where the account is signed in. Nothing here rejects: a failure is logged and answered. */
export class SessionsApi {
  private static readonly instance = new SessionsApi();

  static getInstance(): SessionsApi {
    return SessionsApi.instance;
  }

  /** The current one first, then the newest. Nothing when they can't be read. */
  async lasSesiones(): Promise<SessionEntry[] | undefined> {
    try {
      const answer = await requestService('/sessions');
      // The body is read inside the try, so an answer that can't be parsed is logged and gives
      // undefined as well.
      if (answer.ok) return readSessions(await answer.json());
      logger.auth.warn(`[Sessions] No se pudo leer la lista: ${answer.status}`);
    } catch (error) {
      logger.auth.error('[Sessions] No se pudo leer la lista:', error);
    }
    return undefined;
  }

  cerrarLa(id: string): Promise<boolean> {
    // Encoding keeps the id within one path segment, whatever it holds: "a/b" becomes "a%2Fb".
    return isAccepted(`/sessions/${encodeURIComponent(id)}`, {
      method: 'DELETE',
      refused: 'No se pudo cerrar la sesión:',
      failed: 'No se pudo cerrar la sesión:',
    });
  }

  cerrarLasDemas(): Promise<boolean> {
    return post('/sessions/close-others');
  }

  /** This one too. */
  cerrarTodas(): Promise<boolean> {
    return post('/sessions/close-all');
  }
}

export const sessionsApi = SessionsApi.getInstance();

function post(path: string): Promise<boolean> {
  const action = urlTemplate(path);
  return isAccepted(path, {
    method: 'POST',
    body: {},
    refused: `${action} no fue aceptado:`,
    failed: `${action} falló:`,
  });
}

/**
 * Tells two failures apart in the log: refused goes with the status of an answer that isn't ok,
 * failed with the error of a request that threw. Both give false. The two texts are taken out
 * first, so only the rest is passed on as the request.
 */
async function isAccepted(
  path: string,
  { refused, failed, ...request }: ServiceRequest & { refused: string; failed: string },
): Promise<boolean> {
  try {
    const answer = await requestService(path, request);
    if (!answer.ok) logger.auth.warn(`[Sessions] ${refused} ${answer.status}`);
    return answer.ok;
  } catch (error) {
    logger.auth.error(`[Sessions] ${failed}`, error);
    return false;
  }
}

function readSessions(body: unknown): SessionEntry[] {
  // toEntry gives a list of one or none, so flatMap drops the unusable entries without a separate
  // filter.
  return asList(answerFields(body).sessions).flatMap(toEntry).sort(byImportance);
}

function toEntry(session: unknown): SessionEntry[] {
  const fields = asRecord(session);
  const id = readText(fields, 'id');
  // Without an id a session could be neither closed nor told apart in the list.
  if (!id) return [];
  const info = readText(fields, 'device_info');
  // The device details come as JSON text inside a field. Their device_name serves only when the
  // session has none of its own.
  const details = asRecord(safeJsonParse(info ?? ''));
  return [
    {
      id,
      clase: deviceClassOf(info),
      nombre: readText(fields, 'device_name') ?? readText(details, 'device_name'),
      ip: readText(fields, 'ip_address'),
      creada: readText(fields, 'created_at'),
      esLaDeAhora: fields.is_current === true,
    },
  ];
}

function byImportance(one: SessionEntry, other: SessionEntry): number {
  // The current session goes before the others whatever its time; times are compared only between
  // entries that are alike in this.
  if (one.esLaDeAhora !== other.esLaDeAhora) return one.esLaDeAhora ? -1 : 1;
  const [time = '', otherTime = ''] = [one.creada, other.creada];
  if (time === otherTime) return 0;
  // Times are compared as text, which follows the order in time only while the service writes them
  // all in one sortable format.
  return time > otherTime ? -1 : 1;
}
