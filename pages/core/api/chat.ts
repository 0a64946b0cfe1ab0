/** All that chat asks of the service. */
export * from './conversations.ts'
export * from './people.ts'

/** The two families by name: the member window is told which call it lists. */
export * as chatApi from './conversations.ts'
export * as userApi from './people.ts'
