import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { argument } from '../program.ts'
import type { FromPage, ToPage } from '../page/messages.ts'
import { type BrowserEvent, type Commands, Gone, type Parameters, type Result } from './connection.ts'
import { headless } from './process.ts'
import { keepStored, restoreStored } from './stored.ts'
import type { ManagedWindow } from './window-manager.ts'

interface PageEvents {
  /** From the top frame of a page of ours, and from nowhere else. */
  message: [message: FromPage]
  'dom-ready': []
  'start-loading': []
  loaded: []
  /** Its first contents can be seen. */
  drawn: []
  failed: [url: string, reason: string]
  /** The person used the window's own close button. The window stays until the program decides. */
  'close-asked': []
  /** It has back what it had stored. */
  restored: []
  crashed: []
  gone: []
}

type Send = <M extends keyof Commands>(
  method: M,
  params?: Parameters<M>[0],
  sessionId?: string,
) => Promise<Result<M>>

const hasTools = argument('dev') !== undefined

/** In characters. The browser ends itself over a message of more than 100 MB. */
const LONGEST = 16 << 20

/** How long a click counts. */
const GESTURE_MS = 5000

/** Names on the page's global scope that no outside page can know. */
const secret = Math.random().toString(36).slice(2)
const binding = `__send_${secret}`
const receiver = `__receive_${secret}`

/** The runtime's part of every page, beside the program that this file was built into. */
const pageScript = once(() => readFileSync(join(import.meta.dirname, '../desktop/page.js'), 'utf8'))

/** For every document, whoever made it. */
const guardScript = () => `${pageScript()}; __page.keepBrowserAway(${hasTools})`

/** One page in one window of the browser. What is asked of it before it exists is done as soon as it does. */
export class Page extends EventEmitter<PageEvents> {
  targetId = ''
  loading = true
  /** The browser was told to take it away. */
  closing = false
  closed = false
  /** Before anything else, it gets back what the browser that died hadn't written down. */
  restores = false
  /** Schemes that the program serves itself, and how. */
  static serve: { schemes: string[]; answer(request: BrowserEvent, send: Send): void } | undefined

