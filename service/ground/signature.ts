import { refuse } from '../frame.ts'

const PICTURE = /^data:image\/png;base64,[\w+/=]+$/
const LONGEST = 1_000_000

/** A signature by hand, as the address of its picture; refuses anything else. */
export function checkSignature(sign: string) {
  if (!sign) refuse('请先签名')
  if (!PICTURE.test(sign) || sign.length > LONGEST) refuse('签名无效，请重新签名')
}
