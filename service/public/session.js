/** Who has signed in on this phone. */
export const phone = {
  get session() {
    return JSON.parse(localStorage.getItem('velqa-phone') ?? 'null')
  },
  set session(session) {
    if (session) localStorage.setItem('velqa-phone', JSON.stringify(session))
    else localStorage.removeItem('velqa-phone')
  },
}
