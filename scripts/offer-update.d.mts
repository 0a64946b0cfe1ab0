/**
 * Types the functions that put signed updates into a service's data folder, and `pack`, whose
 * buffer can serve as the `content` of a pages package.
 */
export function offerPages(data: string, pages: { content: Buffer; appVersion: string; id: string }): void
export function offerInstaller(
  data: string,
  installer: { path: string; version: string; releaseNotes?: string },
): void
export function pack(folder: string): Promise<Buffer>
