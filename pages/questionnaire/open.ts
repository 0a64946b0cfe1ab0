import type { Id } from '@bridge'
import { jumpTime, jumpToModule } from '@/core/windows.ts'
import { fillTab, FORM_JUMP } from './tabs.ts'

/** Files of journals go where those of questionnaires go. */
export { uploadQuestionnaireFile } from './api.ts'

/** Shows a form in its module, to fill it in or to read what one has answered. */
export function openForm(id: Id, isAnswered: boolean) {
  const item = JSON.stringify(fillTab(id, isAnswered ? 'lookInfo' : 'write'))
  jumpToModule('questionnaire', { type: FORM_JUMP, item, time: jumpTime() })
}
