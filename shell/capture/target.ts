import type { RandrExtension, XCrtc } from 'x11';
import type { XConnection } from '../x11';

/** What a source's id names on the display. */
export type CaptureTarget = { kind: 'screen'; crtc: number } | { kind: 'window'; window: number };

export function toSourceId(target: CaptureTarget): string {
  return target.kind === 'screen' ? `screen:${target.crtc}` : `window:${target.window}`;
}

export function parseSourceId(id: string): CaptureTarget | null {
  const [, kind, digits] = /^(screen|window):(\d{1,10})$/.exec(id) ?? [];
  if (!kind) return null;
  const number = Number(digits);
  return kind === 'screen' ? { kind, crtc: number } : { kind: 'window', window: number };
}

export interface Screen {
  crtc: number;
  name: string;
  area: ScreenArea;
}

export interface ScreenArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The screens that show something, in the system's order. */
export async function readScreens(x: XConnection): Promise<Screen[]> {
  const randr = await x.ask<RandrExtension>((done) => x.client.require('randr', done));
  const { crtcs, config_timestamp: changedAt } = await x.ask<{
    crtcs: number[];
    config_timestamp: number;
  }>((done) => randr.GetScreenResourcesCurrent(x.root, done));
  const screens = await Promise.all(
    crtcs.map(async (crtc): Promise<Screen[]> => {
      const { output, ...area } = await x.ask<XCrtc>((done) =>
        randr.GetCrtcInfo(crtc, changedAt, done),
      );
      const [firstOutput] = output;
      if (firstOutput === undefined) return [];
      const { name } = await x.ask<{ name: string }>((done) =>
        randr.GetOutputInfo(firstOutput, changedAt, done),
      );
      return [{ crtc, name, area }];
    }),
  );
  return screens.flat();
}

/** ffmpeg's input options for a window, given by its id, or for a part of the display. */
export function grabOptions(display: string, what: number | ScreenArea): string[] {
  const place =
    typeof what === 'number'
      ? ['-window_id', `${what}`]
      : [
          ...['-video_size', `${what.width}x${what.height}`],
          ...['-grab_x', `${what.x}`, '-grab_y', `${what.y}`],
        ];
  return ['-f', 'x11grab', '-framerate', '30', ...place, '-i', display];
}
