import { pending } from './pending.ts'

/** A path to serve, or the network error (such as -6, file not found) that the page gets. */
type FileReply = (result: string | { path: string } | { error: number }) => void

export const protocol = {
  /** Serves local files under a scheme of our own, such as `local:`, to the pages of all windows. */
  registerFileProtocol: (
    _scheme: string,
    _handler: (request: { url: string }, reply: FileReply) => void,
  ): boolean => pending(),
}
