/** What links in messages lead to, and how the known ones look. */

export interface Sites {
  /** Addresses with a trailing "/". */
  site: string
  console: string
}

const isOfSite = (url: string, { site, console }: Sites) => url.startsWith(site) && !url.startsWith(console)

export interface LinkCard {
  title: string
  body: string
  hint: string
}
const cut = (text: string, length: number) => (text.length > length ? `${text.slice(0, length)}...` : text)

/** Links to the company's own places show as small cards; others have none. */
export function linkCard(text: string, url: string, sites: Sites): LinkCard | undefined {
  if (url.includes('pages/chat/group/qRcode'))
    return { title: '🔗 群链接', body: cut(text, 40), hint: '点击跳转' }
  if (url.includes('pages/chat/userInfor'))
    return { title: '👤 个人链接', body: cut(text, 40), hint: '点击跳转' }
  if (isOfSite(url, sites)) return { title: '【VelqaAPP】', body: cut(url, 30), hint: '点击跳转APP' }
  if (url.startsWith(sites.console))
    return { title: '【管理系统】', body: cut(url, 30), hint: '点击跳转管理系统' }
}

export type LinkTarget = { kind: 'web' | 'page'; address: string } | { kind: 'group' | 'person'; id: string }

/** Where a click leads; nowhere when the link names no group or person that it should. */
export function linkTarget(url: string, sites: Sites): LinkTarget | undefined {
  if (!isOfSite(url, sites)) return { kind: 'web', address: url }
  const page = url.slice(sites.site.length)
  const [kind, id] = page.includes('group_id=')
    ? (['group', /group_id=(\d+)/] as const)
    : page.includes('type=add_friends')
      ? (['person', /id=(\d+)/] as const)
      : []
  if (!kind) return { kind: 'page', address: page }
  const found = id.exec(page)?.[1]
  return found ? { kind, id: found } : undefined
}
