/**
 * Types the generated module: image folders mapped to their names.
 */
declare module 'virtual:images' {
  const folders: Record<string, string[]>
  export default folders
}
