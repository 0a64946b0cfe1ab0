/** Whose journals are counted; the codes are on the wire. */
export const View = { mine: 1, managed: 2, received: 3 } as const
export type View = (typeof View)[keyof typeof View]
/** Who has handed in, and who hasn't. */
export type Tab = 'submit' | 'answer'
