/*
 * Plays sounds with one audio element per key; the elements' own events, not the clicks, decide
 * what counts as playing.
 */
import { shallowReactive } from 'vue'
import { toast } from '@/core/message.ts'

const players = new Map<string, HTMLAudioElement>()
const playing = shallowReactive(new Set<string>())

export const isPlaying = (address: string | undefined) => playing.has(address ?? '')

/** Each voice message has its own player; one that was paused goes on where it stopped. */
export function playOrPause(key: string, address: string) {
  // The address matters only for a new player; a kept one goes on with its first.
  const player = players.get(key) ?? new Audio(address)
  if (!players.has(key)) {
    players.set(key, player)
    player.addEventListener('play', () => playing.add(key))
    player.addEventListener('pause', () => playing.delete(key))
    // Browsers fire `pause` before `ended`, so `playing` is already cleared here.
    player.addEventListener('ended', () => players.delete(key))
    player.addEventListener('error', () => {
      players.delete(key)
      playing.delete(key)
      toast.error('语音播放失败')
    })
  }
  if (player.paused) player.play().catch(() => {})
  else player.pause()
}
