/** What is wrong with each field of the sign-in form; empty when nothing is. */
export const rules = {
  mobile: (text: string) => (!text ? '请输入手机号' : /^1[3-9]\d{9}$/.test(text) ? '' : '请输入正确的手机号'),
  password: (text: string) => (text ? '' : '请输入登录密码'),
  captcha: (text: string) => (!text ? '请输入验证码' : text.length === 6 ? '' : '验证码长度为6位'),
}
export type SignInField = keyof typeof rules
