/** What other modules may use of the notices. */
export { noticePicture } from './kinds.ts'
export { default as NoticeCenter } from './NoticeCenter.vue'
