/** What other modules may use of the workbench. */
export { openMyFile } from './applications/launch.ts'
