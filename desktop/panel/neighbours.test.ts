/*
 * Three panels of one process share a temporary folder, and the test reads how much room lies
 * below each as the others grow, shrink and vanish.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { openNeighbours } from './neighbours.ts'

it('stands above those that came before, however high they are by now', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velqa-panels-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const heard = vi.fn()
  const [first, second, third] = [1, 2, 3].map((since) => openNeighbours(folder, heard, since)) as [
    ReturnType<typeof openNeighbours>,
    ReturnType<typeof openNeighbours>,
    ReturnType<typeof openNeighbours>,
  ]
  const places = () => [first, second, third].map((panel) => panel.below())
  // The last one stands first, since the start number in the file name decides the place and not
  // the order of writing.
  for (const panel of [third, first, second]) panel.stand(52)
  expect(places()).toEqual([0, 52, 104])
  await vi.waitFor(() => expect(heard).toHaveBeenCalled())
  heard.mockClear()
  // A message is shown in it, and goes.
  first.stand(140)
  expect(places()).toEqual([0, 140, 192])
  await vi.waitFor(() => expect(heard).toHaveBeenCalled())
  first.stand(52)
  second.stand(0)
  expect(places()).toEqual([0, 52, 52])
  // Whose program was killed.
  writeFileSync(join(folder, '0-999999999-52'), '')
  // The name sorts before all three, yet its 52 counts as 0 because no process runs under that
  // number.
  expect(places()).toEqual([0, 52, 52])
})
