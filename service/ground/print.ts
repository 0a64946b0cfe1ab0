/*
 * Writes markup as a page into a temporary folder, has a headless browser print it there, and
 * reads the PDF back before the folder goes. The markup is put in as it is, so callers pass what
 * people wrote through `asText` first.
 */
import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { refuse, type UploadedFile } from '../frame.ts'

const run = promisify(execFile)
const LONGEST = 60_000

/**
 * Markup on paper, as a PDF with all its letters. The browser in which the client runs draws it.
 *
 *     return async () => files.keep('certificates', await printPdf('在职证明', markup), me.staff_account_id)
 */
export async function printPdf(name: string, markup: string): Promise<UploadedFile> {
  // Refuses before the folder exists; an empty path counts as none.
  const browser = process.env.CHROME_PATH || refuse('没有可用的浏览器，无法生成PDF')
  const folder = await mkdtemp(join(tmpdir(), 'velqa-print-'))
  try {
    const [page, file] = [join(folder, 'page.html'), join(folder, 'page.pdf')]
    await writeFile(
      page,
      `<!doctype html><meta charset="utf-8"><title>${asText(name)}</title><style>@page { size: A4; margin: 25mm }</style>${markup}`,
    )
    // Chrome does not start its sandbox as root. Windows has no `getuid`, hence the `?.`.
    const isRoot = process.getuid?.() === 0
    const options = [
      '--headless',
      '--disable-gpu',
      '--no-pdf-header-footer',
      ...(isRoot ? ['--no-sandbox'] : []),
    ]
    // With a profile of its own, a run shares no state with others at the same time.
    const places = [
      `--user-data-dir=${join(folder, 'browser')}`,
      `--print-to-pdf=${file}`,
      pathToFileURL(page).href,
    ]
    // After 60 seconds the browser is killed and this rejects; `finally` still removes the folder.
    await run(browser, [...options, ...places], { timeout: LONGEST })
    return { name: `${name}.pdf`, type: 'application/pdf', bytes: await readFile(file) }
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

const LETTERS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
/** What people wrote, within the markup. */
export const asText = (text: string) => text.replace(/[&<>"]/g, (letter) => LETTERS[letter]!)
