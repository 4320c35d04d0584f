import type { DialogControl, FileFilter, ShellWindow } from '../desktopShell';
import type { DevTools, DevToolsSession } from './devTools';

/** What a dialog is opened with: the page of its window, and the engine behind it. */
export interface DialogPage {
  session: DevToolsSession;
  devTools: DevTools;
}

/** The engine's own file dialogs, for desktops that offer none. */
export function createEngineDialogs(pageOf: (window: ShellWindow) => DialogPage): DialogControl {
  return {
    async open(parent, options) {
      const { session } = pageOf(parent);
      const chosen = await session.send('Runtime.evaluate', {
        expression: `(${chooseFiles})(${JSON.stringify(acceptedNames(options.filters))}, ${options.multiple})`,
        userGesture: true,
        awaitPromise: true,
      });
      const { objectId } = chosen.result;
      return objectId ? readPaths(session, objectId) : null;
    },

    async save(parent, { defaultName }) {
      const { session, devTools } = pageOf(parent);
      await devTools.send('Browser.setDownloadBehavior', {
        behavior: 'default',
        eventsEnabled: true,
      });
      return new Promise((resolve, reject) => {
        // The person chooses the place of an empty download, which the caller then writes over.
        let guid: string | undefined;
        const removers = [
          devTools.on('Browser.downloadWillBegin', (download) => {
            guid ??= download.guid;
          }),
          devTools.on('Browser.downloadProgress', (download) => {
            if (download.guid !== guid || download.state === 'inProgress') return;
            stop();
            resolve(download.state === 'completed' ? (download.filePath ?? null) : null);
          }),
        ];
        const stop = () => {
          for (const remove of removers) remove();
        };
        session
          .send('Runtime.evaluate', {
            expression: `(${downloadNothing})(${JSON.stringify(defaultName)})`,
            userGesture: true,
          })
          .catch((error) => {
            stop();
            reject(error);
          });
      });
    },
  };
}

/** The real paths of files that a page only knows by their names. */
async function readPaths(session: DevToolsSession, listId: string): Promise<string[]> {
  const paths: string[] = [];
  for (;;) {
    const { result } = await session.send('Runtime.callFunctionOn', {
      objectId: listId,
      functionDeclaration: 'function (index) { return this[index]; }',
      arguments: [{ value: paths.length }],
    });
    if (!result.objectId) return paths;
    const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId });
    paths.push(path);
  }
}

function acceptedNames(filters: FileFilter[]): string {
  const extensions = filters.flatMap((filter) => filter.extensions);
  return extensions.includes('*') ? '' : extensions.map((extension) => `.${extension}`).join(',');
}

/** Both run in the page, as text. */
const chooseFiles = `(accept, multiple) => new Promise((resolve) => {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple });
  input.onchange = () => resolve(input.files);
  input.oncancel = () => resolve(null);
  input.click();
})`;

const downloadNothing = `(name) => {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([]));
  link.download = name;
  link.click();
}`;
