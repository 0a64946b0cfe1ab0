/** An event whose listeners may keep the thing from happening. */
export class Cancellable {
  defaultPrevented = false
  preventDefault() {
    this.defaultPrevented = true
  }
}
