/*
 * Runs the outbox against a fake service whose state a test changes while messages are under way.
 * serve() builds the ports, and through them the outbox checks, uploads, posts and stores; what
 * the service accepted is collected in order. writer() adds messages as an input would, and
 * settled() lets the work that is ready finish without moving the fake clock. A second outbox made
 * from the same ports stands for a page opened again, since the stored entries outlive the first
 * one.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { Unreachable } from '@/core/comeback.ts'
import { createOutbox, type OutboxPorts, type SendQueueEntry } from './outbox.ts'
import { type ChatMessage, type InputFile, MessageSendStatus, type OutgoingMessage } from '../types.ts'

// An error that was thrown, unlike a refusal with its own text, can thus be recognised by the
// reason '失败'.
vi.mock('@/core/http.ts', () => ({ failureText: () => '失败', isReply: () => false }))
const disk = vi.hoisted(() => ({ now: undefined as File | undefined }))
// Only readAgain is replaced, by what a test puts on the disk; the rest of the module stays real.
vi.mock('@/core/files.ts', async (load) => ({ ...(await load<object>()), readAgain: async () => disk.now }))

/** A service that can go away and refuse, and remembers what it took. */
function serve() {
  const taken: OutgoingMessage[] = []
  const stored = new Map<string, SendQueueEntry>()
  // `up` cuts off everything but the store, `storage` only the uploads, and `refuses` names the
  // one content that is turned down.
  const service = { up: true, storage: true, refuses: '', taken, stored, lost: vi.fn(), changed: vi.fn() }
  const ports: OutboxPorts = {
    check: async (text) => text.replaceAll('套现', '**'),
    async post(message) {
      await Promise.resolve()
      if (!service.up) throw new Unreachable('Failed to fetch')
      // Here the service was reached but broke, which is a different case from being away.
      if (message.content === 'breaks') throw Object.assign(new Error('500'), { status: 500 })
      // The first condition is needed because a message with a file has empty content: without it,
      // the empty default of `refuses` would match and turn every such message down.
      if (service.refuses && message.content === service.refuses)
        return { code: 422, msg: '不行', data: null }
      // Refused and broken attempts leave nothing here, so the list shows the order in which
      // messages were accepted, and any that went out twice.
      taken.push(message)
      return { code: 200, msg: '', data: null }
    },
    async upload(file) {
      // An upload gives the same 400 whether the whole service is away or only its storage fails;
      // of these ports, ping is the one that tells the two apart.
      return service.up && service.storage
        ? { code: 200, msg: '', info: { name: file.name, path: `https://files/${file.name}` } }
        : { code: 400, msg: '文件上传失败,请检查网络是否正常' }
    },
    store: {
      load: async () => [...stored.values()],
      file: async (id) => stored.get(id)?.file,
      // Entries are kept by request id, so putting a message again replaces its entry.
      put: async (entry) => void stored.set(entry.message.request_id, entry),
      delete: async (id) => void stored.delete(id),
    },
    async ping() {
      if (!service.up) throw new Unreachable('Failed to fetch')
    },
    changed: service.changed,
    lost: service.lost,
  }
  return { service, ports, outbox: createOutbox(ports) }
}

const file = (name: string) => ({ name, size: 1, type: 'image/png' }) as InputFile
/**
 * Advancing by 0 ms runs what is due now and lets pending promises go on, but no wait before a
 * further attempt passes.
 */
const settled = () => vi.advanceTimersByTimeAsync(0)
const statuses = (messages: ChatMessage[]) => messages.map((one) => [one.content, one.send_status])

beforeEach(() => {
  vi.useFakeTimers()
})

function writer({ outbox }: ReturnType<typeof serve>) {
  return (content: string, group = 7, attachment?: InputFile) => {
    const message = {
      group_id: group,
      uid: 1,
      type: attachment ? 2 : 1,
      content,
      isMe: true,
      send_status: MessageSendStatus.SENDING,
      request_id: outbox.nextId(group),
    }
    // Adding isn't awaited: the id goes back to the test while the message is still under way.
    outbox.add(message, attachment)
    return message.request_id
  }
}

