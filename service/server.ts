import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import cors from '@fastify/cors'
import multipart, { type MultipartFile } from '@fastify/multipart'
import statics from '@fastify/static'
import websocket, { type WebSocket } from '@fastify/websocket'
import fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from 'fastify'
import { fillApprovals } from './approval/seed.ts'
import { fillConversation } from './chat/seed.ts'
import { isDamage } from './damage.ts'
import type { UploadedFile } from './frame.ts'
import { type House, type HouseOptions, openHouse } from './house.ts'
import { modules } from './modules.ts'
import { DISK_FULL, handleCall, isDiskFull, type Reply } from './reply.ts'
import { MAX_FILE, UploadRefused } from './storage/files.ts'
import { updatesFolder } from './updates.ts'

interface ServerOptions extends HouseOptions {
  /** 0 takes any free port. */
  port?: number
  /** How long one conversation is to be from the start. */
  messages?: number
  /** How many requests one person is to have made. */
  approvals?: number
  /** No client is left that holds on to the service, or none has come. */
  onUnheld?: () => void
  /** The state is damaged: the service has to end, and the next start begins anew. */
  onDamage?: () => void
  /** The folder of the pages that clients open: agreements, phone, staff site, console. */
  pages: string
}

export interface RunningService {
  house: House
  origin: string
  stop(): Promise<void>
}

const compress = promisify<string, { level: number }, Buffer>(gzip)
/** From this length on a reply travels compressed: a window takes longer to receive it than to unpack it. */
const LONG = 64 * 1024

/** Answers calls, files, pages and the push channel, on this machine only. */
export async function startService(options: ServerOptions): Promise<RunningService> {
  const { port = 0, pages, onUnheld, onDamage } = options
  const house = openWhole(options)

  const app = fastify({
    bodyLimit: 20 * 1024 * 1024,
    forceCloseConnections: true,
    // Clients join addresses with and without a slash in between.
    rewriteUrl: ({ url = '/' }) => url.replace(/^\/{2,}/, '/'),
  })
  // Tokens travel in a header and never in cookies, so a page that has none gains nothing by calling.
  await app.register(cors, {
    origin: '*',
    methods: ['GET', 'POST'],
    exposedHeaders: ['Content-Disposition'],
    // Pages ask once whether they may call, not before every call.
    maxAge: 7200,
  })
  app.addHook('onSend', async (request, reply, payload) => {
    if (typeof payload !== 'string' || payload.length < LONG) return payload
    if (!/\bgzip\b/.test(String(request.headers['accept-encoding']))) return payload
    reply.header('content-encoding', 'gzip').header('vary', 'accept-encoding').removeHeader('content-length')
    return compress(payload, { level: 1 })
  })
  await app.register(multipart, { limits: { fileSize: MAX_FILE, files: 20 } })
  await app.register(websocket, { options: { maxPayload: 1024 * 1024 } })
  await app.register(statics, { root: pages, wildcard: false, cacheControl: false })
  if (options.data) {
    const root = updatesFolder(options.data)
    await app.register(statics, { root, prefix: '/desktop/pc/', cacheControl: false, decorateReply: false })
  }
  app.addContentTypeParser(
    'application/x-www-form-urlencoded',
    { parseAs: 'string' },
    (_request, body, done) => done(null, fields(new URLSearchParams(String(body)))),
  )
  app.setErrorHandler(async (error: { statusCode?: number }, _request, reply) => {
    const status = error.statusCode ?? 500
    console[status < 500 ? 'warn' : 'error'](error)
    const msg =
      status === 413
        ? '文件或内容过大，请减小后重试'
        : status < 500
          ? '操作失败，请刷新后重试'
          : '服务出现问题，请稍后再试'
    return reply.status(status).send({ code: status, msg, data: null } satisfies Reply)
  })

  app.get('/health', () => ({ name: 'velqa-service' }))
  if (onUnheld) holding(app, onUnheld)
  pushChannel(app, house)
  storage(app, house)
  calls(app, house)

  try {
    house.service.origin = await app.listen({ host: '127.0.0.1', port })
    house.jobs.start()
    if (onDamage) house.state?.check(onDamage)
  } catch (error) {
    house.close()
    throw error
  }
  return {
    house,
    origin: house.service.origin,
    async stop() {
      await app.close()
      house.close()
      house.state?.leave()
    },
  }
}

/** The house with all its modules. */
function openWhole(options: ServerOptions): House {
  try {
    return open(options)
  } catch (error) {
    if (!isDamage(error)) throw error
    // The state was left in order, so nobody has looked for damage. Now somebody does.
    return open(options)
  }
}
function open({ messages, approvals, ...options }: ServerOptions): House {
  const house = openHouse(options)
  try {
    modules.forEach((module) => module(house))
    if (messages) fillConversation(house, messages)
    if (approvals) fillApprovals(house, approvals)
    return house
  } catch (error) {
    house.close()
    throw error
  }
}

/** The client that wants the service may end before it can take hold. */
const FIRST_HOLD_MS = 10_000

