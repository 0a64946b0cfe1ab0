/**
 * Signs with a key kept in `data`; `publicKey` is undefined until `signatureOf` makes it.
 */
export function publicKey(data: string): string | undefined
export function signatureOf(data: string, lines: (string | number)[]): string
