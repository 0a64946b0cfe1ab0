import { handoverItems, type ResignRiskReport } from '../leaving/handover.ts'

/** How much of what somebody who leaves holds goes to nobody yet. */
export const sumDepartureRisks = (risk: ResignRiskReport): number =>
  handoverItems.reduce((sum, { held, known }) => sum + (Number(known(risk)) ? 0 : Math.max(0, held(risk))), 0)
