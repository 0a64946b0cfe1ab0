import { createHash } from 'node:crypto'
import { extname } from 'node:path'
import { plainName } from '../../bridge/index.ts'

/** Names come from the service and from pages. They never become paths. */

/** Bytes; file systems take 255 for the whole name, with " (12)" and what a download adds while it is under way. */
const LONGEST = 230
const reserved = /^(con|prn|aux|nul|com\d|lpt\d)$/i

/** As many of these letters as so many bytes hold. */
function fitting(letters: readonly string[], bytes: number) {
  const end = letters.findIndex((letter) => (bytes -= Buffer.byteLength(letter)) < 0)
  return end < 0 ? letters : letters.slice(0, end)
}
/** What is too long lacks its middle: at its end may stand “（第三版）”. */
function shortened(text: string, bytes: number) {
  if (Buffer.byteLength(text) <= bytes) return text
  const letters = [...text]
  const half = (bytes - Buffer.byteLength('…')) / 2
  return [...fitting(letters, half), '…', ...fitting(letters.toReversed(), half).toReversed()].join('')
}

/** A plain name without its extension, fit for every file system; empty when nothing is left. */
function safeStem(stem: string, extension: string) {
  const plain = plainName(stem)
    .replace(/[\\/:*?"<>|\u0000-\u001f\u007f]/g, '_')
    .replace(/^[\s.]+|[\s.]+$/g, '')
  const short = shortened(plain, LONGEST - Buffer.byteLength(extension))
  return reserved.test(short) ? `_${short}` : short
}

const safeExtension = (name: string) => /\.[\p{L}\p{N}_-]{1,16}$/u.exec(name.trim())?.[0] ?? ''

export function safeFileName(name: string): string {
  const extension = safeExtension(name)
  const stem = safeStem(name.trim().slice(0, name.trim().length - extension.length), extension)
  return (stem || 'file') + extension
}

/** The last part of an address's path, as people would read it. */
export function nameFromUrl(url: string): string {
  const last = new URL(url).pathname.split('/').pop() ?? ''
  try {
    return decodeURIComponent(last)
  } catch {
    return last
  }
}

export const pictureEndings = ['.png', '.jpg', '.jpeg', '.gif', '.bmp', '.webp']

export interface CacheName {
  /** Folder of the address below the file cache; pictures need none. */
  folder: string
  stem: string
  /** In lower case, with its point; empty when neither name nor address has one. */
  extension: string
}

/**
 * Where the copy of an address lies in the file cache. The address decides, the name stays readable: each
 * address has its own folder, so two files of one name never meet.
 */
export function cacheName(url: string, fileName = ''): CacheName {
  const id = createHash('md5').update(url).digest('hex')
  const extension = (safeExtension(fileName) || safeExtension(nameFromUrl(url))).toLowerCase()
  const stem = safeStem(fileName.slice(0, fileName.length - extname(fileName).length), extension)
  return stem && !pictureEndings.includes(extension)
    ? { folder: id, stem, extension }
    : { folder: '', stem: id, extension }
}

/** `合同.docx`, `合同 (1).docx`, …: the first that is free. */
export function freeName(name: string, taken: (name: string) => boolean): string {
  const extension = extname(name)
  const stem = name.slice(0, name.length - extension.length)
  let free = name
  for (let count = 1; taken(free); count++) free = `${stem} (${count})${extension}`
  return free
}

const office = ['.doc', '.docx', '.xls', '.xlsx', '.ppt', '.pptx']
export const isOfficeFile = (path: string) => office.includes(extname(path).toLowerCase())

const programs = new Set(
  // Windows: programs, installers and what they are built of
  (
    'exe com scr pif cpl dll ocx drv sys msi msp mst msu msix msixbundle appx appxbundle appinstaller jar jnlp ' +
    'application appref-ms xbap gadget cab diagcab diagpkg diagcfg ' +
    // scripts, and settings that take effect when they are opened
    'bat cmd ps1 psm1 psd1 ps1xml psc1 pssc cdxml vb vbs vbe js jse mjs cjs ws wsf wsc wsh sct hta msc reg inf ' +
    'settingcontent-ms theme themepack deskthemepack rdp ' +
    // shortcuts, and help that runs scripts
    'lnk url website scf shb shs library-ms search-ms searchconnector-ms chm hlp ' +
    // add-ins and queries of office programs
    'xll xla xlam wll ppa ppam iqy oqy rqy slk ade adp mda mde accda accde ' +
    // disks, whose files come without the mark of the outside
    'iso img vhd vhdx ' +
    // other systems
    'sh bash zsh csh ksh fish run bin appimage desktop deb rpm snap flatpak flatpakref py pyw pyc pyz pl rb php lua ' +
    'app command tool workflow scpt scptd applescript pkg mpkg dmg terminal webloc inetloc fileloc action ' +
    'prefpane mobileconfig apk xpi crx'
  ).split(' '),
)

/** Programs, scripts, shortcuts and what unpacks to them: a click on a chat file must not start one. */
export const canRunCode = (path: string) =>
  programs.has(
    extname(path.replace(/[\s.]+$/, ''))
      .slice(1)
      .toLowerCase(),
  )
