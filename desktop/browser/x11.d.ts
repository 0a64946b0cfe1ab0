/** The part of the X11 client that the runtime uses; the package has no types of its own. */
declare module 'x11' {
  type Callback<T> = (error: Error | null, result: T) => void

  export interface Client {
    InternAtom(onlyIfExists: boolean, name: string, done: Callback<number>): void
    /**
     * Offset and length count units of four bytes, so a length of 1000 reads at most 4000 bytes.
     */
    GetProperty(
      remove: 0,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      done: Callback<{ data: Buffer }>,
    ): void
    /**
     * Mode 0 replaces the former value. With 32 bits, the data must be a multiple of four bytes
     * long.
     */
    ChangeProperty(mode: 0, window: number, name: number, type: number, bits: 32, data: Buffer): void
    GetImage(
      format: 2,
      window: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      done: Callback<{ data: Buffer }>,
    ): void
    /**
     * The event is delivered to `to` but names `about`: a window manager listens on the root
     * window for requests about others.
     */
    SendClientMessage(
      to: number,
      about: number,
      type: number,
      bits: 32,
      data: number[],
      eventMask: number,
    ): void
    MapWindow(window: number): void
    /**
     * The mask replaces what this client selected on the window before; it isn't added to it.
     */
    ChangeWindowAttributes(window: number, values: { eventMask: number }): void
    require(extension: 'shape', done: Callback<Shape>): void
    on(event: 'error', listener: () => void): void
    on(event: 'event', listener: (event: WindowEvent) => void): void
  }
  /** What the screen shows of a window: some areas, or all of it. */
  export interface Shape {
    Op: { Set: number }
    Kind: { Bounding: number }
    /**
     * An empty list of areas leaves nothing of the window to be seen.
     */
    Rectangles(op: number, kind: number, window: number, x: number, y: number, areas: number[][]): void
    /**
     * A bitmap of 0 takes the shape away, and the window is whole again.
     */
    Mask(op: number, kind: number, window: number, x: number, y: number, bitmap: 0): void
    SelectInput(window: number, on: 0 | 1): void
  }
  export type WindowEvent =
    | { name: 'CreateNotify'; wid: number; overrideRedirect: boolean }
    | { name: 'PropertyNotify'; wid: number }
    | { name: 'ShapeNotify'; window: number; shaped: number; width: number }
    | { name: 'other' }
  export interface Display {
    client: Client
    screen: { root: number; pixel_width: number; pixel_height: number }[]
  }
  // Returns the client at once, while the display comes later through `ready`.
  const x11: { createClient(ready: Callback<Display>): Client }
  export default x11
}
