/** Where the list leaves the chosen people for the window that deals with them. */
export const CHOSEN = 'checkedKeys'
