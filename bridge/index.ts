/** Every message that passes between the host and its pages. */
export * from './define.ts'
export * from './records.ts'
export * from './session.ts'
export * from './windows.ts'
export * from './tray.ts'
export * from './files.ts'
export * from './system.ts'
export * from './host-bridge.ts'
