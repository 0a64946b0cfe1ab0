import { closeOverlays } from '@bridge'
import { type Component, shallowRef } from 'vue'
import { hear } from '@/core/host.ts'

/**
 * What lies over the open chat: its settings, the phrases, a greeting. There is one at a time, and it goes
 * with its chat. The component gets the open chat as `session` beside its own props, and emits `close`
 * when it is done:
 *
 *     openPanel(ChatSettings)
 *     openPanel(Greeting, { card })
 */
interface Panel {
  component: Component
  props: Record<string, unknown>
}
export const panel = shallowRef<Panel>()

export const openPanel = (component: Component, props: Panel['props'] = {}) =>
  void (panel.value = { component, props })
export const closePanel = () => void (panel.value = undefined)
hear(closeOverlays, closePanel)
