/** Whose journals are counted; the codes are on the wire. */
export const JournalStatView = { mine: 1, managed: 2, received: 3 } as const
export type JournalStatView = (typeof JournalStatView)[keyof typeof JournalStatView]
/** Who has handed in, and who hasn't. */
export type JournalStatTab = 'submit' | 'answer'
