export type AppState = 'foreground' | 'background';

export function currentAppState(): AppState {
  return document.visibilityState === 'visible' ? 'foreground' : 'background';
}

/** Tells each change. Coming back, the window also knows for how long it was away. */
export function watchForeground(onChange: (state: AppState, backgroundMs: number) => void): void {
  let state = currentAppState();
  let changedAt = Date.now();
  document.addEventListener('visibilitychange', () => {
    if (currentAppState() === state) return;
    const elapsedMs = Date.now() - changedAt;
    state = currentAppState();
    changedAt = Date.now();
    onChange(state, state === 'foreground' ? elapsedMs : 0);
  });
}
