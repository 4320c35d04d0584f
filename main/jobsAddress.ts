/** Where recordings become minutes. */
export interface JobsService {
  /** "https://" or "http://". */
  protocol: string;
  /** Host, with its port where it has one. */
  host: string;
  /** The service's own domain. Recordings and session tokens go to no host outside it. */
  domain: string;
}

/** Fails, with the reason, for anything that could lead a recording somewhere else. */
export function urlDelTrabajo(
  { protocol, host, domain }: JobsService,
  trabajo: unknown,
  tipo: string,
): string {
  if (tipo !== 'upload' && tipo !== 'complete') {
    throw new Error(`No sé qué es «${tipo}» en una subida`);
  }
  if (!Number.isSafeInteger(trabajo) || Number(trabajo) <= 0) {
    throw new Error(`«${trabajo}» no es un número de trabajo`);
  }
  if (!isJobsHost(host, domain)) throw new Error(`«${host}» no es un host que pueda usar`);
  if (protocol !== 'https://' && protocol !== 'http://') {
    throw new Error(`«${protocol}» no es un protocolo que pueda usar`);
  }
  return `${protocol}${host}/api/jobs/${trabajo}/${tipo}`;
}

function isJobsHost(host: string, domain: string): boolean {
  const name = host.match(/^([a-z0-9.-]+)(?::\d+)?$/i)?.[1]?.toLowerCase();
  if (!name) return false;
  return ['localhost', '127.0.0.1', domain].includes(name) || name.endsWith(`.${domain}`);
}
