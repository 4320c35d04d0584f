import type { Connection } from './connection';
import { isEngineShortcut } from './shortcuts';

/**
 * Keeps the engine from acting as a browser. Each listener sits at the window and takes back only what
 * the engine would do by itself: all but the keys after the page's own listeners, which may want it.
 */
export function preventEngineDefaults(connection: Connection): void {
  const unless = (isWanted: (event: never) => boolean) => (event: Event) => {
    if (!isWanted(event as never)) event.preventDefault();
  };
  addEventListener(
    'keydown',
    unless((event: KeyboardEvent) => !isEngineShortcut(event)),
    // An open menu or dialog keeps its keys to itself.
    { capture: true },
  );
  addEventListener(
    'contextmenu',
    unless(() => false),
  );
  // A file or link that is dropped beside its place would open in a window of its own.
  addEventListener('dragover', unless(isTextForField));
  addEventListener('drop', unless(isTextForField));
  addEventListener(
    'wheel',
    unless((event: WheelEvent) => !event.ctrlKey),
    { passive: false },
  );

  addEventListener('mousedown', (event) => {
    if (event.button !== 0 || event.defaultPrevented || !isDragStrip(event.target)) return;
    event.preventDefault();
    void connection.askShell('move-window');
  });
}

function isTextForField(event: DragEvent): boolean {
  const [target] = event.composedPath();
  const isField =
    target instanceof HTMLInputElement ||
    target instanceof HTMLTextAreaElement ||
    (target instanceof HTMLElement && target.isContentEditable);
  return isField && !event.dataTransfer?.types.includes('Files');
}

/** The property is inherited, so a button in a strip takes itself out with "no-drag". */
function isDragStrip(target: EventTarget | null): boolean {
  return (
    target instanceof Element &&
    getComputedStyle(target).getPropertyValue('-webkit-app-region') === 'drag'
  );
}
