/** What the runtime's own dialog asks for: a folder, or a folder and a file name in it. */
export interface FolderChoice {
  title: string
  button: string
  folder: string
  /** Only where a file is saved. */
  fileName?: string
}

export interface Folder {
  path: string
  parent: string
  folders: string[]
}
