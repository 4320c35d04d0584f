import type { UpdateClient, UpdateEvents } from '../desktopShell';
import { createListeners } from '../listeners';
import { download, type Fetch, request } from './download';
import { openInstallation } from './installation';
import { isNewer, PLATFORM, type Release, readRelease, releaseFile } from './release';

export interface UpdateClientNeeds {
  /** What starts the application: a link beside the folders of its versions. */
  program: string;
  /** The one that runs. */
  version: string;
  /** Base64 of the key whose owner signs the releases. */
  publicKey: string;
  fetch: Fetch;
  onBeforeQuit(listener: () => void): unknown;
  quit(): void;
  /** Starts the application again as soon as this process has ended. */
  startAgain(): void;
}

/** Keeps an unpacked archive current from a folder of static files. */
export function createUpdateClient(needs: UpdateClientNeeds): UpdateClient {
  const installation = openInstallation(needs.program);
  const events = createListeners<UpdateEvents>();
  let feed = '';
  let found: Release | undefined;
  let waiting: Release | undefined;
  let checking: Promise<Release> | undefined;
  let downloading: Promise<void> | undefined;

  async function readFeed(): Promise<Release> {
    events.fire('checking');
    const answer = await request(needs.fetch, `${feed}/${releaseFile(PLATFORM)}`);
    const release = readRelease(await answer.text(), needs.publicKey);
    if (!isNewer(release.version, needs.version) || !installation.mayChange()) {
      events.fire('not-available', release);
      return release;
    }
    found = release;
    events.fire('available', release);
    downloadFound().catch(() => {}); // told as an event
    return release;
  }

  async function makeReady(release: Release): Promise<void> {
    const { version, file, size, sha256 } = release;
    if (!installation.has(version)) {
      await installation.add(version, (archive) =>
        download({
          fetch: needs.fetch,
          address: `${feed}/${file}`,
          file: archive,
          size,
          sha256,
          onProgress: (progress) => events.fire('progress', progress),
        }),
      );
    }
    waiting = release;
    events.fire('downloaded', release);
  }

  function downloadFound(): Promise<void> {
    if (!found) return Promise.reject(new Error('There is no newer version to download'));
    downloading ??= tellFailure(makeReady(found)).finally(() => {
      downloading = undefined;
    });
    return downloading;
  }

  async function tellFailure<Result>(work: Promise<Result>): Promise<Result> {
    try {
      return await work;
    } catch (error) {
      events.fire('error', error as Error);
      throw error;
    }
  }

  needs.onBeforeQuit(() => {
    try {
      if (waiting) installation.use(waiting.version);
    } catch (error) {
      console.error('[UPDATES] The update was not installed:', error);
    }
  });

  return {
    setFeed(address) {
      feed = address;
      installation.tidy().catch((error) => {
        console.warn('[UPDATES] An older version stays on the disk:', error.message);
      });
    },
    check() {
      checking ??= tellFailure(readFeed()).finally(() => {
        checking = undefined;
      });
      return checking;
    },
    download: downloadFound,
    quitAndInstall({ restart }) {
      if (!waiting) throw new Error('No update waits');
      installation.use(waiting.version);
      if (restart) needs.startAgain();
      needs.quit();
    },
    on: events.on,
  };
}
