/** Tells how wide texts of a table are drawn, in whole pixels. */
export function textWidths() {
  const pen = document.createElement('canvas').getContext('2d')
  if (pen) pen.font = getComputedStyle(document.body).font
  return (text: string) => Math.ceil(pen?.measureText(text).width ?? 0)
}
