/** The part of the package that the shell uses; it comes without types. */
declare module 'x11' {
  import type { EventEmitter } from 'node:events';
  import type { Socket } from 'node:net';

  /** Without an error the request is done. Answers whether it took care of the error. */
  export type Done<Result = void> = (error: Error | null | undefined, result: Result) => unknown;

  export interface XProperty {
    type: number;
    format: number;
    bytesAfter: number;
    data: Buffer;
  }

  /** `wid` is the window that it is about. */
  export type XEvent =
    | {
        name: 'CreateNotify';
        wid: number;
        parent: number;
        x: number;
        y: number;
        width: number;
        height: number;
        overrideRedirect: boolean;
      }
    | { name: 'MapNotify' | 'UnmapNotify' | 'DestroyNotify'; wid: number }
    | { name: 'ConfigureNotify'; wid: number; width: number; height: number }
    | { name: 'PropertyNotify'; wid: number; atom: number; time: number }
    | { name: 'ClientMessage'; wid: number; message_type: number; data: number[] }
    | { name: 'FocusIn' | 'FocusOut'; wid: number; detail: number; mode: number };

  export interface XWindowAttributes {
    overrideRedirect?: number;
    eventMask?: number;
    backgroundPixel?: number;
  }

  export interface XWindowPlace {
    x?: number;
    y?: number;
    width?: number;
    height?: number;
    stackMode?: number;
  }

  export interface XClient extends EventEmitter {
    stream: Socket;
    /** The numbers of names that are known already. */
    atoms: Record<string, number>;
    AllocID(): number;
    InternAtom(onlyIfExists: boolean, name: string, done: Done<number>): void;
    GetProperty(
      remove: number,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      done: Done<XProperty>,
    ): void;
    DeleteProperty(window: number, name: number): void;
    QueryTree(window: number, done: Done<{ parent: number }>): void;
    ChangeProperty(
      mode: number,
      window: number,
      name: number,
      type: number,
      format: 8 | 16 | 32,
      data: Buffer | readonly number[] | string,
    ): void;
    CreateWindow(
      window: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      border: number,
      depth: number,
      kind: number,
      visual: number,
      attributes: XWindowAttributes,
    ): void;
    DestroyWindow(window: number): void;
    ChangeWindowAttributes(window: number, attributes: XWindowAttributes): void;
    ConfigureWindow(window: number, place: XWindowPlace): void;
    MapWindow(window: number): void;
    UnmapWindow(window: number): void;
    GetInputFocus(done: Done<{ focus: number }>): void;
    GetGeometry(window: number, done: Done<{ width: number; height: number }>): void;
    /** A window that can be seen has the map state 2. */
    GetWindowAttributes(window: number, done: Done<{ mapState: number }>): void;
    QueryPointer(window: number, done: Done<XPointer>): void;
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      done: Done<{ destX: number; destY: number }>,
    ): void;
    ChangeHosts(mode: 0 | 1, family: number, address: Buffer, done?: Done): void;
    SendEvent(window: number, propagate: 0 | 1, eventMask: number, event: object): void;
    SendClientMessage(
      destination: number,
      window: number,
      type: number,
      format: 32,
      data: readonly number[],
    ): void;
    require(extension: 'composite', done: Done<CompositeExtension>): void;
    require(extension: 'randr', done: Done<RandrExtension>): void;
    require(extension: 'xtest', done: Done<XTestExtension>): void;
    require(extension: 'res', done: Done<ResourceExtension>): void;
    terminate(): void;
  }

  export interface XPointer {
    rootX: number;
    rootY: number;
    /** A bit for each pressed button and key that changes others. */
    keyMask: number;
  }

  export interface CompositeExtension {
    RedirectWindow(window: number, mode: number): void;
    UnredirectWindow(window: number): void;
  }

  export interface RandrExtension {
    GetScreenResourcesCurrent(
      window: number,
      done: Done<{ crtcs: number[]; config_timestamp: number }>,
    ): void;
    GetCrtcInfo(crtc: number, configTimestamp: number, done: Done<XCrtc>): void;
    GetOutputInfo(output: number, configTimestamp: number, done: Done<{ name: string }>): void;
  }

  export interface XCrtc {
    x: number;
    y: number;
    width: number;
    height: number;
    output: number[];
  }

  export interface XTestExtension {
    FakeInput(
      event: number,
      button: number,
      delayMs: number,
      root: number,
      x: number,
      y: number,
    ): void;
  }

  export interface ResourceExtension {
    QueryClientIds(
      clients: { client: number; mask: number }[],
      done: Done<{ client: number; mask: number; value: number[] }[]>,
    ): void;
  }

  export interface XDisplay {
    client: XClient;
    screen: { root: number; pixel_width: number; pixel_height: number }[];
  }

  const x11: {
    createClient(options: { display: string; shm: false }, done: Done<XDisplay>): XClient;
    eventMask: Record<
      | 'StructureNotify'
      | 'SubstructureNotify'
      | 'SubstructureRedirect'
      | 'FocusChange'
      | 'PropertyChange',
      number
    >;
  };
  export default x11;
}
