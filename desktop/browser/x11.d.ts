/** The part of the X11 client that the runtime uses; the package has no types of its own. */
declare module 'x11' {
  type Callback<T> = (error: Error | null, result: T) => void

  export interface Client {
    InternAtom(onlyIfExists: boolean, name: string, done: Callback<number>): void
    GetProperty(
      remove: 0,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      done: Callback<{ data: Buffer }>,
    ): void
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
    SendClientMessage(
      to: number,
      about: number,
      type: number,
      bits: 32,
      data: number[],
      eventMask: number,
    ): void
    on(event: 'error', listener: () => void): void
  }
  export interface Display {
    client: Client
    screen: { root: number; pixel_width: number; pixel_height: number }[]
  }
  const x11: { createClient(ready: Callback<Display>): Client }
  export default x11
}
