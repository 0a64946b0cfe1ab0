/** A forest from a flat list. Entries whose parent is 0 are its roots. */
export function buildTree<T extends object>(
  list: readonly T[],
  idKey: keyof T & string,
  parentKey: keyof T & string,
) {
  type Node = T & { children?: Node[] }
  const nodes = list.map((entry): Node => ({ ...entry }))
  const byId = new Map(nodes.map((node) => [String(node[idKey]), node]))
  const roots: Node[] = []
  for (const node of nodes) {
    if (Number(node[parentKey]) === 0) roots.push(node)
    else {
      const parent = byId.get(String(node[parentKey]))
      if (parent && parent !== node) (parent.children ??= []).push(node)
    }
  }
  return roots
}

/** The first node that passes the test, searched depth first. */
export function findInTree<T extends { children?: T[] | null }>(
  nodes: readonly T[],
  test: (node: T) => boolean,
): T | undefined {
  for (const node of nodes) {
    const found = test(node) ? node : findInTree(node.children ?? [], test)
    if (found) return found
  }
}
