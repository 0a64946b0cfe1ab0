import { type Member, Refusal, type Route, Said, type UploadedFile } from './frame.ts'

export interface Reply {
  code: number
  msg: string
  data: unknown
}

/** Runs a call and puts what comes of it into the form that every client reads. */
export async function answer(
  route: Route,
  me: Member | null,
  input: unknown,
  files: UploadedFile[] = [],
): Promise<Reply> {
  try {
    const result = await route.run(me, input, files)
    if (result instanceof Said) return { code: 200, msg: result.msg, data: result.data }
    return { code: 200, msg: 'success', data: result ?? null }
  } catch (error) {
    if (error instanceof Refusal) return { code: error.code, msg: error.msg, data: error.data }
    // What went wrong inside is for the console, not for the caller.
    console.error(`${route.method} ${route.path} failed:`, error)
    return { code: 500, msg: '服务出现问题，请稍后再试', data: null }
  }
}
