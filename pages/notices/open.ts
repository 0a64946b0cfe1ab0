/** What other modules may use of the notices. */
export { default as NoticeCenter } from './NoticeCenter.vue'
