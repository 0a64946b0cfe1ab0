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

/** The session that a reply has begun. */
export const sessionOf = (token, { staff, customer }) => ({
  token,
  person: staff,
  company: customer.customer_name,
})
