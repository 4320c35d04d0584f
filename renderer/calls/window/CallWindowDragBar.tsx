import './CallWindowDragBar.css';

/** The call's window has no title bar: it is moved by its upper edge. */
export function CallWindowDragBar() {
  return <div className="call-window-drag-bar" />;
}
