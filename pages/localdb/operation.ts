import { database, type Request } from '@bridge'
import { ask, hasHost, hear } from '@/core/host.ts'
import { toast } from '@/core/message.ts'

type Success<Reply> = Extract<Reply, { success: true }>

/**
 * A use of the local database: the request, what is sent, what is taken from the reply, and what stands
 * for nothing. It never throws: without the host, with no database open or after a failure the caller
 * gets `nothing` and turns to the service.
 */
export function operation<Given extends unknown[], P, Reply, Result>(
  request: Request<P, Reply>,
  pack: (...given: Given) => P,
  unpack: (reply: Success<Reply>) => Result,
  nothing: NoInfer<Result>,
  /** Logged with the error of a request that breaks; a plain refusal is no news unless `refused` says so. */
  failed: string,
  refused?: string,
) {
  const send = ask as (request: Request<P, Reply>, payload: P) => Promise<unknown>
  return async (...given: Given): Promise<Result> => {
    try {
      const reply = hasHost()
        ? ((await send(request, pack(...given))) as database.DatabaseReply | undefined)
        : { success: false as const, error: 'IPC_RENDERER_NOT_INITIALIZED' }
      if (reply?.success) return unpack(reply as Success<Reply>)
      if (refused) console.error(refused, reply?.error ?? 'IPC响应为空')
    } catch (error) {
      console.error(failed, error)
    }
    // The caller may change what it gets.
    return structuredClone(nothing)
  }
}

export const itself = <T>(given: T) => given
export const none = () => undefined
export const done = (): boolean => true
export const data = <T>({ data }: { data: T }) => data

const notices = {
  renewed: '本地数据已损坏，已另存备份并重新建立，聊天记录会从服务器重新同步',
  newer: '本地数据由更高版本的客户端创建，已保持原样；升级客户端后可继续使用',
}
hear(database.databaseNotice, (kind) => toast.warning(notices[kind]))
