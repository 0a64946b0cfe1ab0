/*
 * Puts updates where the built-in service offers them: a package or installer, and a signed
 * manifest that describes it. `offerPages` and `offerInstaller` take the data folder and write
 * both files through `write`. Run as a script, it offers the installer named in the arguments, or
 * else builds the current pages, packs them and offers those.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { basename, join } from 'node:path'
import JSZip from 'jszip'
import { dataOf } from './service.mjs'
import { root } from './setup.mjs'
import { signatureOf } from './update-key.mjs'

/** Updates as the built-in service offers them: files below `updates` in its data, signed with a test key. */
const { platform, arch } = process
const digest = (content) => createHash('sha256').update(content).digest('hex')

/** Offers a package of pages to clients of this version. */
export function offerPages(data, { content, appVersion, id }) {
  const file = `${id}.zip`
  const sha256 = digest(content)
  // `size` counts bytes, so `content` has to be a buffer; the length of a string could differ.
  const manifest = { type: 'renderer', appVersion, hotUpdateId: id, file, sha256, size: content.length }
  write(data, file, content)
  // The signature covers these values in this order; a manifest whose values differ from them no
  // longer matches it.
  const signature = signatureOf(data, ['renderer', appVersion, id, file, sha256, content.length])
  // Written after the package, so the manifest doesn't name a file that is still missing. A later
  // offer for the same system replaces it.
  write(data, `hot-update-${platform}-${arch}.json`, JSON.stringify({ ...manifest, signature }, null, 2))
}

/** Offers an installer for this system, which every older client fetches and runs. */
export function offerInstaller(data, { path, version, releaseNotes }) {
  const content = readFileSync(path)
  // `url` is the bare file name, since the installer is stored beside `latest.json`.
  const file = { url: basename(path), platform, arch, size: content.length, sha256: digest(content) }
  const lines = ['installer', version, `${platform}-${arch}`, file.sha256, file.size]
  write(data, file.url, content)
  const files = [{ ...file, signature: signatureOf(data, lines) }]
  write(data, 'latest.json', JSON.stringify({ version, releaseNotes, files }, null, 2))
}

function write(data, name, content) {
  // Made on each write, so callers needn't prepare the folder.
  mkdirSync(join(data, 'updates'), { recursive: true })
  writeFileSync(join(data, 'updates', name), content)
}

/** Everything in a folder, as one package. */
export function pack(folder) {
  const zip = new JSZip()
  // The recursive listing also holds folders; they are skipped, so an empty one is absent from the
  // package. Names get forward slashes, as zip files expect.
  for (const name of readdirSync(folder, { recursive: true }))
    if (statSync(join(folder, name)).isFile())
      zip.file(name.replaceAll('\\', '/'), readFileSync(join(folder, name)))
  return zip.generateAsync({ type: 'nodebuffer', compression: 'DEFLATE' })
}

/** The pages as they are built now, without anything that earlier builds left. */
async function builtPages() {
  const folder = '.velqa/offered-pages'
  rmSync(join(root, folder), { recursive: true, force: true })
  // Has to precede the import, because `build.mjs` reads the variable while it loads; a static
  // import would settle on the folder too early.
  process.env.VELQA_DIST = folder
  const { buildPages } = await import('./build.mjs')
  await buildPages()
  const content = await pack(join(root, folder))
  // The package is in memory by now, so the built files can go.
  rmSync(join(root, folder), { recursive: true })
  return content
}

if (process.argv[1] === import.meta.filename) {
  const data = dataOf(process.env.VELQA_SERVICE_PORT || 7300)
  const [path, version, releaseNotes = ''] = process.argv.slice(2)
  // An installer needs its version; with no arguments at all, the pages are offered instead.
  if (path && !version) {
    console.error('npm run offer-update [-- INSTALLER VERSION [NOTES]]')
    process.exit(1)
  }
  mkdirSync(data, { recursive: true, mode: 0o700 })
  if (path) offerInstaller(data, { path, version, releaseNotes })
  else {
    const { version: appVersion } = createRequire(import.meta.url)('../package.json')
    // The time in base 36 gives repeated offers of one version different ids, and so different
    // file names.
    const id = `${appVersion}-${Date.now().toString(36)}`
    offerPages(data, { content: await builtPages(), appVersion, id })
  }
  console.log(`${path ?? 'The pages'} will reach every client that starts with the built-in service.`)
}
