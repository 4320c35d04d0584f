import type { AppControl, DesktopShell, PageReport } from '../../shell/desktopShell';
import { claveDeAgrupacion } from './claveDeAgrupacion';
import { elLimitador, type Limiter } from './elLimitador';
import { elLimpiador } from './elLimpiador';
import type { ReportClient } from './reportClient';

/** Sends what goes wrong to the collector, if there is one, without secrets and without content. */
export interface Informes {
  /** Whether reports are sent from now on. Begins only once. */
  start(): Promise<boolean>;
  /** Dropped while nothing is sent. */
  addPageReport(report: PageReport): void;
  estado(): { hayDondeMandarlos: boolean; enviando: boolean };
}

/** `buildDsn` is the collector's address with its public key, empty for none. */
export function createInformes(
  app: Pick<AppControl, 'version' | 'isPackaged'>,
  buildDsn: string,
): Informes {
  const dsn = process.env.GLITCHTIP_DSN?.trim() || buildDsn;
  let client: ReportClient | undefined;
  let starting: Promise<boolean> | undefined;

  async function start(): Promise<boolean> {
    if (!dsn) {
      console.log('📋 [MAIN] Sin GLITCHTIP_DSN: los informes de error no se envían');
      return false;
    }
    const release = app.version || 'desconocida';
    // Loading the client takes longer than the rest of this folder, and most have no collector.
    const { startReportClient } = await import('./reportClient');
    const limiter = elLimitador(Date.now);
    client = startReportClient({
      dsn,
      release,
      environment: app.isPackaged ? 'produccion' : 'desarrollo',
      filter: (report) => filterReport(report, limiter),
    });
    console.log(`📋 [MAIN] Informes de error activos (${release})`);
    return true;
  }

  return {
    start: () => (starting ??= start()),
    addPageReport: (report) => client?.addPageReport(report),
    estado: () => ({
      hayDondeMandarlos: dsn !== '',
      enviando: client?.isEnabled() ?? false,
    }),
  };
}

export function registerErrorReports(shell: DesktopShell, needs: { informes: Informes }): void {
  shell.ipc.handle('informes:estado', () => needs.informes.estado());
  shell.ipc.onPageReport((_sender, report) => needs.informes.addPageReport(report));
}

interface Report {
  level?: string;
  extra?: Record<string, unknown>;
}

/** What leaves of a report; null when it stays here. */
export function filterReport<Kind extends Report>(report: Kind, limiter: Limiter): Kind | null {
  if (report.level && report.level !== 'error' && report.level !== 'fatal') return null;

  const key = claveDeAgrupacion(report);
  if (!limiter.permite(key)) return null;
  const repeats = limiter.repeticionesDescartadas(key);
  const counted =
    repeats > 0 ? { ...report, extra: { ...report.extra, veces_que_se_repitio: repeats } } : report;
  try {
    return elLimpiador(counted) as Kind;
  } catch (error) {
    console.error('📋 [MAIN] El limpiador falló: se descarta el informe', error);
    return null;
  }
}