describe('a message on its way', () => {
  test('goes out in order with its file, and is shown until it came back', async () => {
    const house = serve()
    const write = writer(house)
    const ids = [write('text'), write('', 7, file('a.png')), write('text again')]
    expect(new Set(ids).size).toBe(3)
    await settled()
    expect(house.service.taken.map((one) => one.request_id)).toEqual(ids)
    // The file's details travel as JSON text inside the message, with the path that the upload
    // gave.
    expect(JSON.parse(house.service.taken[1]!.file_info as string)).toMatchObject({
      path: 'https://files/a.png',
    })
    // Accepted isn't yet arrived: all three stay in the list until arrived() is called with their
    // ids.
    expect(house.outbox.of(7)).toHaveLength(3)

    ids.forEach((id) => house.outbox.arrived(id))
    expect(house.outbox.of(7)).toEqual([])
    expect(house.service.stored.size).toBe(0)
  })

  test('waits while the service is away, then goes out once and in order, without holding up another chat', async () => {
    const house = serve()
    const write = writer(house)
    house.service.up = false
    ;['one', 'two'].forEach((text) => write(text))
    write('', 8, file('b.png'))
    await vi.advanceTimersByTimeAsync(60_000)
    expect(house.outbox.of(7).map((one) => one.waiting)).toEqual([true, true])
    // A minute without the service fails nothing, whereas a service that is reached and breaks on
    // a message does lead to failure within about that time.
    expect(house.outbox.of(8)[0]).toMatchObject({ waiting: true, send_status: MessageSendStatus.SENDING })

    house.service.up = true
    // Written after the service is back but before the outbox is woken, it must still go behind
    // the two that wait.
    write('three')
    house.outbox.wake()
    await settled()
    // Only chat 7 is compared, since no order is promised between two chats.
    expect(house.service.taken.filter((one) => one.group_id === 7).map((one) => one.content)).toEqual([
      'one',
      'two',
      'three',
    ])
    // Three texts and one file: the attempts made meanwhile sent nothing twice.
    expect(house.service.taken).toHaveLength(4)
    expect(house.outbox.of(7).some((one) => one.waiting)).toBe(false)
  })

  test('is safe before its words are looked up, and goes out without those that may not', async () => {
    const house = serve()
    const id = writer(house)('不要套现')
    // Read without any await in between, so the entry must be stored while add() runs, still with
    // the words as written.
    expect(house.service.stored.get(id)!.message.content).toBe('不要套现')
    await settled()
    expect(house.service.taken[0]!.content).toBe('不要**')
    // The message on the screen changes as well, so the writer sees what was really sent.
    expect(house.outbox.of(7)[0]!.content).toBe('不要**')
  })

  test('stays with the reason when it is refused, and can go again or be given up', async () => {
    const house = serve()
    const write = writer(house)
    house.service.refuses = 'bad'
    const bad = write('bad')
    const good = write('good')
    await settled()
    // The refusal is final at once and gives the service's own reason; 'good' doesn't wait for it.
    expect(house.outbox.of(7)[0]).toMatchObject({
      send_status: MessageSendStatus.FAILED,
      send_status_msg: '不行',
    })
    expect(house.service.taken.map((one) => one.content)).toEqual(['good'])

    house.service.refuses = ''
    house.outbox.retry(bad)
    await settled()
    // The second attempt uses the same request id and goes out now, behind what was accepted
    // meanwhile.
    expect(house.service.taken.map((one) => one.request_id)).toEqual([good, bad])
    house.outbox.discard(bad)
    expect(statuses(house.outbox.of(7))).toEqual([['good', MessageSendStatus.SUCCESS]])
  })

  test('does not hold up the others for ever when the service breaks on it', async () => {
    const house = serve()
    const write = writer(house)
    write('breaks')
    write('good')
    await vi.advanceTimersByTimeAsync(10_000)
    // After ten seconds the broken message is still being tried, and the one behind it waits so
    // that the order holds.
    expect(house.outbox.of(7).map((one) => one.waiting)).toEqual([true, true])
    await vi.advanceTimersByTimeAsync(60_000)
    expect(house.outbox.of(7)[0]).toMatchObject({
      send_status: MessageSendStatus.FAILED,
      send_status_msg: '失败',
    })
    expect(house.service.taken.map((one) => one.content)).toEqual(['good'])
  })

  test('does not hold up the others for ever when its file finds no storage', async () => {
    const house = serve()
    const write = writer(house)
    house.service.storage = false
    const lost = write('', 7, file('a.png'))
    write('after it')
    await vi.advanceTimersByTimeAsync(10_000)
    // The text must not overtake the file while there is still hope for the upload.
    expect(house.service.taken).toEqual([])
    await vi.advanceTimersByTimeAsync(60_000)
    expect(house.outbox.of(7)[0]).toMatchObject({
      send_status: MessageSendStatus.FAILED,
      send_status_msg: '文件上传失败,请检查网络是否正常',
    })
    expect(house.service.taken.map((one) => one.content)).toEqual(['after it'])

    house.service.storage = true
    const forget = vi.spyOn(house.ports.store, 'delete')
    house.outbox.retry(lost)
    await settled()
    // Neither the retry nor the sending after it may delete the stored entry; a page closed in
    // between would otherwise lose the message.
    expect(forget).not.toHaveBeenCalled()
    expect(house.service.taken.at(-1)!.request_id).toBe(lost)
  })

  test('says so when its file was not kept, and lets the text after it go', async () => {
    const house = serve()
    const write = writer(house)
    house.service.up = false
    const picture = write('', 7, file('a.png'))
    write('after it')
    await settled()
    // Takes the file out of the stored entry, which leaves a message that says it has one without
    // the file itself.
    const { file: _lost, ...left } = house.service.stored.get(picture)!
    house.service.stored.set(picture, left)

    house.service.up = true
    const next = createOutbox(house.ports)
    await next.restore()
    await settled()
    // No attempt can bring the file back, so the message fails without waiting and the text behind
    // it goes.
    expect(next.of(7)[0]).toMatchObject({
      send_status: MessageSendStatus.FAILED,
      send_status_msg: '文件未能保留，请重新添加',
    })
    expect(house.service.taken.map((one) => one.content)).toEqual(['after it'])
  })

  test.each([
    ['as it is by now where somebody has saved it before', 'before', 'new.pdf', 'new.pdf'],
    ['as it was where somebody has saved it since', 'since', 'new.pdf', 'old.pdf'],
    ['never where it is gone, which is said at once', 'before', undefined, undefined],
  ])('takes its file along %s', async (_what, saved, now, sent) => {
    const house = serve()
    const { store } = house.ports
    disk.now = now ? file(now) : undefined
    /** What the browser still has of it. */
    const chosen = Object.assign(file('old.pdf'), {
      slice: () => ({ arrayBuffer: () => Promise.reject(new DOMException('', 'NotReadableError')) }),
    }) as unknown as InputFile
    const put = store.put
    store.put = async (entry) => {
      // Only the chosen file gets special treatment. One that was read again from the disk is
      // another object and is stored as usual.
      if (entry.file !== chosen) return put(entry)
      // Saved before the store got it, the file can't be copied, so what is on the disk by now has
      // to be read. In the other case the store already holds a copy of the old one, and that copy
      // is sent although the disk has a newer file.
      if (saved === 'before') throw new DOMException('', 'DataError')
      return put({ ...entry, file: file('old.pdf') })
    }
    house.service.up = false
    const write = writer(house)
    write('one')
    write('', 7, chosen)
    write('after it')
    await settled()
    const [, waiting] = house.outbox.of(7)
    // The service is still away here: a file that is gone is reported now, not when its turn to be
    // sent comes.
    expect(waiting).toMatchObject(
      sent ? { waiting: true, unkept: false } : { send_status_msg: '文件已被修改、移动或删除，请重新添加' },
    )

    house.service.up = true
    house.outbox.wake()
    await settled()
    const taken = house.service.taken.map((one) =>
      one.type === 1 ? one.content : (JSON.parse(one.file_info as string) as { name: string }).name,
    )
    expect(taken).toEqual(['one', ...(sent ? [sent] : []), 'after it'])
  })

  test('is kept as soon as the disk has room again, and says until then that it is not', async () => {
    const house = serve()
    const { store } = house.ports
    const put = vi.spyOn(store, 'put').mockRejectedValue(new DOMException('', 'QuotaExceededError'))
    house.service.up = false
    const id = writer(house)('offline')
    await settled()
    // Two separate facts: it waits for the service, and it would not survive the page.
    expect(house.outbox.of(7)).toMatchObject([{ waiting: true, unkept: true }])

    put.mockRestore()
    // The service stays away all this time, so storing is tried again on its own and doesn't
    // depend on sending.
    await vi.advanceTimersByTimeAsync(5_000)
    expect(house.outbox.of(7)).toMatchObject([{ waiting: true, unkept: false }])
    expect([...house.service.stored.keys()]).toEqual([id])
  })

  test('fails with its reason when the storage has no room for its file, and lets the text after it go', async () => {
    const house = serve()
    house.ports.upload = async () => ({ code: 507, msg: '空间不足' })
    // The upload was replaced after serve() had made its outbox, so a new one is made from the
    // changed ports.
    const write = writer({ ...house, outbox: createOutbox(house.ports) })
    write('', 7, file('a.png'))
    write('after it')
    await settled()
    // No time has passed: unlike the 400 above, which is tried for a while, a 507 lets the next
    // message go at once.
    expect(house.service.taken.map((one) => one.content)).toEqual(['after it'])
  })

  test('survives the page, but not once the service has it', async () => {
    const house = serve()
    const write = writer(house)
    write('sent')
    await settled()
    house.service.up = false
    const waiting = write('waiting')
    await settled()

    house.service.up = true
    const next = createOutbox(house.ports)
    await next.restore()
    await settled()
    // 'sent' stands here once, so the new outbox did not send it again.
    expect(house.service.taken.map((one) => one.content)).toEqual(['sent', 'waiting'])
    expect(next.of(7).map((one) => one.request_id)).toEqual([waiting])
  })

  test('asks for the newest messages when it does not come back, and leaves once they are there', async () => {
    const house = serve()
    writer(house)('hello')
    await vi.advanceTimersByTimeAsync(3_000)
    // Nobody reported the message as arrived, so after three seconds the outbox asks for its chat
    // by the group id.
    expect(house.service.lost).toHaveBeenCalledWith(7)
    // The second argument is a moment in time. One from about when the message was written doesn't
    // take it off the list; the present one does.
    house.outbox.settle(7, performance.now() - 3_000)
    expect(house.outbox.of(7)).toHaveLength(1)
    house.outbox.settle(7, performance.now())
    expect(house.outbox.of(7)).toEqual([])
  })
})
