import { buildIfChanged } from '../scripts/setup.mjs'

/** All journeys run the same built client. */
export default buildIfChanged
