/** What other modules may use of chat. */
export { simpleSession } from './api.ts'
export { closeAside, openAside } from './aside.ts'
export { default as ChatHeader } from './ChatHeader.vue'
export { default as DayGreeting } from './DayGreeting.vue'
export { cacheEmojiGroups } from './editor/emoji-cache.ts'
export { loadSessions } from './sessions/list.ts'
export { useChat } from './store/store.ts'
export { type ChatSession, sameId } from './types.ts'
