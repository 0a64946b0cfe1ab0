import { duties, type ResignRisk } from '../leaving/handover.ts'

/** How much of what somebody who leaves holds goes to nobody yet. */
export const sumDepartureRisks = (risk: ResignRisk): number =>
  duties.reduce((sum, { held, known }) => sum + (Number(known(risk)) ? 0 : Math.max(0, held(risk))), 0)
