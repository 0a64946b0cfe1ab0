/*
 * Gets the link of a form and either copies it or saves it as a QR code. Both exported functions
 * go through `linkOf`, which reports a missing link itself and returns undefined, so they just
 * stop then. Exceptions end in their own catch blocks.
 */
import type { Id } from '@bridge'
import { failureText } from '@/core/http.ts'
import { toast } from '@/core/message.ts'
import { saveFileAs } from '@/kit/files/files.ts'
import { fetchQuestionnaireUrl } from './api.ts'

/** The link of a published questionnaire; without one, why it can't be had is said. */
async function linkOf(questionnaire_list_id: Id, failed: string) {
  const { code, msg, data } = await fetchQuestionnaireUrl({ questionnaire_list_id })
  if (code === 200 && data?.url) return data.url
  // The service's message is used only with a failing code; a 200 without a link gets the caller's
  // text.
  toast.error((code !== 200 && msg) || failed)
}

export async function copyShareLink(id: Id) {
  try {
    const url = await linkOf(id, '获取分享链接失败')
    if (!url) return
    await navigator.clipboard.writeText(url)
    toast.success('链接已复制')
  } catch (error) {
    console.error('复制链接失败:', error)
    toast.error(failureText(error) || '复制链接失败，请重试')
  }
}

export async function saveShareQrCode(id: Id, title: string) {
  try {
    const url = await linkOf(id, '获取分享链接失败，无法生成二维码')
    if (!url) return
    // Loads the library only once there is a link to draw.
    const { toDataURL } = await import('qrcode')
    const picture = await toDataURL(url, {
      width: 300,
      margin: 2,
      color: { dark: '#333333', light: '#ffffff' },
    })
    await saveFileAs(picture, `${title || '表单'}_分享二维码.png`, '二维码保存成功')
  } catch (error) {
    console.error('生成/保存二维码失败:', error)
    toast.error('二维码生成失败，请重试')
  }
}
