/*
 * Gives the page an object named hostBridge through which its code reaches the host. Most methods
 * become a named request by way of ask and return its promise; pushes from the host come back
 * through the listeners of keepEarlyPushes. Drag watching and the keeping of early pushes begin
 * while this script runs, before the bridge is handed over, so that the page can add its listeners
 * later.
 */
import {
  buildId,
  cacheFile,
  checkForUpdates,
  fileExists,
  hideMainWindow,
  openFile,
  openInBrowser,
  quitWarning,
  saveFile,
  screenshotTaken,
  showMainWindow,
  statFile,
  takeScreenshot,
  versionInfo,
  type Endpoints,
  type HostBridge,
  type Payload,
  type Request,
  type Screenshot,
} from '../bridge/index.ts'
import { contextBridge, ipcRenderer, webUtils } from '../desktop/renderer.ts'
import { watchDrags } from './preload/drags.ts'
import { keepEarlyPushes } from './preload/early-pushes.ts'

/** On the way, which is JSON, "nothing" would turn into null. */
const present = (data: unknown[]) => data.filter((value) => value !== undefined)

/**
 * A request without payload sends its name alone, and a trailing undefined is dropped instead of
 * arriving as null and failing the schema check.
 */
const ask = <P, R>(request: Request<P, R>, ...payload: Payload<P>) =>
  ipcRenderer.invoke(request.name, ...present(payload)) as Promise<R>

const drags = watchDrags(window)
const messages = keepEarlyPushes(ipcRenderer)

const bridge: HostBridge = {
  messages: {
    send: (name, data) => ipcRenderer.send(name, ...present([data])),
    invoke: (name, ...data) => ipcRenderer.invoke(name, ...present(data)),
    ...messages,
  },
  fs: {
    // Returns a promise despite its name, so callers must await it; the bare promise would count
    // as true.
    existsSync: async (path) => (await ask(fileExists, path)).exists,
    statSync: (path) => ask(statFile, path),
    // Resolves to true or rejects, since a found file gives an object and a missing one makes
    // statFile fail. It does not resolve to false.
    access: async (path) => Boolean(await ask(statFile, path)),
  },
  // The host puts them into the page's address.
  endpoints: Object.fromEntries(new URLSearchParams(location.search)) as Partial<Endpoints>,
  onAppWillQuit: (callback) => messages.on(quitWarning.name, (_event, warning) => callback(warning)),
  openScreenshot: () =>
    new Promise<Screenshot>((resolve, reject) => {
      // The listener stands before the request goes out, so the answer cannot come too early. Two
      // calls that wait at once both settle with the same shot.
      messages.once(screenshotTaken.name, (_event, shot: Screenshot) =>
        shot.type === 'error' ? reject(new Error(shot.error)) : resolve(shot),
      )
      ipcRenderer.send(takeScreenshot.name)
    }),
  saveFile: (url, fileName) => ask(saveFile, { url, fileName }),
  cacheFile: (url, fileName) => ask(cacheFile, { url, fileName }),
  openFileDirectly: (url, fileName) => ask(openFile, { url, fileName }),
  getPathForFile: webUtils.getPathForFile,
  hideMainWindow: () => ask(hideMainWindow),
  showMainWindow: () => ask(showMainWindow),
  ...drags,
  checkForUpdates: () => ask(checkForUpdates),
  getVersionInfo: () => ask(versionInfo),
  getAppBuildId: () => ask(buildId),
  shell: { openExternal: (url) => ask(openInBrowser, url) },
}

contextBridge.exposeInMainWorld('hostBridge', bridge)