  #found!: (window: Promise<ManagedWindow | undefined>) => void
  /** The page's window, where the system's window manager can be asked for more than the browser offers. */
  managed: Promise<ManagedWindow | undefined> = new Promise((resolve) => (this.#found = resolve))

  #opened!: () => void
  /** Its window exists. */
  readonly opened = new Promise<void>((resolve) => (this.#opened = resolve))

  #send: Send | undefined
  #context: string | undefined
  #contextId = 0
  #logged = 0
  /** When the runtime itself made the page believe in a click. */
  #gestureAt = -Infinity
  #trusted = false
  #leaving = false
  #script: Promise<string> | undefined
  /** The address that was asked for; the page may have moved on within its document. */
  #asked: string
  /** What the page said before the program took it over. */
  #early: FromPage[] = []

  constructor(
    public url: string,
    public preload?: string,
    /** Its window gets the keyboard when it opens or is clicked. */
    readonly takesKeyboard = true,
  ) {
    super()
    this.#asked = url
    this.on('newListener', (name) => {
      if (name === 'message' && this.#early.length > 0) setImmediate(() => this.#repeat())
    })
  }

  #repeat() {
    for (const message of this.#early.splice(0)) this.emit('message', message)
  }

  changePreload(preload?: string) {
    this.preload = preload
    this.#asked = ''
  }

  shows(url: string) {
    return new URL(url).href === this.#asked
  }

  /** The window exists now, and its page waits for us, or has only just begun to load. */
  attach(targetId: string, send: Send, managed: Promise<ManagedWindow | undefined>) {
    this.targetId = targetId
    this.#send = send
    this.#found(managed)
    void send('Page.enable')
    void send('DOMStorage.enable')
    void watchFrames(send)
    if (this.listenerCount('drawn') > 0) void send('Page.setLifecycleEventsEnabled', { enabled: true })
    void send('Runtime.enable')
    void send('Runtime.addBinding', { name: binding })
    void this.#prepare()
    void this.#catchUp()
    if (Page.serve) this.serveSchemes()
    this.#opened()
  }

  get attached() {
    return this.#send !== undefined
  }
  /** Its document runs, so that it can open other windows. */
  get ready() {
    return !this.closed && !this.closing && (this.#trusted || !this.loading)
  }

  resume() {
    void this.send('Runtime.runIfWaitingForDebugger')
  }

  async send<M extends keyof Commands>(method: M, params?: Parameters<M>[0]): Promise<Result<M>> {
    if (this.closed) throw new Gone('The window is gone')
    if (!this.#send) await this.opened
    return this.#send!(method, params)
  }

  async navigate(url: string) {
    this.url = url
    this.#asked = url
    await this.#prepare()
    const { errorText, loaderId } = await this.send('Page.navigate', { url })
    if (errorText) this.emit('failed', url, errorText)
    // Only another place in the same document.
    else if (!loaderId) this.emit('loaded')
  }

  /** Calls the page, when it is one of ours. */
  tell<K extends keyof ToPage>(name: K, ...args: globalThis.Parameters<ToPage[K]>) {
    if (!this.#trusted || this.closed) return
    const list = args.map((argument) => JSON.stringify(argument) ?? 'undefined').join(',')
    if (list.length > LONGEST) return this.#tellInPieces(name, JSON.stringify(args))
    this.#evaluate(`${receiver}.${name}(${list})`).catch(() => {})
  }
  #tellInPieces(name: keyof ToPage, text: string) {
    for (let at = 0; at < text.length; at += LONGEST / 2) this.tell('piece', text.slice(at, at + LONGEST / 2))
    this.tell('whole', name)
  }

  async pathOf(file: number): Promise<string> {
    const { result } = await this.#evaluate(`${receiver}.file(${file})`)
    if (!result.objectId) return ''
    return (await this.send('DOM.getFileInfo', { objectId: result.objectId })).path
  }

  async run(code: string, userGesture = false): Promise<unknown> {
    const { result, exceptionDetails: failure } = await this.send('Runtime.evaluate', {
      expression: code,
      awaitPromise: true,
      returnByValue: true,
      userGesture,
    })
    if (failure) throw new Error(failure.exception?.description ?? failure.text)
    return result.value as unknown
  }

  /** Whether the person has just clicked in the page, or in a frame of it. */
  async wasClicked(): Promise<boolean> {
    if (performance.now() - this.#gestureAt < GESTURE_MS) return false
    return (await this.run('navigator.userActivation.isActive')) === true
  }

  serveSchemes() {
    const patterns = Page.serve?.schemes.map((scheme) => ({ urlPattern: `${scheme}:*` }))
    void this.send('Fetch.enable', { patterns })
  }

  end() {
    if (this.closed) return
    this.closed = true
    this.emit('gone')
  }

  onEvent(event: BrowserEvent) {
    switch (event.method) {
      case 'Runtime.bindingCalled':
        return this.#hear(event.params.executionContextId, event.params.payload)
      case 'Runtime.executionContextCreated': {
        const { uniqueId, id, auxData } = event.params.context
        const { isDefault, frameId } = auxData as { isDefault: boolean; frameId: string }
        if (!isDefault || frameId !== this.targetId) return
        this.#context = uniqueId
        this.#contextId = id
        this.#trusted = false
        return
      }
      case 'Page.frameStartedNavigating':
        if (event.params.frameId === this.targetId) this.#leaving = !/same/i.test(event.params.navigationType)
        return
      case 'Page.frameRequestedNavigation':
        if (event.params.frameId === this.targetId) this.#leaving = true
        return
      case 'Page.frameNavigated': {
        const { frame } = event.params
        if (frame.parentId) return
        this.#leaving = false
        this.url = frame.url + (frame.urlFragment ?? '')
        if (frame.unreachableUrl) this.emit('failed', frame.unreachableUrl, 'ERR_FAILED')
        return
      }
      case 'Page.navigatedWithinDocument':
        if (event.params.frameId === this.targetId) this.url = event.params.url
        return
      case 'Page.frameStartedLoading':
        // The browser also says so when a page only changes its own address.
        if (event.params.frameId !== this.targetId || this.loading || !this.#leaving) return
        this.loading = true
        this.emit('start-loading')
        return
      case 'Page.frameStoppedLoading':
        if (event.params.frameId === this.targetId) this.#leaving = false
        return
      case 'Page.lifecycleEvent':
        if (event.params.name === 'firstContentfulPaint') this.emit('drawn')
        return
      case 'Page.domContentEventFired':
        this.emit('dom-ready')
        return
      case 'Page.loadEventFired':
        this.loading = false
        // Without a gesture the browser would let a window go without asking.
        if (!headless) void this.run('0', true).catch(() => {})
        this.#gestureAt = performance.now()
        this.emit('loaded')
        return
      case 'Page.javascriptDialogOpening':
        if (event.params.type !== 'beforeunload') return
        void this.send('Page.handleJavaScriptDialog', { accept: this.#leaving }).catch(() => {})
        if (!this.#leaving) this.emit('close-asked')
        return
      case 'Fetch.requestPaused':
        Page.serve?.answer(event, (method, params) => this.send(method, params))
        return
      case 'Runtime.consoleAPICalled':
        // The browser keeps what a page logs for whoever watches; in a window that stays open that adds up.
        if (++this.#logged % 500 === 0) void this.send('Runtime.discardConsoleEntries')
        return
      case 'Inspector.targetCrashed':
        this.#trusted = false
        this.loading = true
        this.emit('crashed')
        return
      default:
        keepStored(event)
    }
  }

  #hear(contextId: number, text: string) {
    if (contextId !== this.#contextId) return
    const message = JSON.parse(text) as FromPage
    if (message[0] === 'restore') return void this.#restore().catch(() => {})
    if (message[0] === 'ready') this.#trusted = true
    if (!this.#trusted) return
    if (this.#early.length > 0 || this.listenerCount('message') === 0) this.#early.push(message)
    else this.emit('message', message)
  }

  /**
   * What a document stores before the browser has taken note of it stays in there: no other window sees it, and it is never
   * written down. By the time that it speaks to us, the browser has. It holds nothing yet, and the page's own follows.
   */
  async #restore() {
    await this.#evaluate(restoreStored())
    this.emit('restored')
    this.restores = false
    await this.#prepare()
    await this.#evaluate('location.reload()')
  }

  #evaluate(expression: string) {
    return this.send('Runtime.evaluate', { expression, uniqueContextId: this.#context })
  }

  /**
   * The script that runs before the page's own. Outside pages, in frames or in the place of ours, only lose the
   * way to send.
   */
  async #prepare() {
    const preload = this.preload ? readFileSync(this.preload, 'utf8') : ''
    const source = `(() => {
      const send = globalThis.${binding}
      delete globalThis.${binding}
      ${guardScript()}
      if (top !== self || !(${isOwn(this.url)})) return
      ${this.restores ? `stop(); return send('["restore"]')` : ''}
      const __desktop = __page.connect(send, '${receiver}', ${!headless})
      ${preload}
    })()`
    const old = this.#script
    this.#script = this.send('Page.addScriptToEvaluateOnNewDocument', { source }).then((it) => it.identifier)
    void old?.then((identifier) => this.send('Page.removeScriptToEvaluateOnNewDocument', { identifier }))
    await this.#script
  }

  /** A page that was faster than we were starts anew. Another debugger may also have let it go. */
  async #catchUp() {
    const late = await this.run(`${isOwn(this.url)} && '${binding}' in globalThis`).catch(() => false)
    if (late) await this.send('Page.reload')
  }
}

/** Frames of other sites are apart from their page, and say so themselves. */
const watchFrames = (send: Send) =>
  send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'iframe' }],
  })
/** A frame of another site, before its document is there. */
export function guardFrame(send: Send) {
  const source = `(() => { ${guardScript()} })()`
  const asked = [
    send('Page.enable'),
    send('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true }),
    watchFrames(send),
    send('Runtime.runIfWaitingForDebugger'),
  ]
  // It may be gone already.
  for (const answer of asked) answer.catch(() => {})
}

/** Whether the document is the one that the program loaded, whatever its hash and query say. */
function isOwn(url: string): string {
  const { protocol, origin, href } = new URL(url)
  if (!/^(file|https?):$/.test(protocol)) return 'false'
  return protocol === 'file:'
    ? `location.href.split(/[?#]/)[0] === ${JSON.stringify(href.split(/[?#]/)[0])}`
    : `location.origin === ${JSON.stringify(origin)}`
}

function once<T>(make: () => T): () => T {
  let made: { value: T } | undefined
  return () => (made ??= { value: make() }).value
}
