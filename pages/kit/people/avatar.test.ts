// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { pinyin } from 'pinyin-pro'
import { describe, expect, it } from 'vitest'
import { badgeOf, groundOf, initialOf, pictureOf, TILES } from './avatar.ts'
import GroupAvatar from './GroupAvatar.vue'

/**
 * Keeps only the first digit of the background, which tells the colours apart; without a digit it
 * is undefined.
 */
const ground = (real_name: string) => groundOf({ real_name }).match(/\d/)?.[0]

describe('avatar', () => {
  it('colours a person by the letter of the name', () => {
    expect(ground('张三')).toBe('0')
    expect(ground('安娜')).toBe('0')
    expect(ground('Ben')).toBe('1')
    expect(ground('3号')).toBe('3')
    expect(ground('')).toBe('1')
    expect(groundOf({ name: '李四' })).toBe(groundOf({ real_name: '李四' }))
    // Compared whole, since this value has no digit for `ground` to find.
    expect(groundOf({ real_name: '张三', avatar: 'storage/a.png' })).toBe('transparent')
  })

  it('finds the letter of family names as a dictionary does', () => {
    const names =
      '王李张刘陈杨黄赵吴周徐孙马朱胡郭何高林罗郑梁谢宋唐许韩冯邓曹彭萧蔡潘于董余苏叶吕魏蒋田杜丁沈姜欧阿额'
    // Without `toneType: 'none'` a name such as 欧 would begin with an accented vowel and never
    // equal a plain letter. The second argument of `expect` names the character that failed.
    for (const name of names) expect(initialOf(name), name).toBe(pinyin(name, { toneType: 'none' })[0])
  })

  it('finds the picture wherever it lies', () => {
    for (const address of [
      'https://a.example/b.png',
      'local:///tmp/a.png',
      'blob:x',
      'data:image/png;base64,AA',
    ])
      expect(pictureOf({ avatar: address })).toBe(address)
    // Both forms must end in the same path, with `storage` added where it is lacking and just one
    // slash before it.
    expect(pictureOf({ avatar: 'storage/a.png' })).toMatch(/[^/]\/storage\/a\.png$/)
    expect(pictureOf({ avatar: 'a.png' })).toMatch(/[^/]\/storage\/a\.png$/)
    expect(pictureOf({ avatar: '' })).toBe('')
  })

  it('fills the whole square with the tiles of a group', () => {
    // The index in `TILES` is the number of tiles. Sides are percentages, so a full square is 100
    // × 100 = 10,000; rounding absorbs sides that are fractions, and the entry for no tiles has no
    // area.
    TILES.forEach((tiles, count) => {
      expect(tiles).toHaveLength(count)
      const area = tiles.reduce((sum, [width, height]) => sum + width * height, 0)
      expect(Math.round(area)).toBe(count ? 10_000 : 0)
    })
    // Twelve members still give nine tiles, the most that are drawn.
    const staffArr = Array.from({ length: 12 }, (_, at) => ({ real_name: `员${at}` }))
    expect(mount(GroupAvatar, { props: { isGroup: true, staffArr } }).findAll('.tile')).toHaveLength(9)
  })

  it('shows the last two characters, also when the picture fails', async () => {
    const avatar = mount(GroupAvatar, {
      props: { staff: { real_name: '欧阳娜娜', avatar: 'https://x.example/a.png' } },
    })
    expect(avatar.text()).toBe('')
    // The test raises the error itself, so nothing depends on the address being reachable.
    await avatar.get('img').trigger('error')
    expect(avatar.text()).toBe('娜娜')
    await avatar.setProps({ staff: { real_name: '张三' } })
    expect(avatar.text()).toBe('张三')
  })

  // The same status can differ by place: 2 has an image in a flow step and none outside, while 0
  // with 审批中 is the other way round.
  it.each([
    [1, '', true, 'state_1.png'],
    [2, '', true, 'state_2.png'],
    [0, '审批中', true, ''],
    [0, '审批中', false, 'state_2.png'],
    [2, '', false, ''],
    [3, '', false, 'state_3.png'],
    [4, '已撤销', false, 'chexiao_icon.png'],
    [undefined, '审批中', false, ''],
  ])(
    'marks approval status %s (%s), flow step %s, with "%s"',
    (approval_status, approval_status_cn, flow, image) => {
      expect(badgeOf({ approval_status, approval_status_cn }, flow)).toBe(image)
    },
  )
})