/** A client holds on to the service with a request that is never answered in full. */
function holding(app: FastifyInstance, onUnheld: () => void) {
  let clients = 0
  const first = setTimeout(onUnheld, FIRST_HOLD_MS).unref()
  app.get('/held', (_request, reply) => {
    clearTimeout(first)
    clients++
    reply.hijack()
    reply.raw.writeHead(200).flushHeaders()
    reply.raw.on('close', () => --clients === 0 && onUnheld())
  })
}

function pushChannel(app: FastifyInstance, { channel }: House) {
  const serve = (socket: WebSocket) => {
    const client = channel.open((frame) => {
      if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(frame))
    })
    socket.on('message', (data, binary) => {
      if (!binary) channel.hear(client, String(data))
    })
    socket.on('error', () => socket.terminate())
    socket.on('close', () => channel.close(client))
  }
  // The environment settings of a client end every address with a slash.
  for (const path of ['/ws', '/ws/']) app.get(path, { websocket: true }, serve)
}

/** What a browser may show by itself; anything else is saved, so no stored page runs at this address. */
const SHOWN = /^((image|video|audio)\/[\w.+-]+|application\/pdf|text\/plain)$/

function storage(app: FastifyInstance, { files }: House) {
  app.post('/storage', async (request, reply) => {
    const form: Record<string, string> = {}
    let stored = false
    try {
      for await (const part of request.parts({ limits: { fileSize: Infinity, files: 1 } })) {
        if (part.type === 'field') form[part.fieldname.toLowerCase()] = String(part.value)
        else {
          await files.receive(form, { name: part.filename, type: part.mimetype, content: part.file })
          stored = true
        }
      }
    } catch (error) {
      // Whoever sends reads the answer only once all of the file is gone.
      request.raw.unpipe().resume()
      if (error instanceof UploadRefused) return reply.status(error.status).send({ message: error.message })
      if (isDiskFull(error)) return reply.status(507).send({ message: DISK_FULL })
      throw error
    }
    if (!stored) return reply.status(400).send({ message: 'the form holds no file' })
    return reply.status(form.success_action_status === '200' ? 200 : 204).send()
  })

  type Stored = { Params: { '*': string }; Querystring: { 'x-oss-process'?: string } }
  app.get<Stored>('/storage/*', (request, reply) => {
    const file = files.get(request.params['*'])
    if (!file) return reply.status(404).send({ code: 404, msg: '文件不存在或已被删除', data: null })
    // Nothing here can read a film: its still is the same neutral picture for all.
    if (request.query['x-oss-process']?.startsWith('video/snapshot')) return reply.sendFile('film.svg')
    const shown = SHOWN.test(file.type)
    return reply
      .headers({
        'content-type': shown ? file.type : 'application/octet-stream',
        'content-disposition': `${shown ? 'inline' : 'attachment'}; filename*=UTF-8''${encodeURIComponent(file.name)}`,
        'x-content-type-options': 'nosniff',
        // A drawing may hold scripts.
        ...(file.type.startsWith('image/') && { 'content-security-policy': "script-src 'none'; sandbox" }),
        'cache-control': 'public, max-age=31536000, immutable',
      })
      .sendFile(files.nameOnDisk(file.key), files.folder, { contentType: false, cacheControl: false })
  })
}

function calls(app: FastifyInstance, house: House) {
  app.route({
    method: ['GET', 'POST'],
    url: '/*',
    async handler(request, reply) {
      const { input, files } = await content(request)
      const path = decodeURI(request.url.split('?')[0]!)
      const token = String(request.headers['x-token'] ?? '')
      const answer = await handleCall(house, { method: request.method, path, token, input, files })
      return send(reply, answer ?? { code: 404, msg: '接口不存在', data: null })
    },
  })
}

/** The codes of the service travel with status 200; a call that could not be handled says so in both. */
const send = (reply: FastifyReply, answer: Reply) =>
  reply.status(answer.code === 404 || answer.code === 500 ? answer.code : 200).send(answer)

async function content(request: FastifyRequest): Promise<{ input: unknown; files: UploadedFile[] }> {
  if (request.method === 'GET')
    return { input: fields(new URLSearchParams(request.url.split('?')[1])), files: [] }
  if (!request.isMultipart()) return { input: request.body ?? {}, files: [] }

  const form = new URLSearchParams()
  const files: UploadedFile[] = []
  for await (const part of request.parts()) {
    if (part.type === 'field') form.append(part.fieldname, String(part.value))
    else files.push(await uploaded(part))
  }
  return { input: fields(form), files }
}

const uploaded = async (part: MultipartFile): Promise<UploadedFile> => ({
  field: part.fieldname,
  name: part.filename,
  type: part.mimetype,
  bytes: await part.toBuffer(),
})

/** `ids[]=1&ids[]=2` is a list, whatever it holds. */
function fields(form: URLSearchParams): Record<string, string | string[]> {
  return Object.fromEntries(
    [...new Set(form.keys())].map((key) =>
      key.endsWith('[]') ? [key.slice(0, -2), form.getAll(key)] : [key, form.getAll(key).at(-1)!],
    ),
  )
}
