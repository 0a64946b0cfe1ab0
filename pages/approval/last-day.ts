/** What everybody has to know who says when somebody is to leave. */
export const LAST_DAY = '离职日当天无需上班。离职日当天变更为“已离职”。'
