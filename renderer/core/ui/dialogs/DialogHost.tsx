import { Fragment, type ReactElement } from 'react';
import { create } from 'zustand';
import { AlertDialog } from './AlertDialog';

/** In the order in which they were asked for. */
const dialogStore = create<{ dialogs: ReactElement[] }>()(() => ({ dialogs: [] }));
let latestNumber = 0;

/** Each window has one of these. It shows one dialog after the other. */
export function DialogHost() {
  return dialogStore(({ dialogs }) => dialogs[0]) ?? null;
}

/**
 * For services and stores, and for what must outlive its screen. Unlike one of the engine's own, such a
 * dialog leaves the window running: messages arrive behind it, and a call rings.
 */
export function showDialog(draw: (close: () => void) => ReactElement): void {
  latestNumber += 1;
  const dialog = <Fragment key={latestNumber}>{draw(close)}</Fragment>;
  dialogStore.setState(({ dialogs }) => ({ dialogs: [...dialogs, dialog] }));

  function close() {
    dialogStore.setState(({ dialogs }) => ({ dialogs: dialogs.filter((one) => one !== dialog) }));
  }
}

/** Tells something that must not be missed. */
export function showAlert(text: string): void {
  showDialog((close) => <AlertDialog onClose={close}>{text}</AlertDialog>);
}
