/*
 * Draws the update prompt from what the host pushes and sends back which button was pressed.
 * Nothing is remembered between two pushes, so each one has to carry the complete PromptInfo.
 */
import { answerUpdatePrompt, type HostBridge, type PromptInfo, updatePrompt } from '../../../bridge/index.ts'

const { messages } = (globalThis as unknown as { hostBridge: HostBridge }).hostBridge
const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!
const write = (selector: string, text: string) => void (find(selector).textContent = text)
const megabytes = (bytes: number) => `${(bytes / 1048576).toFixed(1)} MB`

function draw({ version, releaseNotes, stage, progress, error = '', closable }: PromptInfo) {
  write('#version', `版本: ${version}`)
  write('#notes', releaseNotes || '问题修复和体验优化')
  // A download at 100 percent already counts as installing, so the full bar gives way before the
  // stage itself changes.
  const isInstalling = stage === 'installing' || (stage === 'downloading' && progress?.percent === 100)
  find('#progress').hidden = stage !== 'downloading' || isInstalling
  find('#installing').hidden = !isInstalling
  find('#failed').hidden = stage !== 'failed'
  write('#failed', `更新失败: ${error}`)
  find('footer').hidden = !closable
  find('#again').hidden = stage !== 'failed'

  // Without progress the figures fall back to zero, so the hidden block reads 0% and 0.0 KB/s
  // instead of undefined.
  const { percent = 0, bytesPerSecond = 0, transferred = 0, total = 0, remainingTime = '' } = progress ?? {}
  write('#percent', `${percent}%`)
  find<HTMLProgressElement>('progress').value = percent
  const parts = [
    `速度: ${(bytesPerSecond / 1024).toFixed(1)} KB/s`,
    `已下载: ${megabytes(transferred)} / ${megabytes(total)}`,
    `剩余时间: ${remainingTime || '计算中...'}`,
  ]
  write('#details', parts.join(' | '))
}

messages.on(updatePrompt.name, (_event, prompt: never) => draw(prompt))
for (const wish of ['again', 'close'])
  find(`#${wish}`).onclick = () => messages.send(answerUpdatePrompt.name, wish)
