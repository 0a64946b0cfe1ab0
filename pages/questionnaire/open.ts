/** Files of journals go where those of questionnaires go. */
export { uploadQuestionnaireFile } from './api.ts'
