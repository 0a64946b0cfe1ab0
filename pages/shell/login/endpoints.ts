/*
 * Lets the client be pointed at another service: `askEndpoints` shows the present addresses in one
 * line of text, `readEndpoints` checks and splits what comes back, and the parts are stored under
 * the keys it returns. A reload then puts them into effect.
 */
import { envConfig } from '@/core/endpoints.ts'
import { secureStorage } from '@/core/storage.ts'
import { prompt, toast } from '@/core/message.ts'

/** Reads "API, push channel, staff site"; throws when one of them is no such address. */
export function readEndpoints(text: string) {
  const [api = '', socket = '', site = ''] = text
    .split(',')
    .map((part) => part.trim())
    .map((part) => (part.endsWith('/') ? part : `${part}/`))
  // Looks at the beginnings alone, which lets `https` and `wss` through as well.
  if (![api, site].every((url) => url.startsWith('http')) || !socket.startsWith('ws'))
    throw new Error('URL格式不正确')
  return {
    dev_api_url: api,
    dev_ws_url: socket,
    dev_site_url: site,
    dev_env: api.includes('dev.') ? 'development' : 'production',
  }
}

/** Lets whoever installs the client point it at another service. */
export async function askEndpoints() {
  // The order must be the one that `readEndpoints` expects, because the text goes back through it
  // even when unchanged.
  const now = [envConfig.getBaseApiUrl(), envConfig.getWebSocketUrl(), envConfig.getSiteUrl()]
  const text = await prompt('请输入接口、websocket地址、相应C端地址（用英文逗号分隔）', {
    title: '环境配置',
    ok: '保存配置',
    cancel: '取消',
    value: now.join(','),
    placeholder: '例如：https://api.example.com/,wss://push.example.com/ws,https://work.example.com/',
    pattern: /^[^,]+,[^,]+,[^,]+$/,
    error: '格式：接口,websocket地址,C端地址',
  })
  if (text === null) return
  try {
    // The whole text is read before the first key is set, so a refused one leaves the stored
    // addresses as they were.
    for (const [key, value] of Object.entries(readEndpoints(text))) secureStorage.set(key, value)
  } catch (error) {
    return toast.error(`配置保存失败: ${(error as Error).message}`)
  }
  secureStorage.set('shouldReloadAfterConfigSave', 'true', { isSession: true })
  toast.success('配置已保存！页面将重新加载使配置生效')
  // Half a second in which the message can be seen before the page goes.
  setTimeout(applyEndpoints, 500)
}

function applyEndpoints() {
  secureStorage.remove('shouldReloadAfterConfigSave', true)
  location.reload()
}
