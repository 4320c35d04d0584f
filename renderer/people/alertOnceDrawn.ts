/** The window stands still behind an alert: first it gets the time to show what has changed. */
export function alertOnceDrawn(text: string): void {
  requestAnimationFrame(() => setTimeout(() => alert(text)));
}
